#pragma once

// Page files and their pictures are anybody's to edit, so neither a name nor a file is trusted.

#include <juce_graphics/juce_graphics.h>

#include <optional>

/** The file that a record names. Nothing for an empty name, and for one that leaves both the folder and the skins
    or pages that hold it. */
std::optional<juce::File> FindPicture (const juce::String& name, const juce::File& folder);

/** PNG, JPEG or GIF. A null image for a file that is missing, damaged or absurdly large. Any thread. */
juce::Image DecodePicture (const juce::File&);

/** "knob@2x.png" beside "knob.png". */
juce::File GetOwnTwin (const juce::File& picture);

/** The picture's own twin or, without one, the twin that was drawn together with these very bytes: a picture that
   somebody has put in the place of a drawn one is shown at every size. The file need not exist. Any thread. */
juce::File FindTwin (const juce::File& picture);

/** A text that is another one after the file was written, replaced or removed. */
juce::String GetFileVersion (const juce::File&);
