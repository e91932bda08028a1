/*
 * Checks what lies beneath the editors' controls: ranged values, links to properties, hardware
 * focus, arc geometry and typed numbers. Each test builds its objects on the stack and drives them
 * by direct calls, without opening an editor. Where a test has a table, each row pairs an input
 * with the exact result.
 */
#include "ui/controls/Arcs.h"
#include "ui/controls/Focus.h"
#include "ui/controls/NumberEntry.h"
#include "ui/controls/ValueControl.h"

#include <gtest/gtest.h>

TEST (ValueControl, GoesDownToAStepAndThenIntoItsRange)
{
    RangedUIControl<double> control (0, 0, 1);
    control.step = 0.25;
    // The step comes first and rounds down, the range second: 1.3 falls to 1.25 and is then held
    // at 1, and -0.2 falls to -0.25 before it is raised to 0.
    for (const auto& [written, held] : { std::pair (0.6, 0.5), { 1.3, 1.0 }, { -0.2, 0.0 } })
        EXPECT_EQ (control.ConstrainValue (written), held);

    RangedUIControl<juce::Point<float>> pad ({}, {}, { 1, 2 });
    EXPECT_TRUE (pad.ConstrainValue ({ -1, 3 }) == juce::Point (0.0f, 2.0f));
}

TEST (ValueControl, IsNotMovedFromOutsideWhileItIsHeld)
{
    RangedUIControl<int> control (0, 0, 9);
    std::vector<int> edits;
    control.valueChangedByUser.Connect (control, [&] (int value) { edits.push_back (value); });

    control.gestureActive.Set (true);
    // While a gesture is active a plain SetValue is dropped, but Notification::None still gets
    // through. A UserChange is cut to the range before listeners hear of it, so 12 arrives as 9.
    control.SetValue (3);
    EXPECT_EQ (control.value.Get(), 0);
    control.SetValue (4, Notification::None);
    EXPECT_EQ (control.value.Get(), 4);
    control.SetValue (12, Notification::UserChange);
    EXPECT_EQ (edits, std::vector { 9 });
}

TEST (ValueControl, ALinkWritesEditsBackButNotItsOwnRounding)
{
    ConstProperty<float> property (0.3f);
    {
        RangedUIControl<int> row (0, 0, 127);
        LinkControl (
            property, row, [] (float v) { return juce::roundToInt (v * 127); }, [] (int v) { return float (v) / 127; });
        EXPECT_EQ (row.value.Get(), 38);

        // The row rounds 88.9 to 89, and 89 / 127 is about 0.7008. Writing that back would shift
        // the property, so only a user's edit goes the other way.
        property.Set (0.7f);
        EXPECT_EQ (row.value.Get(), 89);
        EXPECT_EQ (property.Get(), 0.7f);

        row.SetValue (127, Notification::UserChange);
        EXPECT_EQ (property.Get(), 1.0f);
    }
    property.Set (0); // the link has gone with the control
}

TEST (HardwareFocus, HasOneHolder)
{
    struct Item : HWFocusable
    {
        void OnHWFocusGained() override { log += "gained "; }
        void OnHWFocusLost() override { log += "lost "; }
        std::string log;
    } first, refusing;
    refusing.acceptsHWFocus = false;

    first.GrabHWFocus();
    first.GrabHWFocus();
    refusing.GrabHWFocus();
    EXPECT_TRUE (first.HasHWFocus());

    // The temporary takes the focus from the first item and dies at the end of the statement, so
    // it must not stay behind as the holder.
    Item().GrabHWFocus();
    EXPECT_EQ (first.log, "gained lost ");
    EXPECT_EQ (HWFocusable::GetHWFocused(), nullptr);
}

TEST (Arcs, TurnValuesIntoAnglesAndBack)
{
    constexpr auto pi = juce::MathConstants<float>::pi;
    EXPECT_FLOAT_EQ (GetRotaryArcAngles (false, 0.5, 270).start, 1.25f * pi);
    EXPECT_FLOAT_EQ (GetRotaryArcAngles (false, 0.5, 270).end, 2 * pi);
    // With true the arc lies between the value and the middle: a quarter of 1.5 pi past the start
    // at 1.25 pi is 1.625 pi.
    EXPECT_FLOAT_EQ (GetRotaryArcAngles (true, 0.25, 270).start, 1.625f * pi);
    EXPECT_FLOAT_EQ (GetRotaryArcAngles (true, 0.25, 270).end, 2 * pi);

    // Values fall as angles grow: 90 gives (156 - 90) / 312, and 157 is past the end of the arc,
    // so it is held at 0.
    for (const auto& [angle, value] : { std::pair (0.0, 0.5), { 90, 66.0 / 312 }, { 157, 0 }, { -157, 1 } })
        EXPECT_DOUBLE_EQ (RotaryAngleToValue (angle, knobArc, 0, 1), value);
    EXPECT_FLOAT_EQ (NormalisedToFrequencyHz (0.5f), 2);
}

TEST (NumberEntry, FillsFromTheRight)
{
    const struct
    {
        unsigned whole, fraction;
        int sign;
        std::string keys; // '<' deletes, '-' turns the sign
        const char* text;
    } cases[] { { 3, 2, 0, "12", "0.12" },      { 3, 2, 0, "12345", "123.45" }, { 3, 2, 0, "123456", "0.06" },
                { 3, 2, 0, "12345<", "12.34" }, { 3, 0, 0, "78", "78" },        { 3, 0, 0, "7<", "0" },
                { 3, 2, 0, "-", "-0.00" },      { 3, 0, 1, "-", "0" },          { 0, 0, 1, "7<", "" } };

    for (const auto& c : cases)
    {
        NumberEntry entry;
        entry.SetFormat (c.whole, c.fraction, c.sign);
        // A digit typed when all places are full starts a new number, so the sixth key of 123456
        // leaves 0.06.
        for (const auto key : c.keys)
            key == '<'   ? entry.DeleteLastDigit()
            : key == '-' ? entry.ToggleSign()
                         : entry.AppendDigit (unsigned (key - '0'));
        EXPECT_EQ (entry.text.Get(), c.text) << c.keys;
    }
}

TEST (NumberEntry, CutsAWrittenNumberToItsFormat)
{
    NumberEntry entry;
    entry.SetFormat (3, 2, NumberEntry::allowNegative);
    for (const auto& [written, held] :
         { std::pair ("-12.5", "-12.50"), { "98765", "765.00" }, { "1.239", "1.23" }, { "abc", "0.00" }, { "", "" } })
    {
        entry.text.Set (written);
        EXPECT_EQ (entry.text.Get(), held);
    }

    entry.SetFormat (3, 2, NumberEntry::forbidNegative);
    entry.text.Set ("-1.5");
    // The minus has been dropped, which leaves 1.50; the 7 then pushes the digits one place left.
    entry.AppendDigit (7);
    EXPECT_EQ (entry.text.Get(), "15.07");
}
