/*
 * Draws the ticks and labels of the level scales that stand beside faders and sliders. Positions
 * come from three sources: fader laws for the threshold and volume scales, a stepped gain curve
 * for the fader table, and even spacing for the rest. Scales with fixed levels go through Scale,
 * while those built from ScaleMark lists get their labels from DrawScaleLabels. The lists are
 * built on the first call and then kept, so the returned references stay valid. Colour and font
 * are state of the Graphics, so each must be set before the drawing that relies on it.
 */
#include "ui/touch/TouchLookAndFeel.h"
#include "ui/touch/knobs/FaderLaws.h"

using juce::Graphics;
using Area = TouchLookAndFeel::Area;
using ScaleType = TouchSliderTypes::ScaleTypes;

namespace
{
// The escapes are the UTF-8 bytes of the infinity sign, so code that turns this into a
// juce::String has to decode it as UTF-8, as LinearDbMarks and DrawScaleLabels do.
constexpr auto minusInfinityLabel = "-\xe2\x88\x9e";
// Measured to get one label width for a whole scale, so that shorter labels line up with the right
// edge of this one.
constexpr auto widestLabel = "-30";

/** A labelled level, and the number of small ticks from it down to the next. */
struct Level
{
    float decibels;
    const char* label;
    int ticksBelow = 0;
};

// The bottom level of both lists: labelled as infinity, but handed to the fader law as an ordinary
// -100 dB.
constexpr float silence = -100;
constexpr Level thresholdLevels[] { { 0, "0" },        { -3, "-3" },      { -9, "-9", 2 },
                                    { -20, "-20", 1 }, { -30, "-30", 2 }, { silence, "-inf" } };
// Levels run from loud to quiet, since DrawMinors spreads ticks between neighbours. Labels below
// zero carry no minus sign here, so "3" stands both for 3 dB and for -3 dB.
constexpr Level volumeLevels[] { { 6, "6", 2 },  { 3, "3", 2 },    { 0, "0" },       { -3, "3" },
                                 { -9, "9", 2 }, { -20, "20", 1 }, { -30, "30", 2 }, { silence, "inf" } };

double GetPosition (ScaleType type, const Level& level)
{
    // The law counts from the bottom up and the scales from the top down, hence the flip: a law
    // position of 0.75 is drawn at 0.25.
    return 1 - double (GetFaderLaw (type)->GetPosition (level.decibels));
}

/** Draws at positions from 0 at the top to 1 at the bottom, in the current colour. Ticks stand in pairs beside the
 * track. */
struct Scale
{
    Graphics& g;
    int width, height, capHeight;

    float GetY (double position) const { return float (GetMarkPosition (position, height, capHeight)); }

    void DrawTicks (float y, int sixteenths) const
    {
        // The middle four sixteenths stay free for the track. At a width of 160 a unit is 10, so a
        // major pair covers 30 to 60 and 100 to 130, and a minor pair 50 to 60 and 100 to 110.
        const auto unit = float (width) / 16, length = unit * float (sixteenths);
        g.fillRect (6 * unit - length, y, length, 1.0f);
        g.fillRect (10 * unit, y, length, 1.0f);
    }

    void DrawMajor (double position) const { DrawTicks (std::round (GetY (position)), 3); }
    void DrawMinor (double position) const { DrawTicks (std::round (GetY (position)), 1); }

    template <size_t count>
    void DrawMinors (ScaleType type, const Level (&levels)[count]) const
    {
        g.setColour (TouchColours::FaderBody);
        // Stops before the last level, which has no neighbour below, so its ticksBelow has no
        // effect. Ticks are evenly spaced in position, not in decibels: two ticks stand at 1/3 and
        // 2/3 of the way to the next level.
        for (size_t i = 0; i + 1 < count; ++i)
            for (int tick = 1; tick <= levels[i].ticksBelow; ++tick)
                DrawMinor (juce::jmap (tick / (levels[i].ticksBelow + 1.0), GetPosition (type, levels[i]),
                                       GetPosition (type, levels[i + 1])));
    }

