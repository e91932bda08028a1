/*
 * Works single touch controls with a simulated hand and checks the order in which they report.
 * Gestures and the controls write short words into a Log, which a test takes and compares after
 * the steps it has played. The first tests drive the gesture recogniser alone. Those after them
 * put buttons, toggles, handles and a combo box into the window of the Touch fixture, or into
 * containers of their own, and read back their positions, pictures and signals.
 */
#include "ui/Hand.h"
#include "ui/Pixels.h"
#include "ui/touch/Buttons.h"
#include "ui/touch/ComboBox.h"
#include "ui/touch/Handles.h"

#include <gtest/gtest.h>

namespace
{
using namespace TouchGestureFlags;

// It is Trackable because the signals are connected on its behalf. Take also empties it, so a
// check sees just what came since the one before.
struct Log : Trackable
{
    void Add (const juce::String& entry) { entries.add (entry); }
    std::string Take() { return std::exchange (entries, {}).joinIntoString (", ").toStdString(); }
    juce::StringArray entries;
};

// Component and listener in one: it hands itself to the processor and writes down what comes back.
// The flags choose which gestures are recognised.
struct Gestures : juce::Component, TouchGesturesListener
{
    explicit Gestures (int flags) : processor (this, juce::uint8 (flags))
    {
        setSize (200, 200);
        processor.AddListener (this);
    }

    void OnTap() override { log.Add ("tap"); }
    void OnDoubleTap() override { log.Add ("double"); }
    void OnLongPress (bool inside) override { log.Add (inside ? "long" : "long outside"); }
    // Reports the step since the last move and the way since the press, both sideways.
    void OnDrag (const TouchDragData& d) override
    {
        log.Add (juce::String (d.deltaX) + " of " + juce::String (d.totalX));
    }
    void OnPinchBegin (const TouchPinchData& p) override { log.Add ("begin " + p.start.toString()); }
    void OnPinch (const TouchPinchData& p) override { log.Add (p.current.toString()); }
    void OnPinchEnd() override { log.Add ("end"); }

    // For reports that come from a timer. Returns an empty text if nothing arrives in time, so a
    // missing report fails the comparison and does not hang the test.
    std::string WaitForReport()
    {
        return Hand::WaitUntil ([this] { return ! log.entries.isEmpty(); }) ? log.Take() : "";
    }

    TouchGesturesProcessor processor;
    Log log;
};

/** A window for some controls of 100 x 50 in a row. */
struct Touch : testing::Test
{
    Touch() { window.setSize (400, 200); }

    // Gives back the control so that calls can be chained. The window does not own it; the test
    // does.
    template <class Control>
    Control& Place (Control& control, int column = 0)
    {
        control.setBounds (100 * column, 50, 100, 50);
        window.addAndMakeVisible (control);
        return control;
    }

    // Values are cut to whole numbers in the log, so a handle in the middle would report 0 and one
    // at its end 1.
    template <class T>
    void Watch (UIControl<T>& control)
    {
        control.gestureActive.Connect (log, [this] (bool active) { log.Add (active ? "begin" : "end"); });
        control.valueChangedByUser.Connect (log, [this] (T value) { log.Add (juce::String (int (value))); });
    }

    // Declared before the window, so it is destroyed after it and after the controls that live
    // inside a test.
    Log log;
    juce::Component window;
};
} // namespace

TEST (Gestures, ATapWaitsForASecondOnlyWhereThatCounts)
{
    {
        Gestures plain (Tap);
        Hand hand (plain);
        hand.Click (50, 50);
        hand.Skip (1000);
        hand.Press (50, 50);
        // The component is 200 wide, so the finger lifts outside and no second tap follows.
        hand.Drag (250, 50);
        hand.Release();
        EXPECT_EQ (plain.log.Take(), "tap");
    }

    Gestures all (All);
    Hand hand (all);
    hand.Click (50, 50);
    // With double taps wanted, a tap is held back until it is clear that no second one follows.
    EXPECT_EQ (all.log.Take(), "");
    EXPECT_EQ (all.WaitForReport(), "tap");

    hand.DoubleClick (50, 50);
    // Long enough for a late single tap to show up, had one been left waiting.
    hand.Wait (500);
    EXPECT_EQ (all.log.Take(), "double");
}

