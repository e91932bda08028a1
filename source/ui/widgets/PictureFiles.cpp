#include "ui/widgets/PictureFiles.h"

#include "ui/controls/DrawnTwins.h"
#include "ui/controls/PictureDecoding.h"
#include "wrapper/Paths.h"

#include <filesystem>

namespace
{
constexpr juce::int64 mostBytes = 256 << 20;

std::filesystem::path ToPath (const juce::File& file) { return file.getFullPathName().toStdString(); }

// JUCE resolves ".." only at the start of a name.
juce::File Normalise (const juce::File& file) { return juce::String (ToPath (file).lexically_normal().string()); }

juce::MemoryBlock ReadBytes (const juce::File& file)
{
    // Reading a pipe or a device might never end.
    std::error_code ignored;
    juce::MemoryBlock bytes;
    if (std::filesystem::is_regular_file (ToPath (file), ignored) && file.getSize() <= mostBytes)
        file.loadFileAsData (bytes);
    return bytes;
}

/** Definitions in a sub-folder of a product's skins may share the pictures of all of them. */
juce::File GetOutermostFolder (const juce::File& folder)
{
    const auto pages = Normalise (Paths::System::ScriptedPages());
    for (auto outer = folder; ! outer.isRoot(); outer = outer.getParentDirectory())
        if (outer.getFileName() == "Skins" || outer == pages)
            return outer;
    return folder;
}
} // namespace

std::optional<juce::File> FindPicture (const juce::String& name, const juce::File& folder)
{
    if (name.isEmpty() || folder == juce::File())
        return {};

    const auto file = Normalise (folder.getChildFile (name));
    if (file.isAChildOf (GetOutermostFolder (Normalise (folder))))
        return file;
    return {};
}

juce::Image DecodePicture (const juce::File& file) { return DecodePicture (ReadBytes (file)); }

juce::File GetOwnTwin (const juce::File& picture)
{
    return picture.getSiblingFile (picture.getFileNameWithoutExtension() + "@2x" + picture.getFileExtension());
}

juce::File FindTwin (const juce::File& picture)
{
    const auto own = GetOwnTwin (picture);
    return own.existsAsFile() ? own : GetDrawnTwin (picture, ReadBytes (picture));
}

// JUCE's file times count whole seconds.
juce::String GetFileVersion (const juce::File& file)
{
    std::error_code ignored;
    const auto written = std::filesystem::last_write_time (ToPath (file), ignored).time_since_epoch().count();
    return juce::String (written) + " " + juce::String (file.getSize());
}
