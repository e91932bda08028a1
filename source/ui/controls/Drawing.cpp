/*
 * Free functions that paint small shapes and texts for the controls. They keep nothing between
 * calls: the result follows from the arguments, and for the stripes also from the clock. The
 * triangle functions use whatever colour the context holds, while the scroll bar sets its own and
 * leaves its gradient behind as the current fill. Label text is shortened in the middle only when
 * it starts at the left and its area is wide enough to be worth it.
 */
#include "ui/controls/Drawing.h"

#include "ui/controls/Colours.h"
#include "ui/controls/Fonts.h"

namespace
{
void DrawTriangle (juce::Graphics& g, juce::Point<float> a, juce::Point<float> b, juce::Point<float> c, bool fill)
{
    juce::Path triangle;
    triangle.addTriangle (a, b, c);
    if (fill)
        g.fillPath (triangle);
    else
        g.strokePath (triangle, juce::PathStrokeType (1));
}
} // namespace

void DrawPixelOutline (juce::Graphics& g, juce::Rectangle<float> area, float corner, float thickness)
{
    g.drawRoundedRectangle (area.reduced (0.5f), corner, thickness);
}

juce::Font WithCapHeight (const juce::Font& font, float capHeight)
{
    // Capitals of 10 pixels need a font height of about 15.2, which is 10 / 0.657461.
    return font.withHeight (capHeight / FontsCache::defaultLetterShare);
}

void FillTriangle (juce::Graphics& g, juce::Point<float> a, juce::Point<float> b, juce::Point<float> c)
{
    DrawTriangle (g, a, b, c, true);
}

void DrawDownTriangle (juce::Graphics& g, juce::Rectangle<float> r, bool fill)
{
    DrawTriangle (g, r.getTopLeft(), r.getTopRight(), { r.getCentreX(), r.getBottom() }, fill);
}

void DrawRightTriangle (juce::Graphics& g, juce::Rectangle<float> r, bool fill)
{
    DrawTriangle (g, r.getTopLeft(), { r.getRight(), r.getCentreY() }, r.getBottomLeft(), fill);
}

juce::Path MakeMovingStripes (int width, int height)
{
    juce::Path stripes;
    // A height of 0 would divide by zero below and give the loop a step of 0, so that it never
    // ends.
    if (height <= 0)
        return stripes;

    constexpr juce::uint32 millisecondsPerPixel = 15;
    // One pixel to the left every 15 ms. With a height of 20, a counter of 3075 gives 205 % 20 =
    // 5. The shift wraps after exactly one pitch, so the jump back to 0 cannot be seen.
    const auto shift = juce::Time::getMillisecondCounter() / millisecondsPerPixel % juce::uint32 (height);
    const auto pitch = float (height);
    // Each stripe is half a pitch wide and leans left by half a pitch on its way down. The loop
    // runs past the right edge because the foot of a stripe that starts out there can still reach
    // into the area.
    for (auto x = -float (shift); x < float (width + height); x += pitch)
        stripes.addQuadrilateral (x, 0, x + pitch / 2, 0, x, pitch, x - pitch / 2, pitch);
    return stripes;
}

void DrawShadedScrollbar (juce::Graphics& g, juce::Rectangle<int> track, bool vertical, int thumbStart, int thumbSize)
{
    g.setColour (GetColour (ZunColours::ControlDark));
    g.fillRect (track);

    // The end point of the gradient, which starts at the context's origin. It lies across the
    // track, so the shading does not change along the thumb.
    const auto across = vertical ? juce::Point (track.getWidth(), 0) : juce::Point (0, track.getHeight());
    const auto thumb = vertical
                           ? juce::Rectangle (track.getX() + 2, thumbStart + 1, track.getWidth() - 4, thumbSize - 2)
                           : juce::Rectangle (thumbStart + 1, track.getY() + 1, thumbSize - 2, track.getHeight() - 3);
    g.setGradientFill (
        { GetColour (ZunColours::ControlLight), {}, GetColour (ZunColours::ControlShade), across.toFloat(), false });
    g.fillRoundedRectangle (thumb.toFloat(), 2);
}

juce::String AbbreviateTextInMiddle (const juce::String& text, const juce::Font& font, int maxWidth)
{
    const auto fits = [&] (const juce::String& part, int width) { return font.getStringWidth (part) <= width; };
    if (fits (text, maxWidth))
        return text;

    // The head gets half of what the full stop leaves. With a width of 100 and a stop of 4 that is
    // 48; if whole letters fill only 45 of it, the tail may use the rest.
    const auto headWidth = (maxWidth - font.getStringWidth (".")) / 2;
    int headLength = 0, tailLength = 0;
    while (headLength < text.length() && fits (text.substring (0, headLength + 1), headWidth))
        ++headLength;

    const auto head = text.substring (0, headLength) + ".";
    // Head and tail are measured together against the full width. When no letter fits, the full
    // stop is all that remains.
    while (tailLength < text.length() && fits (head + text.getLastCharacters (tailLength + 1), maxWidth))
        ++tailLength;
    return head + text.getLastCharacters (tailLength);
}

void DrawLabelText (juce::Graphics& g, const juce::String& text, juce::Rectangle<int> area, const juce::Font& font,
                    juce::Justification justification)
{
    if (text.isEmpty())
        return;

    g.setFont (font);
    const auto startsLeft =
        justification == juce::Justification::left || justification == juce::Justification::centredLeft;
    // The last argument of the other branch, 1, forbids squeezing the letters. It wraps instead:
    // an area 30 high with a font of 13 takes two lines, and a lower area still gets one.
    if (area.getWidth() > 32 && startsLeft && font.getStringWidth (text) > area.getWidth())
        g.drawText (AbbreviateTextInMiddle (text, font, area.getWidth()), area, justification, false);
    else
        g.drawFittedText (text, area, justification, std::max (1, int (float (area.getHeight()) / font.getHeight())),
                          1);
}