TEST (Gestures, ALongPressIsNeitherDragNorTap)
{
    Gestures pad (Tap | LongPress | Drag);
    Hand hand (pad);
    hand.Press (50, 50);
    EXPECT_EQ (pad.WaitForReport(), "long");
    // After the long press was reported, the rest of the touch is silent, both the move and the
    // lift.
    hand.Drag (60, 50);
    hand.Release();
    EXPECT_EQ (pad.log.Take(), "");

    hand.Press (100, 50);
    hand.Drag (107, 50);
    hand.Drag (110, 50);
    // A drag has begun, so holding still for this long makes no long press any more. The lift
    // inside still counts as a tap.
    hand.Wait (350);
    hand.Release();
    EXPECT_EQ (pad.log.Take(), "7 of 7, 3 of 10, tap");
}

TEST (Gestures, TwoFingersPinch)
{
    Gestures pad (Pinch);
    // Finger 0 takes no part. The pinch is the rectangle between fingers 1 and 2, from 10, 20 to
    // 30, 40, and it widens to 40 as finger 2 moves on by 20. Lifting either finger ends it, so
    // the second lift adds nothing.
    pad.processor.PutFinger (0, { 5, 5 });
    pad.processor.PutFinger (1, { 10, 40 });
    pad.processor.PutFinger (2, { 30, 20 });
    pad.processor.MoveFinger (2, { 50, 20 });
    pad.processor.LiftFinger (1);
    pad.processor.LiftFinger (2);
    EXPECT_EQ (pad.log.Take(), "begin 10 20 20 20, 10 20 40 20, end");
}

TEST_F (Touch, ATargetFollowsItsWidgetAndWorksTheButtonInside)
{
    auto widget = std::make_unique<juce::Component>();
    auto button = std::make_unique<TouchDrawableButton> ("", juce::Image(), 0, [&] { log.Add ("click"); });
    widget->addAndMakeVisible (*button);
    // Nobody here keeps or deletes the target. It must go with its widget, which the last line of
    // the test checks.
    new FollowingTouchTarget (button.get(), widget.get(), juce::BorderSize (10));
    Place (*widget, 1);
    Hand hand (window);

    // The widget begins at 100, 50, so this point lies 5 outside of it but within the target's
    // border of 10.
    hand.Click (95, 45);
    EXPECT_EQ (log.Take(), "click");

    const auto* target = button->GetTouchTarget();
    button->setEnabled (false);
    // Moving or resizing the widget updates the target, which must not make it visible again over
    // a disabled button.
    widget->setSize (90, 50);
    EXPECT_FALSE (target->isVisible()) << "over a disabled control";
    widget->setVisible (false);
    button->setEnabled (true);
    EXPECT_FALSE (target->isVisible()) << "over a hidden widget";
    widget->setVisible (true);
    EXPECT_TRUE (target->isVisible());

    // The button dies before its widget, and the target in between must take a click without
    // reaching for it.
    button.reset();
    hand.Click (95, 45);
    widget.reset();
    EXPECT_EQ (window.getNumChildComponents(), 0);
}

TEST_F (Touch, OnlyTheNearestContainerPaintsTheHighlight)
{
    TouchHWFocusablesContainer outer, inner;
    TouchComboBox<unsigned> box (nullptr, "", {});
    outer.addAndMakeVisible (inner);
    inner.addAndMakeVisible (box);
    outer.setSize (300, 200);
    inner.setBounds (50, 50, 200, 100);
    box.setBounds (20, 10, 100, 50);
    box.SetStyle (TouchComboBoxBase::Style::ValueOnly);
    Hand hand (outer);

    hand.Click (box);
    // The box lies at 70, 60 in the outer container, and the highlight starts 10 above it. Had the
    // outer container painted one as well, the bounds of the colour could be larger.
    EXPECT_EQ (BoundsOf (hand.GetPicture(), TouchColours::FocusAccent), "70 50 100 60");
    box.suppressHighlight = true;
    EXPECT_TRUE (GetInk (hand.GetPicture()).isEmpty());
}

TEST_F (Touch, AButtonClicksWhereTheFingerLifts)
{
    TouchDrawableButton button ("", juce::Image(), 0, [&] { log.Add ("click"); });
    Place (button);
    Hand hand (window);
    // Presses the button, moves the finger off it and lifts it there or back on the button.
    const auto slideOff = [&] (bool andBack)
    {
        hand.Press (button);
        hand.Drag (300, 150);
        if (andBack)
            hand.Drag (button);
        hand.Release();
        return log.Take();
    };

    EXPECT_EQ (slideOff (false), "");
    EXPECT_EQ (slideOff (true), "click");
    button.releaseOnDragOut = false;
    // Without releaseOnDragOut the button stays pressed while the finger is outside, so the lift
    // clicks there too.
    EXPECT_EQ (slideOff (false), "click");

    button.triggerMode = TouchDrawableButton::TriggerOnPress;
    hand.Press (button);
    EXPECT_EQ (log.Take(), "click");
    // A button that triggers on the press comes up by itself while the finger still rests on it.
    EXPECT_TRUE (hand.WaitUntil ([&] { return ! button.IsDown(); }));
    hand.Release();

    button.setEnabled (false);
    hand.Click (button);
    EXPECT_EQ (log.Take(), "");
}

