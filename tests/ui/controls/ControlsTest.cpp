/*
 * Drives the shared controls with the clicks, drags and keys of a user and checks their values,
 * their layout and what they draw. A Hand on a component or its window sends most of the input; a
 * few tests pass keys or pen events straight to the window's peer. What JUCE puts off to the
 * message loop, such as opening a menu or moving an animation, is awaited with WaitUntil, while
 * direct effects are checked at once. The tests have the desktop, the stack of modal components
 * and the clipboard in common, so a window left open by one could disturb the next.
 */
#include "tools/support/ScratchFolder.h"
#include "ui/Hand.h"
#include "ui/Pixels.h"
#include "ui/RepaintLog.h"
#include "ui/controls/Alerts.h"
#include "ui/controls/ComboBoxes.h"
#include "ui/controls/FilmStrips.h"
#include "ui/controls/LookAndFeel.h"
#include "ui/controls/Motion.h"
#include "ui/controls/NumberLabel.h"
#include "ui/controls/SimpleLookAndFeel.h"

#include <gtest/gtest.h>

namespace
{
const juce::KeyPress returnKey (juce::KeyPress::returnKey);

/** Five frames of 20 x 20; the red of a frame is its number. */
FilmStripPainter MakeStrip()
{
    // The image needs no clearing, since the loop fills all of it: 5 frames of 20 rows make the
    // 100 rows, stacked from top to bottom.
    juce::Image image (juce::Image::RGB, 20, 100, false);
    for (int frame = 0; frame < 5; ++frame)
        image.clear ({ 0, 20 * frame, 20, 20 }, juce::Colour (juce::uint8 (frame), 0, 0));
    return { std::make_shared<FilmStripMemoryPainter> (image, 5) };
}

// Reads the pixel at 10, 10, which is the middle only of a 20 x 20 component. The tests that call
// it set no size, so they also rely on the control having taken one of its own.
juce::Colour GetMiddle (juce::Component& component)
{
    return component.createComponentSnapshot (component.getLocalBounds()).getPixelAt (10, 10);
}
} // namespace

// Five frames are numbered 0 to 4, so a value is multiplied by 4 and rounded. 0.37 gives 1.48 and
// frame 1, 0.38 gives 1.52 and frame 2; the pair lies on either side of the change.
TEST (FilmStrip, AKnobShowsTheNearestFrame)
{
    FilmStripKnob knob (0, MakeStrip(), nullptr);
    for (const auto& [value, frame] : { std::pair (0.37, 1), { 0.38, 2 }, { 0.5, 2 }, { 1.0, 4 } })
    {
        knob.setValue (value);
        EXPECT_EQ (GetMiddle (knob).getRed(), frame);
    }
}

TEST (FilmStrip, AnImageShowsItsBackgroundBeyondTheLastFrame)
{
    FilmStripImage image (MakeStrip(), juce::Colours::blue, nullptr, false);
    // The last frame is 4. Any higher number is held at 5, one past the end, which stands for "no
    // frame" and leaves only the background to be seen.
    image.frame.Set (7);
    EXPECT_EQ (image.frame.Get(), 5u);
    EXPECT_TRUE (GetMiddle (image) == juce::Colours::blue);
    // A strip made from a null image is refused in the constructor, so no painter without pixels
    // can come to exist.
    EXPECT_THROW (FilmStripMemoryPainter ({}, 1), std::runtime_error);
}

TEST (FilmStrip, PixelsAreKeptOnlyWhileShown)
{
    // Hands out one shared pointer for each frame in place of real pixels, so that the use counts
    // reveal which frame is being kept.
    struct Loading : FilmStripMemoryPainter
    {
        using FilmStripMemoryPainter::FilmStripMemoryPainter;
        std::shared_ptr<void> GetFrameHandle (unsigned frame) override { return frames[frame]; }
        std::shared_ptr<int> frames[2] { std::make_shared<int>(), std::make_shared<int>() };
    };
    const auto strip = std::make_shared<Loading> (juce::Image (juce::Image::RGB, 2, 2, true), 2);
    // The strip itself accounts for one use of each pointer. A count above 1 therefore means that
    // the keeper holds that frame as well.
    const auto held = [&] { return std::pair (strip->frames[0].use_count() > 1, strip->frames[1].use_count() > 1); };

    // The keeper is given the address of this property, so it is declared first and outlives the
    // keeper.
    ConstProperty<bool> shown (true);
    ShownFrame keeper ({ strip }, &shown);
    EXPECT_EQ (held(), std::pair (true, false));
    // A change of frame has to let go of the old handle as well as take the new one, or every
    // frame visited would stay in memory.
    keeper.frame.Set (1);
    EXPECT_EQ (held(), std::pair (false, true));
    shown.Set (false);
    EXPECT_EQ (held(), std::pair (false, false));
}

