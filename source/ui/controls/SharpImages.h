#pragma once

// Pictures that stay sharp on an enlarged page: each may carry a twin of twice its size.

#include <juce_graphics/juce_graphics.h>

/** The function is asked only where the twin is drawn, and may answer a null image. Copies of the image share it. */
void AttachDoubleSize (juce::Image&, std::function<juce::Image()> getTwin);

/** A part of an image, stretched over an area: from the twin, where that has more pixels to show. */
void DrawSharpImage (juce::Graphics&, const juce::Image&, juce::Rectangle<int> part, juce::Rectangle<float> area);

/** The whole image under a transform. */
void DrawSharpImage (juce::Graphics&, const juce::Image&, const juce::AffineTransform& = {});

inline void DrawSharpImageAt (juce::Graphics& g, const juce::Image& image, int x, int y)
{
    DrawSharpImage (g, image, juce::AffineTransform::translation (float (x), float (y)));
}