TEST_F (Touch, AClickMayDeleteItsButton)
{
    // Declared apart from its value, because the callback captures it and destroys the toggle from
    // inside its own click. Nothing may touch the toggle after the callback returns.
    std::unique_ptr<TouchDrawableToggleButton> toggle;
    toggle = std::make_unique<TouchDrawableToggleButton> (
        "", [&] (bool) { toggle.reset(); }, false);
    Place (*toggle);
    Hand (window).Click (*toggle);
    EXPECT_EQ (toggle, nullptr);
}

TEST_F (Touch, EveryTouchOfAToggleIsOneWholeGesture)
{
    using Toggle = TouchDrawableToggleButton;
    // The toggle is on at the start, so a plain tap reports 0. In a group a tap cannot turn it
    // off, and a finger that slides off changes nothing, but begin and end come all the same. A
    // trigger on the press has acted before either can matter. A momentary toggle reports 1 on the
    // press and 0 on the lift, whatever it was before.
    const struct
    {
        Toggle::TriggerMode mode;
        bool grouped, slidesOff;
        const char* heard; // of a toggle that was on
    } cases[] { { Toggle::TriggerOnRelease, false, false, "begin, 0, end" },
                { Toggle::TriggerOnRelease, true, false, "begin, end" },
                { Toggle::TriggerOnRelease, false, true, "begin, end" },
                { Toggle::TriggerOnPress, true, true, "begin, 0, end" },
                { Toggle::MomentToggle, false, false, "begin, 1, 0, end" },
                { Toggle::NoTrigger, false, false, "begin, end" } };

    Hand hand (window);
    for (const auto& c : cases)
    {
        Toggle toggle ("", {}, c.grouped);
        toggle.triggerMode = c.mode;
        toggle.SetValue (true);
        Watch (Place (toggle));

        hand.Press (toggle);
        if (c.slidesOff)
            hand.Drag (300, 150);
        hand.Release();
        EXPECT_EQ (log.Take(), c.heard);
    }
}

TEST_F (Touch, AFingerSlidesAlongARowAndClicksTheLastButton)
{
    TouchButtonContainerComponent row (&window, false);
    juce::OwnedArray<TouchDrawableButton> buttons;
    for (const auto* name : { "1", "2", "3" })
    {
        auto* button = buttons.add (new TouchDrawableButton (
            name, juce::Image(), 0, [this, name] { log.Add ("click " + juce::String (name)); }));
        // The row hears the mouse events of the buttons as a listener, which is how it can pass
        // the press on to the neighbour under the finger.
        Place (*button, buttons.size() - 1).addMouseListener (&row, false);
    }
    row.pressedButton.Connect (log, [this] (juce::Component* button)
                               { log.Add (button != nullptr ? button->getName() : "none"); });
    Hand hand (window);

    hand.Press (*buttons[0]);
    hand.Drag (*buttons[1]);
    hand.Drag (*buttons[2]);
    hand.Release();
    // The press moves along with the finger, but just the button under the lift clicks, and it
    // does so before the row reports that none is pressed.
    EXPECT_EQ (log.Take(), "1, 2, 3, click 3, none");

    hand.Click (*buttons[1]);
    EXPECT_EQ (log.Take(), "2, click 2, none");

    row.SetPressedButton (buttons[0]);
    // Deleting the pressed button must make the row let go of it, or it would keep a dangling
    // pointer.
    buttons.clear();
    EXPECT_EQ (log.Take(), "1, none");
}

