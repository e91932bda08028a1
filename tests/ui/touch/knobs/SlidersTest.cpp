/*
 * Drives touch sliders, knobs, faders and their painters, and checks the values, texts, gestures
 * and repaints that come out. The widget tests share the Stage fixture: a test puts a control up
 * with Show, records it with Hear, works it through the hand or with keypad and wheel calls, and
 * compares the text from Take. In that text a gesture reads as begin, the written values to three
 * decimals, then end, so starting values are set before Hear. The painter tests need no stage:
 * they paint into an image and look at its pixels.
 */
#include "ui/Pixels.h"
#include "ui/RepaintLog.h"
#include "ui/touch/Stage.h"
#include "ui/touch/knobs/BarSliders.h"
#include "ui/touch/knobs/Faders.h"

namespace
{
using TouchSliderTypes::PolarityTypes;
using TouchSliderTypes::ScaleTypes;
using Sliders = Stage;

constexpr SliderSetup percent { ScaleTypes::Linear, PolarityTypes::Unipolar, true, 0, 1, 0, 100 };
constexpr SliderSetup bipolar { ScaleTypes::Linear, PolarityTypes::Bipolar, true, 0, 1, -50, 50 };

/** Digits, '-' for the sign and '=' for enter. */
void TypeKeys (HWFocusable& control, const std::string& keys)
{
    // A digit's key code is the digit itself, so a character outside the three kinds would turn
    // into some unrelated code.
    for (const auto key : keys)
        control.ProcessKeypadKey (key == '-' ? KeypadKey::sign : key == '=' ? KeypadKey::enter : key - '0');
}
} // namespace

TEST_F (Sliders, DragsFollowTheFingerInFineSteps)
{
    // Each drag is measured against the slider's height of 200: 50 pixels up is a quarter of the
    // range, which gives 0.250 without steps but 0.200 with an increment of 1. Ten pixels, 0.05,
    // is less than a step, so the gesture opens and closes without a value. The float in the last
    // row lies a hair below five sixths, so cutting it down to a whole step would lose one.
    const struct
    {
        double minimum, start, increment;
        int right, up;
        const char* expected;
    } cases[] {
        { 0, 0, 1, 0, 50, "begin 0.200 end" },
        { 0, 0, 1, 0, -50, "begin 0.000 end" },
        { -1, 0, 1, 0, -25, "begin -0.200 end" },
        { 0, 0, 1, 0, 10, "begin end" },
        { 0, 0, 0, 0, 50, "begin 0.250 end" },                      // without steps
        { 0, float (5.0 / 6), 10.0 / 6, 30, 0, "begin 0.833 end" }, // sideways it stays on its step
    };
    for (const auto& test : cases)
    {
        TouchSliderBase slider ({ ScaleTypes::Linear, PolarityTypes::Unipolar, true, test.minimum });
        slider.SetIncrement (test.increment);
        slider.SetValue (test.start);
        Show (slider, { 100, 100, 100, 200 });
        Hear (slider);
        DragBy (hand->Find (slider), test.right, -test.up);
        EXPECT_EQ (Take(), test.expected);
    }
}

TEST_F (Sliders, ShowsItsTextAndRepaintsOnlyItselfWhileItMoves)
{
    // The neighbour is there only to catch repaints that spread beyond the moving slider.
    TouchHorizontalBarSlider slider (*this, "MIX", percent), neighbour (*this, "", percent);
    Show (slider, { 100, 100, 200, 90 });
    Show (neighbour, { 100, 200, 200, 90 });
    new FollowingTouchTarget (&slider, &slider, {});
    auto& repaints = RepaintLog::AttachTo (window);

    hand->Press (110, 140);
    Hand::Wait (400); // a hand that rests first can still drag
    hand->Drag (210, 140);
    EXPECT_EQ (slider.valueLabel.getText(), "50.00");
    EXPECT_EQ (repaints.Take().getBounds(), slider.getBounds());

    // A value set from outside while the finger is down leaves no trace: nothing is repainted, and
    // the 0.5 checked at the end is still the dragged value, 100 of 200 pixels.
    slider.SetValue (0.9);
    hand->Drag (212, 170);
    EXPECT_TRUE (repaints.Take().isEmpty());
    hand->Release();

    slider.setEnabled (false);
    DragBy ({ 110, 140 }, 50, 0);
    EXPECT_EQ (slider.value.Get(), 0.5);
}

TEST_F (Sliders, TheHighlightMovesWithTheFocusBetweenNeighbours)
{
    TouchHWFocusablesContainer page;
    TouchSliderBase left (percent), right (percent);
    page.addAndMakeVisible (left);
    page.addAndMakeVisible (right);
    left.setBounds (100, 100, 50, 50);
    right.setBounds (300, 100, 50, 50);
    Show (page, touchPageBounds);
    hand->Click (left);

    // The log starts once the left slider has the focus, so what it holds belongs to the move
    // alone. The highlight reaches outside the bounds, so both the slider that loses it and the
    // one that gains it need their margins repainted.
    auto& repaints = RepaintLog::AttachTo (window);
    hand->Click (right);
    const auto dirty = repaints.Take();
    for (const auto* slider : { &left, &right })
        EXPECT_TRUE (dirty.containsRectangle (slider->highlightMargins.addedTo (slider->getBounds())));
}

