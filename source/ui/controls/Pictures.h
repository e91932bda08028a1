#pragma once

#include <juce_graphics/juce_graphics.h>

/** A picture that is built into the program, at its own size; null for an unknown name. Pictures.cpp lists them. */
juce::Image GetPicture (const juce::String& name);

/** "graphics/<name>.png" of the resources; if missing or damaged, the built-in picture of the name, or none. */
juce::Image GetResourcePicture (const juce::String& name);

/** Gives an image and all its copies a twin of twice the size. The function is asked only where the image is drawn
    enlarged, and may answer a null image. */
void AttachDoubleSize (juce::Image&, std::function<juce::Image()> getTwin);

/** The picture with the pixels that a scaled context really has: a built-in one drawn again, or the twin of another.
    Any other image comes back as it is. */
juce::Image GetSharpPicture (juce::Graphics&, const juce::Image&);

/** Draws any image at its own size; built-in pictures and those with a twin stay sharp. A mask takes the current
 * colour. */
void DrawPicture (juce::Graphics&, const juce::Image&, juce::Point<int> topLeft, bool asMask = false);
void DrawPictureCentred (juce::Graphics&, const juce::Image&, juce::Rectangle<int> area, bool asMask = false);

/** The smallest rectangle around all pixels that are not wholly transparent. */
juce::Rectangle<int> GetInkBounds (const juce::Image&);
