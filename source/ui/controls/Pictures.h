#pragma once

#include <juce_graphics/juce_graphics.h>

/** A picture that is built into the program, at its own size; null for an unknown name. Pictures.cpp lists them. */
juce::Image GetPicture (const juce::String& name);

/** "graphics/<name>.png" of the resources; where that is missing, the built-in picture of the name, or none. */
juce::Image GetResourcePicture (const juce::String& name);

/** A built-in picture drawn again for the pixels that a scaled context really has. Any other image comes back as it is.
 */
juce::Image GetSharpPicture (juce::Graphics&, const juce::Image&);

/** Draws any image at its own size; built-in pictures stay sharp at every scale. A mask takes the current colour. */
void DrawPicture (juce::Graphics&, const juce::Image&, juce::Point<int> topLeft, bool asMask = false);
void DrawPictureCentred (juce::Graphics&, const juce::Image&, juce::Rectangle<int> area, bool asMask = false);
