/*
 * Runs the desktop widgets against a model of named elements and checks what they write, what they
 * show and what they repaint. Show builds a page from a widget type, its bounds and changed
 * properties; the page then takes mouse and key input, and the model logs each gesture and write
 * in order. TakeLog also empties the log, so each check sees only what happened since the one
 * before. Values set on an element by hand reach a widget that is already shown through
 * AnnounceChange or Automate. The pictures are told apart by colour, and Where gives the bounds of
 * one colour on the page.
 */
#include "ui/widgets/Workbench.h"

namespace
{
using Desktop = Workbench;

TEST_F (Desktop, ALoneButtonTogglesAndAGroupChooses)
{
    for (const auto* type : { "GuiButton", "Button" })
    {
        SCOPED_TRACE (type);
        // A lone button switches between the two ends of the range, so the first click writes 10
        // and the second 0.
        p.range = { 0, 10 };
        p.value = 0;
        Show (type, "0 0 20 20").Click (10, 10);
        EXPECT_EQ (Where (green), "0 0 20 20");
        page->Click (10, 10);
        EXPECT_EQ (Where (red), "0 0 20 20");
        EXPECT_EQ (model.TakeLog(), "P begin, P 10.000, P end, P begin, P 0.000, P end");

        // Three members share the range evenly: id 1 stands for 1/2 of 10, or 5. An automated 9 is
        // nearest to the third member's 10. An id of -1 belongs to no position, so clicking that
        // button writes nothing.
        const auto member = [&] (int id, const char* at) {
            return Widget (type, at, { { "numButtonsInGroup", 3 }, { "buttonId", id } });
        };
        Show (
            { member (0, "0 0 20 20"), member (1, "30 0 20 20"), member (2, "60 0 20 20"), member (-1, "90 0 20 20") });
        page->Click (40, 10);
        EXPECT_EQ (Where (green), "30 0 20 20");
        p.Automate (9);
        EXPECT_EQ (Where (green), "60 0 20 20");
        page->Click (100, 10);
        EXPECT_EQ (model.TakeLog(), "P begin, P 5.000, P end");
    }
}

TEST_F (Desktop, OnlyTheLeftButtonWorksAControl)
{
    const auto at = "0 0 20 20";

    for (const auto& widget : { Widget ("GuiButton", at), Widget ("GuiButton", at, { { "gestureBehaviour", "Hold" } }),
                                Widget ("GuiKnob", at), Widget ("EditNumberSlider", at), Widget ("XYPad", at) })
        for (const auto button : { juce::ModifierKeys::rightButtonModifier, juce::ModifierKeys::middleButtonModifier })
        {
            // The wrong button goes through a whole press, drag and release. The loss of focus in
            // between must not open a gesture either, nor end one that never began.
            Show ({ widget }).Press (10, 10, button);
            page->Drag (10, 5);
            juce::Desktop::setMousePosition (page->localPointToGlobal (juce::Point (10, 5)));
            page->getPeer()->handleFocusLoss(); // as some window managers do at each click
            page->getPeer()->handleFocusGain();
            page->Release();
            EXPECT_EQ (model.TakeLog(), "") << widget;
        }
}

TEST_F (Desktop, OnlyAPressThatBeganAGestureEndsIt)
{
    const auto at = "0 0 20 20";

    for (const auto& widget : { Widget ("GuiButton", at, { { "gestureBehaviour", "Hold" } }), Widget ("GuiKnob", at),
                                Widget ("EditNumberSlider", at) })
    {
        // The pass before left the element switched off.
        p.enabled = true;
        Show ({ widget });
        juce::Component message;
        page->addChildComponent (message);
        // While another component is modal, JUCE keeps the press from the widget. The modal state
        // ends before the release, so the widget gets a release without its press and must not log
        // an end for it.
        message.enterModalState (false);
        page->Press (10, 10);
        message.exitModalState (0);
        page->Release();
        EXPECT_EQ (model.TakeLog(), "") << widget;

        page->Press (10, 10);
        // The gesture is already open, so the release still has to close it, but a switched-off
        // element no longer takes a value.
        p.enabled = false; // a host may switch it off at any time
        p.AnnounceChange();
        page->Release();
        EXPECT_EQ (model.TakeLog(), "P begin, P end") << widget;
    }
}

TEST_F (Desktop, WithHoldThePressIsTheGesture)
{
    // The gesture opens with the press, but the value is written only on release, just before the
    // end.
    Show ("GuiButton", "0 0 20 20", { { "gestureBehaviour", "Hold" } }).Press (10, 10);
    EXPECT_EQ (model.TakeLog(), "P begin");
    page->Release();
    EXPECT_EQ (model.TakeLog(), "P 1.000, P end");
}

TEST_F (Desktop, AComboBoxListsTheTextsAndWritesTheChoice)
{
    MakeChoice (3);
    p.value = 1;
    Show ("GuiComboBox", "0 0 100 24");
    auto& box = Get<juce::ComboBox>();
    EXPECT_EQ (box.getText(), "B");

    box.keyPressed (juce::KeyPress (juce::KeyPress::upKey));
    // The combo box reports a new selection through a message, so nothing is written until the
    // queue has run.
    RunPendingMessages();
    EXPECT_EQ (model.TakeLog(), "P begin, P 0.000, P end");

    // A new set of texts refills the list and selects again. That is no choice by the user, so the
    // log stays empty.
    MakeChoice (5);
    p.value = 4;
    p.AnnounceChange();
    RunPendingMessages();
    EXPECT_EQ (box.getNumItems(), 5);
    EXPECT_EQ (box.getText(), "E");
    EXPECT_EQ (model.TakeLog(), "");

    // A count this large must leave the list empty; an attempt to fill it would exhaust time and
    // memory.
    MakeChoice (2000000000);
    p.AnnounceChange();
    EXPECT_EQ (box.getNumItems(), 0);
}

TEST_F (Desktop, AChoiceIsNotLostToNewsThatWaitedBehindTheMenu)
{
    MakeChoice (3);
    p.value = 1;
    Show ("GuiComboBox", "0 0 100 24").Click (50, 12);
    // The menu opens through a message and is modal. Without this wait the loop below would call
    // through a null pointer.
    ASSERT_TRUE (RunMessagesUntil ([] { return juce::Component::getCurrentlyModalComponent() != nullptr; }));
    for (const auto key : { juce::KeyPress::downKey, juce::KeyPress::returnKey })
        juce::Component::getCurrentlyModalComponent()->keyPressed (juce::KeyPress (key));

    // This news is queued while the choice is still on its way, and the element still holds 1. If
    // refreshing put the box back to that value first, the choice of 2 would be lost. The queue is
    // run twice to reach messages posted during the first run.
    juce::MessageManager::callAsync ([this] { p.AnnounceChange(); });
    RunPendingMessages();
    RunPendingMessages();
    EXPECT_EQ (model.TakeLog(), "P begin, P 2.000, P end");
}

TEST_F (Desktop, AnArrowKeyIsNotLostToNewsThatFollows)
{
    MakeChoice (3);
    p.value = 1;
    Show ("GuiComboBox", "0 0 100 24");
    Get<juce::ComboBox>().keyPressed (juce::KeyPress (juce::KeyPress::downKey));
    // The key has changed the box, but its report is still queued when this call arrives directly.
    // A refresh to the old value 1 at this point would swallow the step to 2.
    p.AnnounceChange();
    RunPendingMessages();
    EXPECT_EQ (model.TakeLog(), "P begin, P 2.000, P end");
}

TEST_F (Desktop, NoControlShowsWhatItsElementRefuses)
{
    // The widgets change their own look on a click, so after a refused write they must go back to
    // the element's value.
    p.editable = false;
    for (const auto* type : { "GuiButton", "Button" })
    {
        Show (type, "0 0 20 20").Click (10, 10);
        EXPECT_EQ (Where (red), "0 0 20 20") << type;
    }

    MakeChoice (3);
    Show ("GuiComboBox", "0 0 100 24");
    Get<juce::ComboBox>().setSelectedId (3, juce::sendNotificationSync);
    EXPECT_EQ (Get<juce::ComboBox>().getText(), "A");
    EXPECT_EQ (model.TakeLog(), "");
}

TEST_F (Desktop, StripsAndLampsFollowTheirElement)
{
    MakeChoice (4);
    Show ({ Widget ("Image", "0 0 20 20"),
            Widget ("Indicator", "30 0 20 20", { { "numIndicatorsInGroup", 4 }, { "indicatorId", 2 } }),
            Widget ("Indicator", "60 0 20 20") });

    // The choice runs from 0 to 3. The strip has three pictures: 1.5 is halfway and shows the
    // second, 2.5 / 3 x 2 = 1.67 rounds to the third. The group member with id 2 is lit above 1.5
    // and up to 2.5, so a half goes to the lower id. The lamp on its own needs more than half the
    // range, so exactly 1.5 leaves it dark.
    const std::tuple<double, juce::Colour, juce::Colour, juce::Colour> cases[] { { 0, red, red, red },
                                                                                 { 1.5, green, red, red },
                                                                                 { 1.6, green, green, green },
                                                                                 { 2.5, blue, green, green },
                                                                                 { 3, blue, red, green } };
    for (const auto& [value, strip, member, alone] : cases)
    {
        p.Automate (value);
        const auto picture = page->GetPicture();
        EXPECT_TRUE (picture.getPixelAt (10, 10) == strip && picture.getPixelAt (40, 10) == member
                     && picture.getPixelAt (70, 10) == alone)
            << value;
    }
}

TEST_F (Desktop, ANumberIsDraggedResetAndTyped)
{
    p.range = { -1, 1 };
    p.defaultValue = -0.5;
    // The shown number is 60 + 40 x value, so the range of -1 to 1 reads 20 % to 100 %. Typed
    // numbers go back the same way: 25 becomes (25 - 60) / 40 = -0.875.
    p.toText = [] (double value) { return juce::String (juce::roundToInt (60 + 40 * value)) + " %"; };
    GiveNumericInput (20, 100, 1, " %");

    Show ("EditNumberSlider", "0 0 100 100").Press (50, 50);
    // 25 pixels up raise the value by 0.25, an eighth of the range, and 60 + 40 x 0.25 reads 70 %.
    page->Drag (50, 25);
    page->Release();
    EXPECT_EQ (model.TakeLog(), "P begin, P 0.250, P end");
    EXPECT_EQ (Get<juce::Label>().getText(), "70 %");

    page->Hold (juce::ModifierKeys::altModifier);
    page->Click (50, 50);
    page->Hold ({});
    EXPECT_EQ (model.TakeLog(), "P begin, P -0.500, P end");

    // What is typed, what the filter lets in, and what is written.
    const std::tuple<const char*, const char*, const char*> cases[] {
        { "25", "25", "-0.875" }, { "-3x0.14.", "30.1", "-0.747" }, { "999", "99", "0.975" }, { "2", "2", "-1.000" }
    };
    // The filter drops the minus, the letter, the second decimal and the second point, and refuses
    // a third 9 because 999 is above 100. A 2 is let in although it is below 20, since it may be
    // the start of 25; only on return is it raised to 20, which is -1.
    for (const auto& [typed, shown, written] : cases)
    {
        page->DoubleClick (50, 50);
        auto& editor = Get<juce::TextEditor>();
        page->TypeText (typed);
        EXPECT_EQ (editor.getText(), shown);

        // Drops whatever the double-click logged, so that only the write made by the return key is
        // compared.
        model.TakeLog();
        page->Type (juce::KeyPress (juce::KeyPress::returnKey));
        RunPendingMessages();
        EXPECT_EQ (model.TakeLog(), "P begin, P " + std::string (written) + ", P end");
    }
    EXPECT_EQ (Get<juce::Label>().getText(), "20 %");

    // Without the numeric input the text still has to find its value: (80 - 60) / 40 = 0.5.
    p.numericInput = nullptr;
    page->DoubleClick (50, 50);
    page->TypeText ("80");
    p.Automate (0); // must not close the editor
    page->Type (juce::KeyPress (juce::KeyPress::returnKey));
    RunPendingMessages();
    EXPECT_EQ (p.value, 0.5);

    // A level: its low end is silence.
    p.toText = [] (double value) { return value <= -1 ? juce::String ("-oo") : juce::String (100 * value); };
    // Only "-oo" is known here as silence, yet "-inf dB" must end at -1 as well.
    p.fromText = [] (const juce::String& text) { return text == "-oo" ? -1 : text.getDoubleValue() / 100; };
    for (const auto& [typed, value] :
         { std::pair ("12.5", 0.125), { "-oo", -1.0 }, { "50", 0.5 }, { "-inf dB", -1.0 } })
    {
        page->DoubleClick (50, 50);
        page->TypeText (typed);
        page->Type (juce::KeyPress (juce::KeyPress::returnKey));
        RunPendingMessages();
        EXPECT_EQ (p.value, value) << typed;
    }
}

TEST_F (Desktop, AHaloShowsTheRangeAndMarksACutEnd)
{
    p.range = { 0.25, 0.75 };
    Show ("HaloDisplay", "0 0 100 20", { { "style", "Horizontal" }, { "lineWidth", 2 } });
    // The track keeps 4 pixels free at each end, which leaves 92 of 100: 4 + 0.25 x 92 = 27 and 4
    // + 0.75 x 92 = 73, a length of 46.
    EXPECT_EQ (Where (blue), "27 9 46 2");

    // The range passes 1, so its upper end is cut there and gets a red mark.
    p.range = { 0.5, 1.3 };
    Show ("HaloDisplay", "0 0 40 116", { { "style", "Vertical" } });
    EXPECT_EQ (Where (red), "19 7 2 2");

    // Here the low end is cut, and its mark sits at the lower left of the ring. The pixel due left
    // lies inside the range; the one due right is past 0.5 and stays black.
    p.range = { -0.2, 0.5 };
    const auto picture = Show ("HaloDisplay", "0 0 116 116").GetPicture();
    EXPECT_EQ (PixelAt (picture, 14, 83), "ffff0000");
    EXPECT_EQ (PixelAt (picture, 8, 58), "ff0000ff");
    EXPECT_EQ (PixelAt (picture, 107, 58), "ff000000");
}

TEST_F (Desktop, AKnobWritesInsideAGesture)
{
    // 250 pixels sweep the range, times the scale.
    for (const auto& [scale, written] : { std::pair (1, "0.400"), { 2, "0.200" }, { 0, "1.000" } })
    {
        p.value = 0;
        Show ("GuiKnob", "0 150 20 20", { { "sensitivityScale", scale } }).Press (10, 160);
        page->Drag (10, 60);
        page->Release();
        EXPECT_EQ (model.TakeLog(), "P begin, P " + std::string (written) + ", P end");
    }
    EXPECT_EQ (Where (blue), "0 150 20 20");

    p.defaultValue = 0.5;
    p.AnnounceChange();
    page->Hold (juce::ModifierKeys::altModifier);
    page->Click (10, 160);
    EXPECT_EQ (model.TakeLog(), "P begin, P 0.500, P end");
    EXPECT_EQ (Where (green), "0 150 20 20");

    // What the host does meanwhile shows when the knob is let go.
    page->Hold ({});
    page->Skip (1000);
    page->Press (10, 160);
    p.Automate (0);
    EXPECT_EQ (Where (green), "0 150 20 20");
    page->Release();
    EXPECT_EQ (Where (red), "0 150 20 20");
}

TEST_F (Desktop, AKnobShowsAValueThatComesWithANewRange)
{
    p.enabled = false;
    Show ("GuiKnob", "0 0 20 20");
    p.enabled = true;
    p.value = 0.4;
    p.AnnounceChange();
    EXPECT_EQ (Get<juce::Slider>().getValue(), 0.4);

    // The range grows to 0 to 3 together with the value. A juce::Slider limits a value to its
    // present range, so the range has to be set first or 3 would end up as 1.
    MakeChoice (4);
    p.value = 3;
    p.AnnounceChange();
    EXPECT_EQ (Get<juce::Slider>().getValue(), 3);
}

TEST_F (Desktop, AMeterUncoversItsBar)
{
    // The two-way directions measure from the middle: 0.75 fills the quarter just above it, 0.25
    // the quarter just below, and 0.5 nothing. Inverting turns 0.25 into 0.75 from the same end,
    // and a level of 7 stops at the full bar.
    const std::tuple<const char*, bool, double, const char*> cases[] {
        { "Up", false, 0.3, "0 70 100 30" },         { "Up", true, 0.25, "0 25 100 75" },
        { "Down", false, 0.25, "0 0 100 25" },       { "Left", false, 0.25, "75 0 25 100" },
        { "Right", false, 7, "0 0 100 100" },        { "UpDown", false, 0.75, "0 25 100 25" },
        { "UpDown", false, 0.25, "0 50 100 25" },    { "UpDown", false, 0.5, "0 0 0 0" },
        { "LeftRight", false, 0.75, "50 0 25 100" }, { "LeftRight", false, 0.25, "25 0 25 100" },
    };
    for (const auto& [direction, invert, level, bar] : cases)
    {
        p.value = level;
        Show ("Meter", "0 0 100 100", { { "direction", direction }, { "invert", invert } });
        EXPECT_EQ (Where (green), bar) << direction << " " << level;
    }

    model.Get ("Hold").value = 0.75;
    // A range without width cannot place a level and has to show no bar. The peak mark comes from
    // another element and stays: 4 pixels centred on y = 25.
    p.range = { 1, 1 };
    Show ("Meter", "0 0 100 100", { { "peakHoldSize", 4 } });
    EXPECT_EQ (Where (red), "0 23 100 4");
    EXPECT_EQ (Where (green), "0 0 0 0");

    // By rounding, its edge lies a hair to the right of a pixel's.
    Show ("Meter", "25 5 100 100", { { "direction", "Right" } });
    // 25 x 0.6f comes out just over 15. The bar is still empty, so this remainder must not light a
    // column of pixels.
    EXPECT_EQ (Where (green, 0.6f), "0 0 0 0");
}

TEST_F (Desktop, OnlyWhatChangedIsRepainted)
{
    p.value = 0.5;
    auto& log = RepaintLog::AttachTo (Show ("Meter", "10 10 100 100"));
    p.Automate (0.75);
    // The bar's edge moves from y = 60 to 35 on the page, and the repaint covers that strip with
    // one pixel to spare on both sides.
    EXPECT_EQ (log.Take().getBounds().toString(), "10 34 100 27");

    // Automation of anything arrives as "anything may have changed".
    p.plot = { 0, 1 };
    for (const auto& type : GetTypes())
    {
        // History is switched off because it moves on with each update, even when the data stays
        // the same.
        auto& quiet = RepaintLog::AttachTo (Show (type, "0 0 100 100", { { "drawHistory", false } }));
        for (const auto& element : model.elements)
            element.second->AnnounceChange();
        EXPECT_TRUE (quiet.Take().isEmpty()) << type;
    }
}

// Some hosts close the editor under the user's hand.
TEST_F (Desktop, AWidgetThatGoesWhileItIsInUseEndsItsGestures)
{
    for (const auto& type : GetTypes())
        for (const auto typing : { false, true })
        {
            auto& used = Show (type, "0 0 100 100", { { "gestureBehaviour", "Hold" } });
            if (typing)
                used.DoubleClick (50, 50);
            used.Press (50, 50);
            used.Drag (50, 30);
            // The widgets are destroyed with the button still down, in the second pass after a
            // double-click that may have opened an editor. The release then finds nobody to take
            // it.
            used.widgets.clear();
            used.Release();

            // Adds one for each begin and takes one off for each end, so a gesture left open shows
            // as a positive count. Exchanging the log also empties it for the next pass.
            int open = 0;
            for (const auto& entry : std::exchange (model.log, {}))
                open += entry.endsWith ("begin") ? 1 : entry.endsWith ("end") ? -1 : 0;
            EXPECT_EQ (open, 0) << type;
        }
}

TEST_F (Desktop, APathIsDrawnInHalfPixels)
{
    // 21 half pixels are 10.5, the middle of pixel row 10, so a line one pixel wide fills just
    // that row. From 20 to 60 it covers x = 10 to 30.
    juce::String text ("m 20 21 l 60 21");
    p.toText = [&] (double) { return text; };
    Show ("Path", "0 0 50 50", { { "drawPath", false } });
    const auto ink = [&]
    { return FindPixels (page->GetPicture(), [] (auto pixel) { return pixel.getRed() > 60; }).toString(); };
    EXPECT_EQ (ink(), "10 10 20 1");

    // Numbers that are huge or not finite must leave the picture empty. The element's toText reads
    // this string by reference, so the announcement is enough to bring in the new path.
    text = "m 0 0 c 1e30 nan 5 5 inf 9";
    p.AnnounceChange();
    EXPECT_EQ (ink(), "0 0 0 0");
}

TEST_F (Desktop, APlotterDrawsItsCurveAndScrollsItsHistory)
{
    p.plot = { 0.25f, NAN, 0.25f, 0.25f };
    Show ("Plotter", "0 0 102 102", { { "drawHistory", false } });
    EXPECT_EQ (Where (blue), "1 75 75 2"); // the last of four points lies at three quarters

    Show ("Plotter", "0 0 102 100",
          { { "drawHistory", false },
            { "lineDirection", "Right" },
            { "fillColourStart", "ff00ff00" },
            { "fillColourEnd", "ff00ff00" } });
    // Turned to the right, the value runs along x, so the fill reaches 1 + 0.25 x 100 = 26, while
    // the points run down the height.
    EXPECT_EQ (Where (green), "0 1 26 73");

    // 0.4 pixels an update: the third is the first that counts, the seventh draws 2 pixels, the twelfth 2 more.
    p.plot = { 1, 1 };
    Show ("Plotter", "0 0 50 200",
          { { "drawLine", false }, { "historyColour1", "ffff0000" }, { "historyColour2", "ffff0000" } });
    // The updates add up to 6, 7 and 12. Less the first two, that is 4 x 0.4 = 1.6 pixels, still
    // too few to draw, then 2 and 4.
    for (const auto& [updates, history] : { std::pair (6, "0 0 0 0"), { 1, "0 0 2 200" }, { 5, "0 0 4 200" } })
    {
        for (int i = 0; i < updates; ++i)
            p.AnnounceChange();
        EXPECT_EQ (Where (red), history);
    }
}

TEST_F (Desktop, AnXYPadWritesBothAxesInOneGesture)
{
    // The handle is 20 pixels wide and stays inside the pad, so its centre travels from 20 to 200
    // across and from 100 up to 20. The press is at the lowest point of both axes; the drag ends
    // beyond both tops and stops at 1.
    Show ("XYPad", "10 10 200 100").Press (20, 100);
    page->Drag (215, 15);
    page->Release();
    EXPECT_EQ (model.TakeLog(), "X begin, Y begin, X 0.000, Y 0.000, X 1.000, Y 1.000, X end, Y end");
    EXPECT_EQ (Where (red), "190 10 20 20");

    // This pad is no taller than its handle, which leaves Y no travel. Both gestures open and
    // close, but only X gets a value, (60 - 10) / 100.
    Show ("XYPad", "0 0 120 20").Click (60, 10);
    EXPECT_EQ (model.TakeLog(), "X begin, Y begin, X 0.500, X end, Y end");
}

TEST_F (Desktop, PadAndPlotterFillTheirShareOfThePage)
{
    const auto show = [this] (const char* type, const Json& changes = Json::object())
    {
        // Replaces the fixed bounds with a share of the page: half of 204 by 102 is a square of
        // 102. The handle's centre can then go from 10 to 92, so a click at 92, 10 is the top of
        // both axes, and the plotter gives the same line as at a fixed 102 by 102.
        auto widget = Widget (type, "", changes);
        widget.erase ("at");
        widget["bounds"] = {
            { "version", 1 },          { "acceptsHWFocus", "No" },       { "whenVisible", "Always" },
            { "bounds", "0 0 0.5 1" }, { "boundsType", "Proportional" }, { "showWhenDataModelInvalid", "Show" }
        };
        Show (std::vector { widget }, 204, 102);
    };

    show ("XYPad");
    page->Click (92, 10);
    EXPECT_EQ (model.TakeLog(), "X begin, Y begin, X 1.000, Y 1.000, X end, Y end");

    p.plot = { 0.25f, 0.25f, 0.25f, 0.25f };
    show ("Plotter", { { "drawHistory", false } });
    EXPECT_EQ (Where (blue), "1 75 75 2");
}
} // namespace
