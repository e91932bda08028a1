#include "ui/widgets/PictureFiles.h"

#include "wrapper/Paths.h"

#include <filesystem>

namespace
{
std::filesystem::path ToPath (const juce::File& file) { return file.getFullPathName().toStdString(); }

// JUCE resolves ".." only at the start of a name.
juce::File Normalise (const juce::File& file) { return juce::String (ToPath (file).lexically_normal().string()); }

/** Definitions in a sub-folder of a product's skins may share the pictures of all of them. */
juce::File GetOutermostFolder (const juce::File& folder)
{
    for (auto outer = folder; ! outer.isRoot(); outer = outer.getParentDirectory())
        if (outer.getFileName() == "Skins" || outer == Normalise (Paths::System::ScriptedPages()))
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

juce::Image DecodePicture (const juce::File& file) { return juce::ImageFileFormat::loadFrom (file); }