// With no strip there is nothing to paint, yet the knob must still take the mouse. The picture is
// therefore checked to be empty before the drags begin.
TEST (FilmStrip, AKnobWithoutAStripIsDraggedAndReset)
{
    FilmStripKnobWithReset knob (0, {}, nullptr);
    knob.setSize (60, 200);
    knob.showTooltip = false;
    knob.SetResetValue (0.8);
    Hand hand (knob);
    EXPECT_TRUE (GetInk (hand.GetPicture()).isEmpty());

    // Dragging 50 pixels up gives 0.2, as JUCE's sliders by default take 250 pixels for the whole
    // range. The value 1 that arrives in the middle of the drag must not move the knob away from
    // the hand, but its text is still taken over.
    hand.Press (30, 150);
    hand.Drag (30, 100);
    knob.SetValueAndText ("from the host", 1);
    hand.Release();
    EXPECT_NEAR (knob.getValue(), 0.2, 1e-9);
    EXPECT_EQ (knob.valueText.Get(), "from the host");

    // Lets enough time go by that the next press does not count as the second half of a double
    // click.
    hand.Skip (1000);
    hand.Hold (juce::ModifierKeys::altModifier);
    hand.Press (30, 150);
    // A reset must outlast the rest of its gesture. If this one pixel were still treated as a
    // drag, the value would leave 0.8 by far more than the tolerance of 1e-9.
    hand.Drag (30, 149);
    hand.Release();
    EXPECT_NEAR (knob.getValue(), 0.8, 1e-9);
}

TEST (Tooltip, OpensTowardsTheMiddleOfTheScreen)
{
    const auto screen = juce::Desktop::getInstance().getDisplays().getPrimaryDisplay()->userArea;
    TooltipComponent tooltip;
    tooltip.SetText ("440 Hz");

    // At the upper left the tooltip lies to the right of and below the point, by 24 and 6 pixels.
    // At the lower right it changes sides, and its own lower right corner ends 12 to the left and
    // 6 above.
    tooltip.Show (screen.getTopLeft());
    EXPECT_EQ (tooltip.getPosition() - screen.getTopLeft(), juce::Point (24, 6));
    const auto lowerRight = screen.getBottomRight().translated (-5, -5);
    tooltip.Show (lowerRight);
    EXPECT_EQ (tooltip.getBounds().getBottomRight() - lowerRight, juce::Point (-12, -6));

    // 5000 characters are wider than a screen on one line, so the tooltip has to be fitted into
    // it, also when the host scales its window by 2.
    tooltip.SetText (juce::String::repeatedString ("wide ", 1000));
    for (const auto hostsScale : { 1.0f, 2.0f })
    {
        tooltip.Show (lowerRight, hostsScale);
        EXPECT_TRUE (screen.contains (tooltip.getScreenBounds()));
    }
}