TEST_F (Sliders, TheLargeKnobFollowsTheAngleAndReturnsToItsMiddle)
{
    TouchKnobWithHeaderOverlay knob ("PAN", bipolar);
    Show (knob, { 100, 100 });
    // Measured around the middle at 50, 50. A quarter turn from the top changes the value by
    // 0.2885, so the whole arc is about 312 degrees, with its gap at the bottom: one pixel left of
    // the middle there is 0, one pixel right is 1. The last touch is too near the middle to count
    // and keeps the value of the touch before it, so the order of the rows matters.
    const struct
    {
        int x, y;
        double expected;
    } touches[] { { 50, 0, 0.5 }, { 0, 50, 0.2115 },  { 49, 99, 0 },
                  { 51, 99, 1 },  { 99, 50, 0.7885 }, { 40, 40, 0.7885 } };
    for (const auto& [x, y, expected] : touches)
    {
        hand->Click (x, y);
        EXPECT_NEAR (knob.value, expected, 1e-4) << x << " " << y;
    }

    DragBy ({ 99, 50 }, -99, 0);
    EXPECT_NEAR (knob.value, 0.2115, 1e-4);
    hand->DoubleClick (knob);
    EXPECT_EQ (knob.value.Get(), 0.5);
}

TEST_F (Sliders, ShowsAndTakesNumbersByItsLaw)
{
    // At value x the laws read 40 log x + 6, 80 log x + 24 and 20 log x in dB, and the linear one
    // 100 x - 50. Solved for -6, the first gives 10 to the power -12/40, or 0.50119, and the
    // second 10 to the power -30/80, or 0.42170.
    const struct
    {
        ScaleTypes scale;
        const char* textAtHalf;
        double minusSix;
    } laws[] {
        { ScaleTypes::SquareLaw, "-6.04dB", 0.50119 },
        { ScaleTypes::SquareLaw24dB, "-0.08dB", 0.42170 },
        { ScaleTypes::LinearDB, "-6.02dB", 0.50119 },
        { ScaleTypes::Linear, "0.00", 0.44 },
    };
    for (const auto& law : laws)
    {
        auto setup = bipolar;
        setup.scale = law.scale;
        TouchSliderBase slider (setup);
        slider.SetValue (0.5);
        EXPECT_EQ (slider.valueLabel.getText(), law.textAtHalf);
        // A sign without digits is no number, so enter leaves the value alone. In the next entry
        // the sign comes after the digit and still makes it -6.
        TypeKeys (slider, "-=");
        EXPECT_EQ (slider.valueLabel.getText(), law.textAtHalf);
        TypeKeys (slider, "6-=");
        EXPECT_NEAR (slider.value, law.minusSix, 1e-5);
    }
}

TEST_F (Sliders, AnAbandonedEntryBringsBackTheOwnersText)
{
    TouchKnobWithoutHeader knob (*this, "", percent), other (*this, "", percent);
    Show (knob, { 100, 100 });
    Show (other, { 200, 0, 100, 100 });
    knob.SetShowValueText (false);
    knob.SetValueLabelText ("Off");

    hand->Click (knob);
    // The entry takes five digits and drops the rest. It is never confirmed, so moving the focus
    // away must leave the value at 0 and restore "Off", not a formatted number.
    TypeKeys (*HWFocusable::GetHWFocused(), "1234567");
    EXPECT_EQ (knob.valueLabel.getText(), "12345");
    hand->Click (other);
    EXPECT_EQ (knob.valueLabel.getText(), "Off");
    EXPECT_EQ (knob.value.Get(), 0);
}

TEST_F (Sliders, ABurstOfWheelStepsIsOneGesture)
{
    TouchSliderBase slider (percent);
    slider.SetIncrement (0.05);
    slider.SetValue (0.9);
    Hear (slider);
    slider.ProcessDataWheelIncrement (true);
    slider.ProcessDataWheelRotation (3, false);
    // No call ends a wheel gesture; it closes by itself some time after the last step, so the log
    // is complete only then. The first call moves a tenth of the increment, 0.9 to 0.905; three
    // whole increments would lead to 1.055 and stop at 1.
    ASSERT_TRUE (Hand::WaitUntil ([&] { return ! slider.gestureActive; }));
    EXPECT_EQ (Take(), "begin 0.905 1.000 end");
}

