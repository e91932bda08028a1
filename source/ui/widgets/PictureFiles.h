#pragma once

// Page files and their pictures are anybody's to edit, so neither a name nor a file is trusted.

#include <juce_graphics/juce_graphics.h>

#include <optional>

/** The file that a record names. Nothing for an empty name, and for one that leaves both the folder and the skins
    or pages that hold it. */
std::optional<juce::File> FindPicture (const juce::String& name, const juce::File& folder);

/** PNG, JPEG or GIF. A null image for a file that is missing, damaged or absurdly large. Any thread. */
juce::Image DecodePicture (const juce::File&);

/** A text that is another one after the file was written, replaced or removed. */
juce::String GetFileVersion (const juce::File&);
