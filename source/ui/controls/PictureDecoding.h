#pragma once

#include <juce_graphics/juce_graphics.h>

/** PNG or JPEG. A null image for anything else, and for a picture that is damaged or absurdly large. Any thread. */
juce::Image DecodePicture (const juce::MemoryBlock& bytes);
