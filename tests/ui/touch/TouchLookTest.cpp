/*
 * Draws parts of the touch look into images and measures the result: the rows that hold ink, the
 * bounds of one colour, or the ends of a returned path. The fader laws are checked by numbers
 * alone, without drawing. Sizes are chosen so that the expected bounds can be worked out by hand,
 * and the last test runs a whole list of painters on an empty and on an ordinary area.
 */
#include "ui/Pixels.h"
#include "ui/touch/Images.h"
#include "ui/touch/knobs/FaderLaws.h"

#include <gtest/gtest.h>

using juce::Graphics;

namespace
{
struct TouchLook : testing::Test
{
    TouchLookAndFeel& look = TouchLookAndFeel::GetSharedInstance();
};

juce::Image MakeBlock (int width, int height, juce::Colour colour)
{
    return Paint (width, height, [&] (Graphics& g) { g.fillAll (colour); });
}
} // namespace

TEST (FaderLaws, PlaceALevelWhereItsTextStands)
{
    using Type = TouchSliderTypes::ScaleTypes;
    // 0.7079458 squared is 0.5012, the ratio of -6 dB, as fits a square law whose top lies 6 dB
    // above 0.
    EXPECT_FLOAT_EQ (GetFaderLaw (Type::SquareLaw)->GetPosition (0), 0.7079458f);
    EXPECT_EQ (GetFaderLaw (Type::Linear), nullptr);

    for (const auto type : { Type::SquareLaw, Type::SquareLaw24dB, Type::SquareLawAttenuating, Type::LinearDB })
    {
        const auto& law = *GetFaderLaw (type);
        // The position of -12 must read back as the same level, while -100 lies below the range
        // and lands on exactly 0.
        EXPECT_EQ (law.getText (law.GetPosition (-12), false), "-12.0dB");
        EXPECT_EQ (law.GetPosition (-100), 0);
    }
}

TEST_F (TouchLook, ScalesMarkTheirLevels)
{
    const auto scale = Paint (160, 1000, [&] (Graphics& g) { look.DrawThresholdScale (g, 160, 1000, 100); });
    std::vector<int> rows;
    for (int y = 0; y < scale.getHeight(); ++y)
        if (! scale.getPixelAt (30, y).isTransparent())
            rows.push_back (y);
    // The first and last marks lie 50 pixels in from the edges, half of the 100 passed in, and
    // each mark is one pixel thick in this column.
    EXPECT_EQ (rows, (std::vector { 50, 193, 414, 665, 790, 950 }));

    EXPECT_NEAR (TouchScales::FaderTableMarks()[5].position, 0.697586, 1e-6);
    EXPECT_NEAR (TouchScales::FaderTableMarks()[9].position, 0.965376, 1e-6);
}

TEST_F (TouchLook, BarsReachFromTheirOriginToTheValue)
{
    const auto wide =
        Paint (1000, 1000, [&] (Graphics& g) { look.DrawHorizontalBarSlider (g, 1000, 1000, false, false, 0.3); });
    EXPECT_EQ (BoundsOf (wide, TouchColours::SliderValue), "20 478 285 467");
    EXPECT_EQ (BoundsOf (wide, TouchColours::SliderWhite), "305 478 2 467");

    // An inset of 2 leaves 100 of the 104 pixels. A quarter is 25: bipolar, the bar runs from 27
    // to the middle at 52; vertical, it rises from the bottom at 102 to 77. At its origin, as in
    // the first and last case, the bar is still 2 pixels thick.
    const struct
    {
        bool vertical, bipolar;
        double proportion;
        const char* bar;
    } cases[] { { false, false, 0, "2 2 2 100" },
                { false, true, 0.25, "27 2 25 100" },
                { true, false, 0.25, "2 77 100 25" },
                { true, true, 0.5, "2 50 100 2" } };
    for (const auto& c : cases)
    {
        const auto draw = [&] (Graphics& g) {
            look.DrawSliderBar (g, { 104, 104 }, c.vertical, c.bipolar, c.proportion, {}, {}, juce::Colours::red);
        };
        EXPECT_EQ (BoundsOf (Paint (104, 104, draw), juce::Colours::red), c.bar);
    }
}

TEST_F (TouchLook, PicturesFollowTheValue)
{
    const auto red = juce::Colours::red;
    const auto fader =
        Paint (100, 500, [&] (Graphics& g) { look.DrawFaderCap (g, 100, 500, MakeBlock (80, 40, red), 0.25); });
    EXPECT_EQ (BoundsOf (fader, red), "10 347 80 40");

    using Reveal = TouchLookAndFeel::RevealType;
    // The 20 pixel block leaves 80 pixels of travel. A quarter of that is 20, and half the block
    // adds 10, so the edge stands at 30, or at 70 from the top when vertical. Bipolar shows what
    // lies between there and the middle, and inverted shows the other side.
    const struct
    {
        Reveal type;
        bool vertical;
        const char* shown;
    } cases[] { { Reveal::Normal, false, "0 0 30 100" },    { Reveal::Normal, true, "0 70 100 30" },
                { Reveal::Bipolar, false, "30 0 20 100" },  { Reveal::Bipolar, true, "0 50 100 20" },
                { Reveal::Inverted, false, "30 0 70 100" }, { Reveal::Inverted, true, "0 0 100 70" } };
    for (const auto& c : cases)
    {
        const auto draw = [&] (Graphics& g)
        {
            look.DrawSliderReveal (g, { 100, 100 }, MakeBlock (20, 20, red), MakeBlock (100, 100, red), 0.25,
                                   c.vertical, c.type);
        };
        EXPECT_EQ (BoundsOf (Paint (100, 100, draw), red), c.shown);
    }
}