TEST (Tooltip, FollowsAKnobWhileItMoves)
{
    juce::Component window;
    FilmStripKnob knob (0, MakeStrip(), nullptr);
    window.setSize (100, 100);
    window.addAndMakeVisible (knob);
    knob.SetValueAndText ("0", 0);
    // Each change of value brings a longer text, as a parameter's display would, so a tooltip that
    // keeps up with the knob has to grow during the drag.
    knob.onValueChange = [&] { knob.SetValueAndText ("a longer text", float (knob.getValue())); };
    // The tooltip is a window of its own and not a child of the knob, so it is looked for among
    // the components on the desktop. A width of 0 means that none is open.
    const auto getTooltipWidth = []
    {
        const auto& desktop = juce::Desktop::getInstance();
        for (int i = 0; i < desktop.getNumComponents(); ++i)
            if (auto* tooltip = dynamic_cast<TooltipComponent*> (desktop.getComponent (i)))
                return tooltip->getWidth();
        return 0;
    };

    Hand hand (window);
    hand.Press (10, 15);
    const auto atRest = getTooltipWidth();
    EXPECT_GT (atRest, 0);
    hand.Drag (10, 5);
    EXPECT_TRUE (hand.WaitUntil ([&] { return getTooltipWidth() > atRest; }));
    hand.Release();
    // 80, 80 is still inside the window but off the knob, and leaving the knob is what closes the
    // tooltip.
    hand.Move (80, 80);
    EXPECT_EQ (getTooltipWidth(), 0);
}

TEST (OutlinedSlider, ReturnsToItsDefaultAndStaysThere)
{
    SliderWithOutline slider (juce::Slider::LinearHorizontal, juce::Slider::NoTextBox);
    slider.setSize (200, 20);
    slider.setRange (0, 1);
    slider.setDoubleClickReturnValue (true, 0.25);

    Hand hand (slider);
    hand.Click (slider);
    EXPECT_NEAR (slider.getValue(), 0.5, 0.01);
    hand.Skip (1000);
    // With Alt held, JUCE's slider goes to its double click value on the press. The drag from 150
    // to 160 of 200 pixels would otherwise put it near 0.8, so the exact 0.25 shows that the drag
    // was ignored after the reset.
    hand.Hold (juce::ModifierKeys::altModifier);
    hand.Press (150, 10);
    hand.Drag (160, 10);
    hand.Release();
    EXPECT_EQ (slider.getValue(), 0.25);
}

TEST (NumberLabel, IsDraggedTypedAndReset)
{
    struct Counter : EditNumberSliderListener
    {
        void OnEditNumberSliderValueChanged (EditNumberSlider*) override { ++changes; }
        int changes = 0;
    } counter;

    EditNumberSlider label ("number");
    label.setSize (80, 60);
    // The third number is the change for each pixel: 10 pixels up add 10 * 0.5 to the 20 set
    // below, which gives 25.0.
    label.SetRange (0, 100, 0.5f);
    label.SetValue (false, 20);
    label.AddListener (&counter);
    Hand hand (label);

    hand.Press (20, 40);
    hand.Drag (20, 30);
    hand.Release();
    EXPECT_EQ (label.getText(), "25.0");

    // Opens the editor with a click, types, and confirms with Return. If the editor does not close
    // in time the result is an empty text, which matches none of the expected ones.
    const auto type = [&] (const char* text)
    {
        hand.Click (label);
        hand.TypeText (text);
        hand.Type (returnKey);
        return hand.WaitUntil ([&] { return ! label.isBeingEdited(); }) ? label.getText() : "";
    };
    // The letter is dropped and the digits around it join up, so "4x2.5" is read as 42.5.
    EXPECT_EQ (type ("4x2.5"), "42.5");
    label.logarithmic = true;
    EXPECT_EQ (type ("50"), "50.0");
    // A logarithmic label has no place for a negative number, so the entry is discarded and the 50
    // from before stays.
    EXPECT_EQ (type ("-3"), "50.0");
    label.logarithmic = false;

    hand.Hold (juce::ModifierKeys::altModifier);
    hand.Click (label);
    hand.Click (label);
    EXPECT_EQ (label.getText(), "0");
    // The label has taken on four new values since the listener was added: 25, 42.5, 50 and 0.
    // Neither the discarded -3 nor the second of the two Alt clicks may add to that.
    EXPECT_EQ (counter.changes, 4);
}

TEST (NumberLabel, IsDrawnAsSharplyAfterTypingAsBefore)
{
    ZunSimpleLookAndFeel look;
    EditNumberSlider label ("number");
    label.setLookAndFeel (&look);
    label.setSize (80, 20);
    Hand hand (label);

    // The editor is opened and discarded without a change, because it is the mere showing of it
    // that could leave a cached image on the label.
    label.showEditor();
    label.hideEditor (true);
    EXPECT_EQ (label.getCachedComponentImage(), nullptr); // an editor of 120 % would stretch its pixels
    label.setLookAndFeel (nullptr);
}