TEST_F (Sliders, AnEditOnTheOverlayIsAnEditOfTheControl)
{
    {
        TouchKnobWithoutHeader knob (*this, "MIX", percent);
        Show (knob, { 100, 100 });
        hand->DoubleClick (knob);
        ASSERT_NE (popUp, nullptr);
        EXPECT_EQ (popUp->getBounds().toString(), "330 90 620 620");

        Hear (knob);
        // The overlay's middle is at 640, 400, so this touch is straight above it and gives 0.5.
        // The next is due left, 10 pixels inside the edge, and gives 0.212. Typed numbers are
        // written without a gesture.
        hand->Click (640, 160);
        hand->Click (340, 400); // the margin counts at its own angle
        TypeKeys (knob.GetOverlay(), "42=");
        EXPECT_EQ (Take(), "begin 0.500 end begin 0.212 end 0.420");
        EXPECT_EQ (knob.valueLabel.getText(), "42.00");

        // A narrower range pulls the value of 0.42 down to the new maximum.
        knob.maximum = 0.25;
        knob.OnRangeChanged();
        EXPECT_EQ (knob.value.Get(), 0.25);

        // Enter with nothing typed closes the overlay, and on the knob it opens it again. It is
        // left open here so that the end of the scope shows that it goes with its knob.
        TypeKeys (knob.GetOverlay(), "=");
        EXPECT_EQ (popUp, nullptr);
        TypeKeys (knob, "=");
        EXPECT_NE (popUp, nullptr);
    }
    EXPECT_EQ (popUp, nullptr);
}

TEST_F (Sliders, AFaderCapStaysUnderTheFingerAndReturnsToUnity)
{
    TouchFaderCapVolumeOverlay fader ({ ScaleTypes::SquareLaw });
    fader.SetIncrement (0.001);
    Show (fader, { 200, 496 });
    DragBy ({ 100, 460 }, 0, -419);
    EXPECT_EQ (fader.GetValueText(), "+6.00dB");
    // Unity is not the middle of the travel: by the square law 0 dB lies at 10 to the power -6/40,
    // about 0.708.
    hand->DoubleClick (fader);
    EXPECT_EQ (fader.GetValueText(), "0.00dB");
}

TEST (SliderPainters, AFilmStripShowsTheNearestFrame)
{
    // Each frame is one pixel high and carries its own number as red. Frame 0 is therefore opaque
    // black, and only a transparent pixel, returned as -1, means that nothing was drawn.
    const auto getShownFrame = [] (int numFrames, bool invert, double value)
    {
        juce::Image strip (juce::Image::ARGB, 1, numFrames, true);
        for (int frame = 0; frame < numFrames; ++frame)
            strip.setPixelAt (0, frame, juce::Colour (juce::uint8 (frame), 0, 0));

        TouchSliderFilmstripPainter painter ({ std::make_shared<FilmStripMemoryPainter> (strip, numFrames) }, invert,
                                             nullptr);
        const auto pixel = Paint (4, 4, [&] (auto& g) { painter.Paint (g, { 4, 4 }, value); }).getPixelAt (0, 0);
        return pixel.isTransparent() ? -1 : pixel.getRed();
    };
    // Five frames make four steps: 0.124 x 4 = 0.496 rounds to 0 and 0.125 x 4 = 0.5 rounds to 1.
    // Inversion has to follow the rounding: 1 - 0.125 would give 3.5 and show frame 4 instead of
    // 3.
    for (const auto& [value, frame] : { std::pair (0.124, 0), { 0.125, 1 }, { 0.875, 4 } })
    {
        EXPECT_EQ (getShownFrame (5, false, value), frame);
        EXPECT_EQ (getShownFrame (5, true, value), 4 - frame);
        EXPECT_EQ (getShownFrame (1, false, value), 0);
    }
    // 1.2 x 4 rounds to 5, past the last frame, and nothing is painted.
    EXPECT_EQ (getShownFrame (5, false, 1.2), -1);
}

TEST (SliderPainters, DrawTheValueWhereTheFingerExpectsIt)
{
    const auto paint = [] (SliderPainter&& painter, double value) {
        return Paint (200, 100, [&] (auto& g) { painter.Paint (g, { 200, 100 }, value); });
    };
    const auto red = TouchColours::SliderValue;
    // The painter keeps to a centred square: in 200 by 100 that is x from 50 to 150, less 2 pixels
    // on each side.
    EXPECT_EQ (
        BoundsOf (paint (TouchSliderBarPainter (false, false, 0.5f, TouchLookAndFeel::GetDefaultSliderColours()), 1),
                  red),
        "52 2 96 96");
    // The ring grows from the middle of the range, so 0.5 has no length. At 0.25 it reaches 78
    // degrees to the left of the top, which covers the pixel tested at 45 degrees.
    EXPECT_EQ (BoundsOf (paint (TouchKnobRingValuePainter (true, knobArc), 0.5), red), "0 0 0 0");
    EXPECT_EQ (PixelAt (paint (TouchKnobRingValuePainter (true, knobArc), 0.25), 75, 25), "ffd31145");

    // The mark sits at the top of the image. At value 1 an arc of 180 degrees turns it by 90, so
    // it must show to the right of the middle.
    const auto pointer = Paint (20, 20, [] (auto& g) { g.fillRect (8, 0, 4, 6); });
    EXPECT_EQ (PixelAt (paint (TouchKnobRotatingImagePainter ({}, pointer, 180, 1), 1), 135, 50), "ff000000");
    EXPECT_TRUE (GetInk (paint (TouchKnobRotatingImagePainter ({}, {}, knobArc, 1), 1)).isEmpty());
}