TEST_F (Touch, AHandleStandsForItsValue)
{
    TouchDraggableHandle handle (TouchDraggableHandle::Horizontal, TouchDraggable::Normal, nullptr);
    window.addAndMakeVisible (handle);
    handle.setSize (20, 20);
    handle.SetValueArea (100, 50, 300, 20);
    handle.SetDragRange (100, 380, 50, 50);
    // The left edge runs from 100 to 380, so half of the 280 puts it at 240.
    handle.SetValue (0.5f);
    EXPECT_EQ (handle.getX(), 240);

    Watch (handle);
    Hand hand (window);
    hand.Press (handle);
    // The finger goes beyond the range, so the handle stops at 380, which is the full value of 1.
    hand.Drag (399, 150);
    hand.Release();
    EXPECT_EQ (handle.getBounds().toString(), "380 50 20 20");
    EXPECT_EQ (log.Take(), "begin, 1, end");
}

TEST_F (Touch, AHandleStaysUnderTheFingerOnAScaledPage)
{
    juce::Component page;
    TouchDraggable handle;
    page.setSize (800, 400);
    page.setTransform (juce::AffineTransform::scale (0.5f));
    window.addAndMakeVisible (page);
    page.addAndMakeVisible (handle);
    handle.setSize (40, 40);
    handle.SetDragRange (0, 760, 0, 360);
    Hand hand (window);

    hand.Press (10, 10);
    // The way of 100, 50 in the window is 200, 100 on the page at half size. The handle's centre
    // goes from 20, 20 to 220, 120 there, which is 110, 60 in the window again.
    hand.Drag (110, 60);
    hand.Release();
    EXPECT_EQ (hand.Find (handle).toString(), "110, 60");
}

TEST_F (Touch, AHandleDraggedSidewaysKeepsItsHeight)
{
    TouchDraggableXYHandle handle (TouchDraggable::Normal, TouchDraggable::Normal, nullptr, nullptr);
    window.setSize (400, 220);
    window.addAndMakeVisible (handle);
    handle.setSize (20, 20);
    handle.SetValueArea (0, 0, 220, 220);
    handle.SetDragRange (0, 200, 0, 200);
    // The vertical value grows upwards: 61 of 200 leaves a top edge of 139. Going from pixel to
    // value and back could lose a pixel, and repeated touches would then let the handle creep.
    handle.SetValue ({ 0.25f, 61 / 200.0f });
    Hand hand (window);

    for (int touch = 0; touch < 3; ++touch)
    {
        hand.Press (handle);
        hand.Drag (hand.Find (handle).x + 10, hand.Find (handle).y);
        hand.Release();
    }
    EXPECT_EQ (handle.getBounds().toString(), "80 139 20 20");

    // Inverting changes the value and not the place: 80 of 200 is 0.4, which now reads as 0.6.
    handle.invertX.Set (true);
    EXPECT_FLOAT_EQ (handle.value.Get().x, 0.6f);
    EXPECT_EQ (handle.getX(), 80);
}

TEST_F (Touch, AComboBoxStepsTakesNumbersAndOpensItsMenu)
{
    struct Launcher : MenuLauncher
    {
        // Keeps the menu and shows nothing, so the test can look at it and choose an item through
        // its callback.
        void ShowMenu (std::shared_ptr<Menu> menu) override { shown = menu; }
        void CloseMenu() override {}
        std::shared_ptr<Menu> shown;
    } launcher;

    TouchComboBox<unsigned> box (&launcher, "Mode", {});
    for (int index = 0; index < 3; ++index)
        box.AddItem (index, juce::String::charToString (juce::juce_wchar ('A' + index)));
    box.items->root->children[1]->enabled = false;
    Watch (Place (box));

    // Goes from A to C, as the disabled B is passed over.
    box.ProcessDataWheelIncrement (false);
    EXPECT_EQ (log.Take(), "begin, 2, end");
    EXPECT_EQ (box.valueLabel.getText(), "C");

    // Typed numbers count from 1, so 1 is index 0. 9 is past the end and takes the last item,
    // index 2. Unlike the wheel, the keypad reports no begin and end.
    for (const auto key : { 1, KeypadKey::enter, 9, KeypadKey::enter })
        box.ProcessKeypadKey (key);
    EXPECT_EQ (log.Take(), "0, 2");

    Hand (window).DoubleClick (box);
    ASSERT_NE (launcher.shown, nullptr);
    EXPECT_EQ (launcher.shown->selectedId.Get(), 3);
    // Menu ids are the index plus one, so 3 was C and 1 is A.
    launcher.shown->callback (1);
    EXPECT_EQ (log.Take(), "begin, 0, end");
    EXPECT_FALSE (box.menuOpen.Get());

    for (int index = 3; index < 9; ++index)
        box.AddItem (index, "more");
    box.ProcessKeypadKey (1);
    box.ProcessKeypadKey (0);
    EXPECT_EQ (box.GetNumberText(), "10");
}