    void DrawLabel (double position, const juce::String& text, int right, int baselineOffset) const
    {
        // Half the font height below the mark roughly centres the text on it. The height is read
        // from the Graphics, so the font must be set before this is called.
        const auto baseline = int (GetY (position) + g.getCurrentFont().getHeightInPoints() / 2);
        g.drawSingleLineText (text, right, baseline + baselineOffset, juce::Justification::right);
    }
};

/** The gain of a console fader at a hundredth of its travel: 0.4 dB a step down to -18 dB, then ever larger steps. */
double GetFaderTableGain (int step)
{
    // The three lowest steps are listed because they lie off the curve below. On the curve, step
    // 85 gives 0 dB, step 100 gives 6 dB and step 40 gives -18 dB. Below that each step grows by
    // 0.04 dB: step 39 is -18.44 dB, step 38 is -18.92 dB and step 3 is -60.92 dB.
    constexpr double lowest[] { -70, -66.4, -63.3733 };
    const auto below = 40 - step;
    const auto level = step >= 40  ? 0.4 * (step - 85)
                       : step >= 3 ? -18 - 0.44 * below - 0.02 * below * (below - 1)
                                   : lowest[step];
    return std::pow (10.0, level / 20);
}

float GetFaderTablePosition (int decibels)
{
    const auto gain = std::pow (10.0, decibels / 20.0);
    int step = 0;
    // Finds the last step that is not louder than the level. Stopping at 99 keeps step + 1 within
    // the table, even for 6 dB at its very top.
    while (step < 99 && GetFaderTableGain (step + 1) <= gain)
        ++step;
    // Interpolates in gain, not in decibels, then flips the result: 0 dB falls on step 85 and
    // gives 0.15, and -12 dB on step 55 and gives 0.45. Levels outside -70 to 6 dB would be
    // extrapolated past the ends of the scale.
    return float (
        1 - juce::jmap<double> (gain, GetFaderTableGain (step), GetFaderTableGain (step + 1), step, step + 1) / 100);
}
} // namespace

const std::vector<ScaleMark>& TouchScales::FaderTableMarks()
{
    static const auto marks = []
    {
        std::vector<ScaleMark> list;
        // The major marks are +6, 0, -30 and -60. They are the ones that DrawScaleLabels keeps
        // when space is short.
        for (const auto level : { 6, 0, -6, -12, -18, -24, -30, -36, -48, -60 })
            list.push_back ({ GetFaderTablePosition (level), (level > 0 ? "+" : "") + juce::String (level),
                              level > 0 || level % 30 == 0 });
        return list;
    }();
    return marks;
}

const std::vector<ScaleMark>& TouchScales::LinearDbMarks()
{
    static const auto marks = []
    {
        std::vector<ScaleMark> list;
        // Ten marks from 0 to -54 dB at positions 0 to 0.9. The place where -60 would fall, at 1,
        // goes to minus infinity instead.
        for (int level = 0; level > -60; level -= 6)
            list.push_back ({ float (level) / -60, juce::String (level), level != -6 && level != -18 });
        list.push_back ({ 1, juce::String::fromUTF8 (minusInfinityLabel) });
        return list;
    }();
    return marks;
}

void TouchLookAndFeel::DrawThresholdScale (Graphics& g, int width, int height, int capHeight)
{
    const Scale scale { g, width, height, capHeight };
    g.setFont (FontsCache::GetDefaultFont (FontStyle::thin, 21.29f));
    for (const auto& level : thresholdLevels)
    {
        const auto position = GetPosition (ScaleType::SquareLawAttenuating, level);
        g.setColour (TouchColours::FaderBody);
        scale.DrawMajor (position);
        g.setColour (TouchColours::ScaleMarks);
        scale.DrawLabel (position, level.label, width, -2);
    }
    // Comes after the loop because it sets its own colour, which the labels must not pick up.
    scale.DrawMinors (ScaleType::SquareLawAttenuating, thresholdLevels);
}

void TouchLookAndFeel::DrawLinearScale (Graphics& g, int width, int height, int capHeight)
{
    g.setColour (TouchColours::FaderBody);
    for (int eighth = 0; eighth <= 8; ++eighth)
        Scale { g, width, height, capHeight }.DrawMajor (eighth / 8.0);
    DrawLinearScaleMinorTicks (g, width, height, capHeight);
}

void TouchLookAndFeel::DrawLinearScaleMinorTicks (Graphics& g, int width, int height, int capHeight)
{
    // 24 steps put two minor ticks between neighbouring eighths; every third step is skipped
    // because it falls on a major tick (3/24 is 1/8). The colour is left to the caller.
    for (int step = 1; step < 24; ++step)
        if (step % 3 != 0)
            Scale { g, width, height, capHeight }.DrawMinor (step / 24.0);
}

void TouchLookAndFeel::DrawMidiScale (Graphics& g, int width, int height, int capHeight, bool drawTicks,
                                      float fontHeight, int labelRightX, int baselineOffset)
{
    const Scale scale { g, width, height, capHeight };
    g.setFont (FontsCache::GetDefaultFont (FontStyle::thin, fontHeight));

    // Labels sit at exact quarters and are not placed by their value: a quarter of the way down is
    // 95.25, labelled 96.
    auto position = 0.0;
    for (const auto* label : { "127", "96", "64", "32", "0" })
    {
        g.setColour (TouchColours::FaderBody);
        if (drawTicks)
            scale.DrawMajor (position);
        g.setColour (TouchColours::ScaleMarks);
        scale.DrawLabel (position, label, labelRightX, baselineOffset);
        position += 0.25;
    }
}

