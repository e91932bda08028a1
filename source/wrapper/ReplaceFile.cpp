/*
 * Writes the bytes to a new file beside the target and renames it over the target once its size
 * proves right.
 */
#include "wrapper/ReplaceFile.h"

#include <cstdio>

namespace
{
bool WriteWhole (const juce::File& file, std::string_view bytes)
{
    juce::FileOutputStream out (file);

    if (out.failedToOpen() || ! out.write (bytes.data(), bytes.size()))
        return false;

    // The status tells the outcome only after the flush, since the stream buffers its writes.
    out.flush();
    return out.getStatus().wasOk() && file.getSize() == static_cast<juce::int64> (bytes.size());
}
} // namespace

juce::Result ReplaceFile (const juce::File& file, std::string_view bytes)
{
    file.getParentDirectory().createDirectory();
    // In the same folder, as a rename cannot cross volumes; the destructor deletes the file if a
    // step fails.
    const juce::TemporaryFile beside (file, file.getSiblingFile ("." + juce::Uuid().toString() + ".tmp"));

    if (! WriteWhole (beside.getFile(), bytes))
        return juce::Result::fail ("Failed to write file");

    if (std::rename (beside.getFile().getFullPathName().toRawUTF8(), file.getFullPathName().toRawUTF8()) != 0)
        return juce::Result::fail ("Failed to delete existing file");

    return juce::Result::ok();
}
