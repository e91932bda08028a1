#pragma once

#include <juce_graphics/juce_graphics.h>

/** What a piece of drawing code leaves on a transparent ground. */
template <class Painter>
juce::Image Paint (int width, int height, Painter&& paint)
{
    juce::Image image (juce::Image::ARGB, width, height, true);
    juce::Graphics g (image);
    paint (g);
    return image;
}

/** As "ffd31145", which reads well in a failure. */
inline std::string PixelAt (const juce::Image& image, int x, int y)
{
    return image.getPixelAt (x, y).toDisplayString (true).toLowerCase().toStdString();
}

/** The smallest rectangle around the pixels that pass a test. */
template <class Test>
juce::Rectangle<int> FindPixels (const juce::Image& image, Test&& passes)
{
    juce::Rectangle<int> found;
    for (int y = 0; y < image.getHeight(); ++y)
        for (int x = 0; x < image.getWidth(); ++x)
            if (passes (image.getPixelAt (x, y)))
                found = found.getUnion ({ x, y, 1, 1 });
    return found;
}

/** As "x y width height". */
inline std::string BoundsOf (const juce::Image& image, juce::Colour colour)
{
    return FindPixels (image, [&] (juce::Colour pixel) { return pixel == colour; }).toString().toStdString();
}

inline juce::Rectangle<int> GetInk (const juce::Image& image)
{
    return FindPixels (image, [] (juce::Colour pixel) { return ! pixel.isTransparent(); });
}