void TouchLookAndFeel::DrawVolumeScale (Graphics& g, int width, int height, int capHeight, bool drawTicks,
                                        float fontHeight, int labelRightX, int baselineOffset, bool highlightZero)
{
    const Scale scale { g, width, height, capHeight };
    g.setFont (FontsCache::GetDefaultFont (FontStyle::thin, fontHeight));
    for (const auto& level : volumeLevels)
    {
        const auto position = GetPosition (ScaleType::SquareLaw, level);
        // The exact comparison holds because the level is a literal 0 from the list, not a
        // computed value.
        const auto highlighted = highlightZero && level.decibels == 0;
        g.setColour (highlighted ? TouchColours::ScaleMarks : TouchColours::FaderBody);
        if (drawTicks)
            scale.DrawMajor (position);
        g.setColour (highlighted ? juce::Colours::white : TouchColours::ScaleMarks);
        scale.DrawLabel (position, level.label, labelRightX, baselineOffset - 1);
    }

    if (drawTicks)
        scale.DrawMinors (ScaleType::SquareLaw, volumeLevels);
}

void TouchLookAndFeel::DrawFaderTableScale (Graphics& g, int width, int height, int capHeight, bool drawTicks)
{
    const auto& marks = TouchScales::FaderTableMarks();
    // Serves both the labels and the ticks, as DrawScaleLabels changes the font but not the
    // colour.
    g.setColour (TouchColours::FaderBody);
    DrawScaleLabels (g, { width / 8, capHeight / 2, width / 4, height - capHeight },
                     GetSmallScaleFont().getStringWidth (widestLabel), marks, false);
    if (drawTicks)
        for (const auto& mark : marks)
            Scale { g, width, height, capHeight }.DrawMajor (mark.position);
}

void TouchLookAndFeel::DrawLinearDbScale (Graphics& g, int width, int height, int capHeight)
{
    static const std::vector<float> everySecondMark { 0, 0.2f, 0.4f, 0.6f, 0.8f, 1 };
    g.setColour (TouchColours::ScaleMarks);
    DrawScaleTicks (g, TouchScales::LinearDbMarks(), everySecondMark, { width / 3, height }, capHeight);
}

void TouchLookAndFeel::DrawScaleTicks (Graphics& g, const std::vector<ScaleMark>& marks,
                                       const std::vector<float>& minorTicks, Area area, int margin)
{
    const auto width = area.getWidth(), top = margin / 2, length = area.getHeight() - margin;
    const auto drawTick = [&] (float position, float share)
    {
        // Rounded before the whole-numbered top is added, so that the one-pixel line lands on a
        // pixel row. At a width of 60 a full tick starts at 42 and is 15 long.
        g.fillRect (float (7 * width / 10), std::round (position * float (length)) + float (top),
                    float (width / 4) * share, 1.0f);
    };

    for (const auto& mark : marks)
        drawTick (mark.position, 1);
    for (const auto position : minorTicks)
        drawTick (position, 0.125f);
    DrawScaleLabels (g, { 4 * width / 10, top, width, length }, GetLargeScaleFont().getStringWidth (widestLabel), marks,
                     true);
}

void TouchLookAndFeel::DrawScaleLabels (Graphics& g, Area area, int labelWidth, const std::vector<ScaleMark>& marks,
                                        bool large)
{
    constexpr int roomForAllMarks = 150;
    const auto font = large ? GetLargeScaleFont() : GetSmallScaleFont();
    for (const auto& mark : marks)
    {
        // Below 150 pixels the labels would crowd, so only the major ones are drawn.
        if (! mark.major && area.getHeight() < roomForAllMarks)
            continue;

        // The sign for infinity is a small glyph.
        g.setFont (mark.label == juce::CharPointer_UTF8 (minusInfinityLabel) ? font.withPointHeight (large ? 17 : 15)
                                                                             : font);
        // Uses the height of the regular font for the infinity sign too, so its larger font does
        // not shift the baseline. With a font height of 12, position 0.5 in an area 200 high
        // starting at 10 gives 105 + 10 - 1 = 114.
        const auto baseline =
            int (font.getHeightInPoints() / 2 + mark.position * float (area.getHeight()) - 1) + area.getY() - 1;
        // The x given is the right edge, so a label of full labelWidth is centred on the left of
        // the area. With x at 30 and a width of 20, labels end at 40.
        g.drawSingleLineText (mark.label, area.getX() + labelWidth / 2, baseline, juce::Justification::right);
    }
}
