#pragma once

#include <juce_graphics/juce_graphics.h>

/** PNG, JPEG or GIF. A null image for anything else, and for one that is damaged or absurdly large. Any thread. */
juce::Image DecodePicture (const juce::MemoryBlock& bytes);