TEST (ComboBox, ChoosesFromASubMenuAndIgnoresTheRightButton)
{
    ExtendedComboBox box ("box", ExtendedComboBox::Style::standard, juce::Colours::white, {});
    box.setSize (120, 24);
    // Items of one sub menu need not be added in a row. Both "Filters" entries end up in the same
    // sub menu although "Off" comes between them, and an empty name means the root, which makes
    // two entries there.
    box.AddItemToSubMenu ("Filters", "Low", 3);
    box.AddItemToSubMenu ({}, "Off", 1);
    box.AddItemToSubMenu ("Filters", "High", 4);
    EXPECT_EQ (box.getRootMenu()->getNumItems(), 2);
    Hand hand (box);

    hand.Press (10, 10, juce::ModifierKeys::rightButtonModifier);
    hand.Release();
    EXPECT_FALSE (box.isPopupActive());

    hand.Click (box);
    // The list opens only after a turn of the message loop and is the modal component from then
    // on. Keys sent earlier would not reach it.
    ASSERT_TRUE (hand.WaitUntil ([] { return juce::Component::getCurrentlyModalComponent() != nullptr; }));
    using Key = juce::KeyPress;
    // Down marks "Filters", Right opens it with "Low" marked, Down goes on to "High", and Return
    // chooses that, whose id is 4.
    for (const auto key : { Key::downKey, Key::rightKey, Key::downKey, Key::returnKey })
        hand.Type (Key (key));
    ASSERT_TRUE (hand.WaitUntil ([&] { return ! box.isPopupActive(); }));
    EXPECT_EQ (box.getSelectedId(), 4);
}

TEST (ComboBox, ASecondClickClosesTheListThatHasNoComponentOfItsOwn)
{
    struct : ZunLookAndFeel
    {
        // The options name only an area of the screen and no target component, so the menu cannot
        // tell from them that a click on the box belongs to it.
        juce::PopupMenu::Options getOptionsForComboBoxPopupMenu (juce::ComboBox& box, juce::Label&) override
        {
            return juce::PopupMenu::Options().withTargetScreenArea (box.getScreenBounds());
        }
    } look;

    ExtendedComboBox box ("box", ExtendedComboBox::Style::standard, juce::Colours::white, {});
    box.setLookAndFeel (&look);
    box.setSize (120, 24);
    box.addItem ("Item", 1);
    Hand hand (box);

    hand.Click (box);
    ASSERT_TRUE (hand.WaitUntil ([] { return juce::Component::getCurrentlyModalComponent() != nullptr; }));
    hand.Click (box);
    // A list that the second click had opened again would appear only after a turn of the message
    // loop, so checking at once would miss it.
    hand.Wait (50);
    EXPECT_FALSE (box.isPopupActive());
    box.setLookAndFeel (nullptr);
}

// JUCE's box ignores clicks for as long as it counts its popup as active. If a click on an empty
// box left that state set, the box would stay shut even after it had been given items.
TEST (ComboBox, CanBeOpenedAgainAfterAClickWhileItWasEmpty)
{
    ComboBoxWithSubMenus box;
    box.setSize (120, 24);
    Hand hand (box);
    hand.Click (box);
    EXPECT_TRUE (hand.WaitUntil ([&] { return ! box.isPopupActive(); }));
}