TEST_F (TouchLook, AHookTravelsWithItsEnd)
{
    juce::Path edge;
    Paint (1, 1,
           [&] (Graphics& g) {
               // The first point lies to the right of the second, yet the returned path runs from
               // left to right. The hook must stay with the point given first, so the path ends
               // near x 100, 4.5 pixels up.
               edge = look.StrokeRoundedEdge (g, {}, { 100, 0 }, { 0, 0 }, 1, 5, 2, EdgeSide::up, RoundedEnds::first);
           });
    EXPECT_EQ (edge.getPointAlongPath (0).toString(), "0.5, 0");
    EXPECT_EQ (edge.getCurrentPosition().toString(), "99.5, -4.5");
}

TEST_F (TouchLook, EndsOnATextThatNeverFitsAndShowsThatItIsBusy)
{
    auto font = look.GetTouchComboBoxFont();
    // 500 characters cannot fit into 48.67 pixels at any height tried, so the shrinking has to
    // stop at the limit of 1.
    look.FitFontToWidth (font, juce::String::repeatedString ("wide ", 100), 48.67f, 1);
    EXPECT_EQ (font.getHeight(), 1);

    // A progress outside 0 to 1 makes a JUCE progress bar show activity instead of a share. The
    // bar keeps a reference to this variable, so it is declared first.
    double progress = -1;
    juce::ProgressBar bar (progress);
    const auto busy = Paint (200, 20, [&] (Graphics& g) { look.drawProgressBar (g, bar, 200, 20, progress, {}); });
    EXPECT_GT (FindPixels (busy, [] (juce::Colour pixel) { return pixel.getRed() > 150; }).getWidth(), 150);
}

TEST_F (TouchLook, EveryPanelAndFaceDrawsAtAnySize)
{
    using Area = TouchLookAndFeel::Area;
    const auto red = juce::Colours::red;
    const TouchTextImageComponent row ("One\nTwo", BackgroundShape::none, {}, red, FontStyle::regular, 20,
                                       juce::Justification::left);

    std::vector<std::function<void (Graphics&, Area)>> painters {
        [&] (auto& g, Area r) { look.DrawRowBand (g, r); },
        [&] (auto& g, Area r) { look.DrawTabBackground (g, r, false); },
        [&] (auto& g, Area r) { look.DrawEdgeTabBackground (g, r, true, true); },
        [&] (auto& g, Area r) { look.DrawTabUnderline (g, r, true); },
        [&] (auto& g, Area r) { look.DrawSegmentBackground (g, r, false, 0, 0, true, false); },
        [&] (auto& g, Area r) { look.DrawCheckBox (g, r, true); },
        [&] (auto& g, Area r) { look.DrawIconAndText (g, r, {}, "Text", 0.1f, 0.3f); },
        [&] (auto& g, Area r) { look.DrawTitleBar (g, r, {}, "Title", "Subtitle", r.getWidth(), false); },
        [&] (auto& g, Area r) { look.DrawTitleStrip (g, r, 4, 30, "Title"); },
        [&] (auto& g, Area r) { look.FillPanelWithHeader (g, r.toFloat(), red, red, 30); },
        [&] (auto& g, Area r) { look.DrawCaptionPanel (r.toFloat(), g, "Title", "Text"); },
        [&] (auto& g, Area r) { look.DrawLabelledFrame (g, r.toFloat(), 2, "A", red, 30, 1, 5, red, red); },
        [&] (auto& g, Area r) { look.DrawNumberedFrame (g, r.toFloat(), 3, 4, red, 30, 1, 5, red, red); },
        [&] (auto& g, Area r) { look.DrawSwitchFace (g, r, true); },
        [&] (auto& g, Area r) { look.DrawPieIndicator (g, r, false, true, 0.5f); },
        [&] (auto& g, Area) { look.DrawListRowLines (g, row, true); },
        [&] (auto& g, Area r) { look.DrawKnobDial (g, r.getHeight(), r.getCentre().toFloat(), 8, 18); },
        [&] (auto& g, Area r) { look.DrawFaderTableScale (g, r.getWidth(), r.getHeight(), 18, true); },
        [&] (auto& g, Area r) { look.DrawLinearDbScale (g, r.getWidth(), r.getHeight(), 18); },
    };
    // The shape is captured by value, because the painters run after this loop has ended.
    for (int shape = 1; shape <= 25; ++shape)
        painters.push_back ([&, shape] (auto& g, Area r) { look.DrawImageBackground (g, shape, r, red, red); });

    for (size_t i = 0; i < painters.size(); ++i)
    {
        // An empty area must merely be survived; at 200 by 100 something has to show. The number
        // in the message is the place in the list: 0 to 18 are the painters above, and 19 is shape
        // 1.
        Paint (1, 1, [&] (Graphics& g) { painters[i](g, {}); });
        EXPECT_FALSE (GetInk (Paint (200, 100, [&] (Graphics& g) { painters[i](g, { 200, 100 }); })).isEmpty()) << i;
    }
}