TEST (FileWindow, TheNameTakesTheKeysAtOnceAndEscapeCloses)
{
    using Browser = juce::FileBrowserComponent;

    ZunLookAndFeel look;
    Browser browser (Browser::saveMode | Browser::canSelectFiles, {}, nullptr, nullptr);
    browser.setLookAndFeel (&look);
    juce::FileChooserDialogBox window ("Save", {}, browser, false, juce::Colours::black, nullptr);
    window.centreWithDefaultSize();
    window.enterModalState (true);
    // The focus belongs to a child of the browser, hence the true, which counts children too.
    ASSERT_TRUE (Hand::WaitUntil ([&] { return browser.hasKeyboardFocus (true); }));

    // The peer passes a key to whichever component has the focus. The letter can turn up in the
    // file name only if the name field had the focus without being clicked.
    window.getPeer()->handleKeyPress (juce::KeyPress ('a', {}, 'a'));
    EXPECT_EQ (browser.getSelectedFile (0).getFileName(), "a");
    window.getPeer()->handleKeyPress (juce::KeyPress (juce::KeyPress::escapeKey));
    EXPECT_TRUE (Hand::WaitUntil ([&] { return ! window.isVisible(); }));
    browser.setLookAndFeel (nullptr);
}

TEST (FileWindow, ANewFolderIsNamedWithoutAClick)
{
    using Browser = juce::FileBrowserComponent;

    const ScratchFolder folder;
    const juce::File root (folder.GetPath());
    Browser browser (Browser::saveMode | Browser::canSelectFiles, root, nullptr, nullptr);
    juce::FileChooserDialogBox window ("Save", {}, browser, false, juce::Colours::black, nullptr);
    window.centreWithDefaultSize();
    window.enterModalState (true);

    // The click is only posted here, so the alert that asks for the name appears later and has to
    // be waited for.
    dynamic_cast<juce::Button&> (*FindByName (window, "New Folder")).triggerClick();
    // The file window is modal too. The cast yields null for it, and so null means that no alert
    // is in front.
    const auto getAlert = []
    { return dynamic_cast<juce::AlertWindow*> (juce::Component::getCurrentlyModalComponent()); };
    ASSERT_TRUE (Hand::WaitUntil ([&] { return getAlert() != nullptr && getAlert()->hasKeyboardFocus (true); }));

    for (const auto& key : { juce::KeyPress ('a', {}, 'a'), returnKey })
        getAlert()->getPeer()->handleKeyPress (key);
    EXPECT_TRUE (Hand::WaitUntil ([&] { return getAlert() == nullptr; }));
    EXPECT_TRUE (root.getChildFile ("a").isDirectory());
}

TEST (Alert, WhatItOrAMenuHasCoveredIsPaintedAgain)
{
    ZunSimpleLookAndFeel look;
    juce::Component window;
    window.setSize (300, 300);
    Hand hand (window);
    auto& repaints = RepaintLog::AttachTo (window);
    // Taking the areas also empties the log, so each call answers only for what has happened since
    // the one before.
    const auto isRepainted = [&] { return ! repaints.Take().isEmpty(); };

    juce::PopupMenu menu;
    menu.setLookAndFeel (&look);
    menu.addItem (1, "Item");
    menu.showMenuAsync (juce::PopupMenu::Options().withTargetScreenArea ({ 100, 100, 1, 1 }));
    // Drops whatever was logged while the menu opened, so that only its closing can satisfy the
    // check.
    repaints.Take();
    juce::PopupMenu::dismissAllActiveMenus();
    EXPECT_TRUE (hand.WaitUntil (isRepainted));

    auto alert = std::make_unique<YieldingAlertWindow> ("Title", "Message", juce::MessageBoxIconType::NoIcon);
    alert->setTopLeftPosition (0, 0);
    repaints.Take();
    // Destroying the alert has to cause the repaint by itself. That happens at once, so unlike the
    // menu it is checked without waiting.
    alert.reset();
    EXPECT_TRUE (isRepainted());
}

TEST (Alert, StaysUsableAboveAModalOneAndCopiesItsText)
{
    AlertWindowWhoseStuffYouCanGetAt alert ("Title", "Message", juce::MessageBoxIconType::NoIcon);
    auto* editor = alert.AddTextEditorWithCopyButton ("code", "Code");
    editor->setText ("1234");
    Hand hand (alert);

    YieldingAlertWindow modal ("Modal", {}, juce::MessageBoxIconType::NoIcon);
    modal.setTopLeftPosition (0, 0);
    modal.enterModalState (false);
    // A fresh component is blocked, which proves that the modal state is in force. Without this
    // the click below could succeed for the wrong reason.
    EXPECT_TRUE (juce::Component().isCurrentlyBlockedByAnotherModalComponent());

    hand.Click (*FindByName (alert, "dlg"));
    EXPECT_EQ (juce::SystemClipboard::getTextFromClipboard(), "1234");
    // The text is copied without leaving a selection behind in the editor.
    EXPECT_TRUE (editor->getHighlightedRegion().isEmpty());
}

TEST (Alert, LaysOutItsRowsAndHearsReturnInThem)
{
    AlertWindowWhoseStuffYouCanGetAt alert ("Title", "Message", juce::MessageBoxIconType::NoIcon);
    alert.addButton ("OK", 1, returnKey);
    const auto two = alert.AddTwoTextEditors ("a", "b", "A", "B");
    const auto three = alert.AddThreeTextEditors ("c", "d", "e", "C", "D", "E");
    // The second of two fields ends at 203 + 197 = 400. The second of three ends at 136 + 129 =
    // 265, and the third begins 6 pixels on, at 271.
    EXPECT_EQ (two[1]->getBounds().toString(), "203 14 197 22");
    EXPECT_EQ (three[1]->getBounds().toString(), "136 14 129 22");
    EXPECT_EQ (three[2]->getX(), 271);
    EXPECT_EQ (alert.GetButton (2), nullptr);

    auto confirmed = false;
    alert.GetButton (1)->onClick = [&] { confirmed = true; };
    Hand hand (alert);
    // The focus is now in a text field, so Return has to get past that field to the button it is
    // the shortcut of.
    hand.Click (*two[0]);
    hand.Type (returnKey);
    EXPECT_TRUE (hand.WaitUntil ([&] { return confirmed; }));
}

TEST (DragScroller, FollowsBeyondTheThresholdAndGlidesOn)
{
    juce::Component content;
    content.setSize (100, 5000);
    struct : juce::Viewport
    {
        // Notes every position the view passes through, since the steps of the glide matter here
        // and not just its end.
        void visibleAreaChanged (const juce::Rectangle<int>& area) override { positions.push_back (area.getY()); }

        std::vector<int> positions;
    } viewport;
    viewport.setViewedComponent (&content, false);
    viewport.setSize (150, 400);
    ViewportDragScroller scroller (&viewport, ScrollAxes::vertical);
    Hand hand (viewport);

    hand.Press (50, 300);
    hand.Drag (50, 299);
    // This is 31 pixels from the press and does not scroll yet. The next pixel does, and moves the
    // view by 1 and not by 32, so the content does not jump when the threshold is crossed.
    hand.Drag (50, 269);
    EXPECT_FALSE (scroller.isScrolling.Get());
    hand.Drag (50, 268);
    EXPECT_EQ (viewport.getViewPositionY(), 1);

    // The pause keeps the slow beginning out of the measured speed, leaving the last 30 pixels in
    // 50 milliseconds.
    hand.Skip (200);
    hand.Drag (50, 260);
    hand.Skip (50);
    hand.Drag (50, 230); // 600 pixels a second
    hand.Release();

    const auto start = viewport.getViewPositionY();
    viewport.positions.clear();
    // The steps of the glide are about 50, 41, 35, 29 and 24, each some five sixths of the one
    // before. Their sum nears 50 / (1 - 5/6) = 300, so at 297 it has all but ended.
    ASSERT_TRUE (hand.WaitUntil ([&] { return viewport.getViewPositionY() >= start + 297; }));
    viewport.positions.resize (5);
    for (auto& position : viewport.positions)
        position -= start;
    EXPECT_EQ (viewport.positions, (std::vector { 50, 91, 126, 155, 179 }));

    // A press must stop a glide that is still running.
    hand.Click (50, 50);
    EXPECT_FALSE (scroller.isScrolling.Get());
}

TEST (DragScroller, TwoPointersScrollEightTimesAsFarAndAFlickTellsItsDirection)
{
    juce::Component content;
    content.setSize (5000, 100);
    juce::Viewport viewport;
    viewport.setViewedComponent (&content, false);
    viewport.setSize (400, 150);
    ViewportDragScroller scroller (&viewport, ScrollAxes::horizontal);
    std::vector<ViewportScrollSnapping::Direction> directions;
    scroller.snapDirection.Connect (scroller, [&] (ViewportScrollSnapping::Direction d) { directions.push_back (d); });

    // There are no touch sources on this platform, so a pen stands in for the second finger.
    Hand hand (viewport);
    const auto pen = [&] (juce::Point<float> position, int buttons) {
        viewport.getPeer()->handleMouseEvent (juce::MouseInputSource::InputSourceType::pen, position, buttons, 0, 0, 0);
    };
    // The pen first hovers, then presses, and it stays down during the mouse drag, which makes two
    // pointers.
    for (const auto buttons : { 0, 0, int (juce::ModifierKeys::leftButtonModifier) })
        pen ({ 20, 20 }, buttons);

    hand.Press (300, 50);
    for (const auto x : { 299, 250 })
        hand.Drag (x, 50);
    // The 49 pixels from 299 to 250 count eight times, which puts the view at 392.
    EXPECT_EQ (viewport.getViewPositionX(), 8 * 49);
    hand.Release();
    EXPECT_TRUE (scroller.isScrolling.Get());
    // Scrolling lasts until both pointers are up. The pen lifts first and then leaves the window,
    // so that it no longer counts in the drag that follows.
    pen ({ 20, 20 }, 0);
    pen ({ -100, -100 }, 0);
    EXPECT_FALSE (scroller.isScrolling.Get());

    hand.Skip (1000);
    hand.Press (100, 50);
    for (const auto x : { 101, 140 })
        hand.Drag (x, 50);
    hand.Skip (100);
    hand.Drag (160, 50); // 600 pixels a second since the press
    hand.Release();
    ASSERT_TRUE (hand.WaitUntil ([&] { return ! scroller.isScrolling.Get(); }));
    // The velocity left over at the end of the glide is negative because the drag went to the
    // right, back towards the start of the content.
    EXPECT_NEAR (scroller.horizontalVelocity.Get(), -144.7, 0.1);
    EXPECT_EQ (directions, (std::vector { ViewportScrollSnapping::Direction::Forward,
                                          ViewportScrollSnapping::Direction::Backward }));
}

TEST (Animator, ACompletionMayStartTheNextAnimation)
{
    juce::ComponentAnimator driven;
    ZunComponentAnimator animator (driven);
    juce::Component moved;
    auto arrived = false;

    const auto animate = [&] (int x, std::function<void()> then) {
        animator.AnimateComponent (&moved, { x, 0, 5, 5 }, 1, 20, false, 0, 0, then);
    };
    // The second animation moves the same component and is started from within the completion of
    // the first. The animator must therefore have finished with the first one before it makes that
    // call.
    animate (10, [&] { animate (20, [&] { arrived = true; }); });
    EXPECT_TRUE (Hand::WaitUntil ([&] { return arrived; }));
    EXPECT_EQ (moved.getX(), 20);
}

TEST (ShowingListener, FollowsAllParents)
{
    juce::Component window, elsewhere;
    auto parent = std::make_unique<juce::Component>();
    auto child = std::make_unique<juce::Component>();
    window.setSize (10, 10);
    window.addAndMakeVisible (*parent);
    elsewhere.addAndMakeVisible (*child);
    // A component shows only if the topmost of its parents is in a window on the screen, and the
    // hand provides that window.
    const Hand hand (window);

    ComponentShowingListener listener;
    listener.watchedComponent.Set (child.get());
    EXPECT_FALSE (listener.showing.Get());
    // The child is already visible and moves here from a parent that is not on the screen to one
    // that is. The listener must drop the old chain of parents and follow the new one.
    parent->addChildComponent (*child);
    EXPECT_TRUE (listener.showing.Get());
    window.setVisible (false);
    EXPECT_FALSE (listener.showing.Get());

    window.setVisible (true);
    parent.reset(); // and its child right after, with no turn of the message loop between
    EXPECT_FALSE (listener.showing.Get());
    child.reset();
    EXPECT_EQ (listener.watchedComponent.Get(), nullptr);
}
