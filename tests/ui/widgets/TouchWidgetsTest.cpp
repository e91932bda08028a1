/*
 * Drives touch widgets and full-screen overlays through simulated taps, drags, keypad keys and
 * typing, and checks what reaches the model. The usual path is to set up an element, show a widget
 * from its record, act on the page, then compare the model's log with the expected gesture: begin,
 * values, end. Reading the log or the list of actions also empties it, so checks depend on their
 * order. Changes that come from the host's side must show in the widget without being written
 * back.
 */
#include "ui/touch/ComboBox.h"
#include "ui/touch/Lists.h"
#include "ui/touch/TextField.h"
#include "ui/touch/envelope/EnvelopeOverlay.h"
#include "ui/touch/knobs/Sliders.h"
#include "ui/widgets/Workbench.h"

namespace
{

struct Touch : Workbench
{
    // The page has the same size as the overlay, so the fixed page coordinates used by the tests,
    // such as (640, 300), are also coordinates in the overlay.
    TestPage& ShowOverlay (const std::string& type, const Json& changes = Json::object())
    {
        return Show (std::vector { Widget (type, "0 0 1280 800", changes) }, 1280, 800);
    }

    // Looks up each name just before its click, so a tap may change what the next one finds.
    void Tap (std::initializer_list<const char*> names)
    {
        for (const auto* name : names)
            page->Click (*FindByName (*page, name));
    }

    // Makes the whole way in a single step between press and release, which is why a drag can be
    // expected to write exactly one value.
    void DragBy (juce::Point<int> from, int x, int y)
    {
        page->Skip (1000);
        page->Press (from.x, from.y);
        page->Drag (from.x + x, from.y + y);
        page->Release();
    }

    // Leaves an empty list behind, so the next check sees just the actions that ran since this
    // one.
    juce::String TakeActions() { return std::exchange (page->actionsRun, {}).joinIntoString (" "); }
};

TEST_F (Touch, ALabelShowsNameValueOrText)
{
    p.toText = [] (double) { return "12.0 ms"; };
    // "?" stands for a type the label does not know, and leaves it empty. The value comes back in
    // capitals: "12.0 ms" is shown as "12.0 MS".
    for (const auto& [type, text] :
         { std::pair ("Name", "P"), { "Value", "12.0 MS" }, { "Text", "FIXED" }, { "?", "" } })
    {
        // The round before left the element disabled, and a disabled one shows no text.
        p.enabled = true;
        Show ("Label", "0 0 100 30", { { "type", type } });
        EXPECT_EQ (Get<juce::Label>().getText(), text);
        p.enabled = false;
        p.AnnounceChange();
        EXPECT_EQ (Get<juce::Label>().getText(), "");
    }
}

TEST_F (Touch, FrameAndSeparatorDrawTheirLines)
{
    Show ("Focus", "10 10 100 50");
    // The blue area lies 4 pixels inside the frame on each side: 10 + 4 = 14, 100 - 8 = 92 and 50
    // - 8 = 42.
    EXPECT_EQ (Where (blue), "14 14 92 42");
    EXPECT_EQ (Where (red), "10 10 100 50");

    // The default line runs along the top edge, so its pixel is sought at y = 10. Type 0 runs down
    // the left edge, sought at x = 10 and half the height, 10 + 25 = 35.
    EXPECT_EQ (PixelAt (Show ("Separator", "10 10 100 50").GetPicture(), 60, 10), "ffffffff");
    EXPECT_EQ (PixelAt (Show ("Separator", "10 10 100 50", { { "separatorType", 0 } }).GetPicture(), 10, 35),
               "ffffffff");
}

TEST_F (Touch, AComboBoxTakesANumberButNoTap)
{
    MakeChoice (4);
    p.value = 2;
    // Neither this tap nor the turn of the wheel below may change the choice: value 2 stays, the
    // third entry, "C".
    Show ("ComboBox", "0 0 200 60").Click (100, 30);
    auto& box = Get<TouchComboBoxBase>();
    box.ProcessDataWheelRotation (1, false);
    EXPECT_EQ (box.valueLabel.getText(), "C");
    EXPECT_EQ (p.value, 2);

    model.TakeLog();
    // 9 is beyond the four choices and ends at the last one, index 3. The entry is written as a
    // bare value without begin and end.
    box.ProcessKeypadKey (9);
    box.ProcessKeypadKey (KeypadKey::enter);
    EXPECT_EQ (model.TakeLog(), "P 3.000");

    // A keypad entry on an element that is not editable is ignored, so the label stays at "D" from
    // before.
    p.editable = false;
    box.ProcessKeypadKey (1);
    box.ProcessKeypadKey (KeypadKey::enter);
    EXPECT_EQ (box.valueLabel.getText(), "D");

    p.enabled = false;
    p.AnnounceChange();
    EXPECT_EQ (box.valueLabel.getText(), "-");
}

TEST_F (Touch, KnobsAndSlidersWriteADragAsOneGestureAndNeverEchoTheHost)
{
    const std::tuple<const char*, Json, int, int> cases[] {
        { "Knob", { { "dragOrientation", "Vertical" } }, 0, -25 },
        { "Knob", { { "knobType", "ValueSlider" }, { "dragOrientation", "Horizontal" } }, 25, 0 },
        { "Slider", { { "direction", "Horizontal" } }, 25, 0 },
        { "Slider", { { "direction", "Vertical" } }, 0, -25 },
    };
    for (const auto& [type, changes, x, y] : cases)
    {
        SCOPED_TRACE (type + changes.dump());
        // The range spans 24, and a drag of 25 pixels is expected to move the value by about 6, a
        // quarter of it.
        p.range = { -12, 12 };
        p.value = 0;
        Show (type, "20 20 100 100", changes);
        DragBy ({ 70, 70 }, x, y);
        EXPECT_NEAR (p.value, 6, 1.5);
        EXPECT_THAT (model.TakeLog(), testing::MatchesRegex ("P begin, P [0-9.]+, P end"));

        // 30 lies above the range and is shown as its upper end, 12. The narrower range afterwards
        // pulls the shown value down to 0.5. Both corrections stay in the widget: the empty log
        // shows that the host's value is not overwritten with them.
        p.Automate (30);
        EXPECT_EQ (Get<TouchSliderBase>().value.Get(), 12);
        p.range = { 0, 0.5 };
        p.AnnounceChange();
        EXPECT_EQ (Get<TouchSliderBase>().value.Get(), 0.5);
        EXPECT_EQ (model.TakeLog(), "");
    }
}

TEST_F (Touch, AValueKnobShowsItsOwnElementInItsOwnPlace)
{
    Show ("Knob", "100 50 80 40", { { "knobType", "ValueSlider" } });
    // Searches the whole page for bright pixels, so text drawn outside the knob's own rectangle is
    // found as well.
    const auto ink = FindPixels (page->GetPicture(), [] (auto pixel) { return pixel.getRed() > 60; });
    EXPECT_FALSE (ink.isEmpty());
    EXPECT_TRUE (juce::Rectangle (100, 50, 80, 40).contains (ink));

    p.toText = [] (double) { return ""; };
    p.AnnounceChange();
    EXPECT_EQ (Where (white), "0 0 0 0");
}

TEST_F (Touch, TheOldSliderWearsTheNameOfItsElement)
{
    Show ("Slider", "0 0 300 80", { { "version", 1 } });
    p.SetName ("Drive");
    EXPECT_EQ (Get<ControlWithHeader>().GetHeaderText(), "DRIVE");
}

TEST_F (Touch, EveryKnobOverlayWritesAndCloses)
{
    for (const auto* type : { "Knob With Header", "Slider", "HorizontalBarSlider", "FaderCapGeneric", "FaderCapMidi",
                              "FaderCapVolume", "FaderThresholdArrow", "FaderCapMinimal" })
    {
        SCOPED_TRACE (type);
        p.value = 0.25;
        ShowOverlay ("KnobOverlay", { { "overlayType", type } });
        // Goes right and up at once, so the same drag raises the value whether an overlay follows
        // the horizontal or the vertical axis. Unlike in the drag test above, more than one value
        // may be written here, but still within one begin and end.
        DragBy ({ 640, 300 }, 100, -100);
        EXPECT_GT (p.value, 0.3);
        EXPECT_THAT (model.TakeLog(), testing::MatchesRegex ("P begin(, P [0-9.]+)+, P end"));
        EXPECT_EQ (Get<TouchSliderBase>().valueLabel.getText(), p.GetDisplayString());

        // Enter closes the overlay, while the typed digit leaves nothing in the log.
        Get<TouchSliderBase>().ProcessKeypadKey (5);
        Get<TouchSliderBase>().ProcessKeypadKey (KeypadKey::enter);
        EXPECT_EQ (model.TakeLog(), "");
        EXPECT_EQ (TakeActions(), "close");
    }
}

TEST_F (Touch, ThePlainKnobOverlayIsTheTextOfItsValue)
{
    ShowOverlay ("KnobOverlay", { { "overlayType", "Slider" } });
    EXPECT_NE (Where (white), "0 0 0 0");
}

TEST_F (Touch, AMenuOverlayWritesTheChoiceAndCloses)
{
    MakeChoice (4);
    ShowOverlay ("MenuOverlay");
    auto& list = Get<TouchList>();
    // Waits until the list has reached the left edge. A click before that would be aimed at a
    // place where the rows are not yet.
    ASSERT_TRUE (page->WaitUntil ([&] { return page->getLocalPoint (&list, juce::Point (0, 0)).x == 0; }));

    // Row bounds are relative to the list, which starts below the title bar, so that height is
    // added to get a position on the page.
    page->Click (200, TouchOverlay::titlebarHeight + list.GetRowBounds (2).getCentreY());
    ASSERT_TRUE (page->WaitUntil ([&] { return ! page->actionsRun.isEmpty(); }));
    EXPECT_EQ (model.TakeLog(), "P begin, P 2.000, P end");
    EXPECT_EQ (TakeActions(), "close");
}

TEST_F (Touch, AMenuOverlayListsWhatItsElementOffersLater)
{
    // The overlay opens while there is nothing to choose from; the announcement has to make it
    // fetch the list again.
    p.enabled = false;
    ShowOverlay ("MenuOverlay");
    p.enabled = true;
    MakeChoice (4);
    p.AnnounceChange();
    EXPECT_EQ (Get<TouchList>().GetNumRows(), 4);
}

TEST_F (Touch, ANumericOverlayWritesThroughTheTextsOfItsElement)
{
    GiveNumericInput (20, 20000, 1, " Hz");
    p.value = 0.5;
    p.toText = [] (double value) { return juce::String (value * 20000, 1) + " Hz"; };
    // Undoes toText, with -1 for a text that lacks the unit. The editor therefore has to pass the
    // unit along with the digits.
    p.fromText = [] (const juce::String& text) { return text.endsWith (" Hz") ? text.getDoubleValue() / 20000 : -1; };

    ShowOverlay ("NumericOverlay");
    EXPECT_EQ (Get<TouchNumericEditorBase<float>>().valueLabel.getText(), "10000.0 Hz");
    // The last digit is taken as the decimal place: 10000 reads as 1000.0 Hz, and 1000 / 20000 is
    // 0.050.
    Tap ({ "1", "0", "0", "0", "0", "APPLY" });
    EXPECT_EQ (model.TakeLog(), "P begin, P 0.050, P end");

    // 5.0 Hz is below the range and 50 Hz within; a lone 5 is below it either way.
    Tap ({ "5", "0", "APPLY" });
    EXPECT_EQ (p.GetDisplayString(), "50.0 Hz");
    // Neither reading reaches the range, so the value ends at its lower limit, 20 Hz.
    Tap ({ "5", "APPLY" });
    EXPECT_EQ (p.GetDisplayString(), "20.0 Hz");
    model.TakeLog();

    p.toText = [] (double) { return "-oo"; };
    ShowOverlay ("NumericOverlay");
    EXPECT_EQ (Get<TouchNumericEditorBase<float>>().valueLabel.getText(), "-oo");

    Tap ({ "7" });
    // A tap beside the keys closes the overlay and discards the 7 that was typed.
    page->Click (400, 50);
    EXPECT_EQ (TakeActions(), "close");
    EXPECT_EQ (model.TakeLog(), "");

    // Without a conversion the number itself is written.
    p.numericInput = nullptr;
    p.fromText = nullptr;
    ShowOverlay ("NumericOverlay");
    // BACK removes the 5 and leaves 12, which is written as 0.12: without the numeric input two
    // decimals apply. The confirming key is also labelled differently then.
    Tap ({ "1", "2", "5", "BACK", "DO IT" });
    EXPECT_EQ (model.TakeLog(), "P begin, P 0.120, P end");
    EXPECT_EQ (TakeActions(), "close");
}

TEST_F (Touch, ATextOverlayRenamesByTheRulesOfItsElement)
{
    struct Rules : ElementInterface::NameSetterDataInterface
    {
        juce::String GetAllowedCharacters() override { return "abc "; }
        bool AllowsEmptyName() override { return false; }
        bool TrimsName() override { return true; }
        juce::String FilterNewText (juce::TextEditor&, const juce::String& text) override
        {
            return text.retainCharacters ("abc ");
        }
    };
    p.nameRules = std::make_shared<Rules>();

    // Two spaces are trimmed to nothing, and an empty name is not allowed, so no renaming takes
    // place. In " caxb " the filter removes the x and trimming the outer spaces, which leaves
    // "cab". The overlay closes in both cases.
    for (const auto& [typed, log] : { std::pair ("  ", ""), { " caxb ", "P renamed cab" } })
    {
        ShowOverlay ("TextEditOverlay");
        auto& field = Get<TextEditField>();
        EXPECT_EQ (field.getBounds().toString(), "95 225 1090 106");
        field.grabKeyboardFocus();
        // With the old name selected, the typed text replaces it instead of being added.
        field.selectAll();
        page->TypeText (typed);
        page->Type (juce::KeyPress (juce::KeyPress::returnKey));
        EXPECT_EQ (model.TakeLog(), log);
        EXPECT_EQ (TakeActions(), "close");
    }
}

TEST_F (Touch, AnEnvelopeHandleIsOneGestureOnItsElements)
{
    for (const auto* type : { "Envelope", "EnvelopeOverlay" })
    {
        SCOPED_TRACE (type);
        for (const auto& member : envelopeMembers)
            model.Get (member.element).value = 0.3;

        ShowOverlay (type, { { "envelopeType", "Pumper" } });
        model.Get ("Release").Automate (0.77);
        model.Get ("CurrentPosition").Automate (0.5);
        // An echo might be sent later through the message queue, so the queue is run before the
        // log is found empty.
        RunPendingMessages();
        EXPECT_EQ (model.TakeLog(), "");

        // The handle moves in two directions, and each has its element: one drag must open both
        // gestures before the first value and close both after the last.
        DragBy (page->Find (*FindByName (Get<TouchEnvelope>(), "A")), 30, 30);
        EXPECT_THAT (
            model.TakeLog(),
            testing::MatchesRegex ("Attack begin, Depth begin(, (Attack|Depth) [0-9.]+)+, Attack end, Depth end"));
        EXPECT_GT (model.Get ("Attack").value, 0.3);
    }
}

TEST_F (Touch, TheEnvelopeOverlayWritesRowsAndTheDecayDirection)
{
    auto& fromEnd = model.Get ("DecayFromEnd");
    fromEnd.value = 1;
    const Json ad { { "envelopeType", "AD" } };
    // The small envelope and the overlay share one model on one page, so a change made in the
    // overlay can be checked in the envelope too.
    Show ({ Widget ("Envelope", "0 0 100 100", ad), Widget ("EnvelopeOverlay", "0 0 1280 800", ad) }, 1280, 800);
    auto& overlay = Get<TouchEnvelopeOverlay>();

    // Rows count in steps up to 127: 64 / 127 is 0.504.
    overlay.GetRowEditor (EnvelopeMember::attack)->SetValue (64, Notification::UserChange);
    EXPECT_EQ (model.TakeLog(), "Attack begin, Attack 0.504, Attack end");

    Tap ({ "Start" });
    // A host change to the decay time must not disturb the direction just chosen, nor add to the
    // log.
    model.Get ("Decay").Automate (0.4);
    EXPECT_EQ (model.TakeLog(), "DecayFromEnd begin, DecayFromEnd 0.000, DecayFromEnd end");
    EXPECT_FALSE (overlay.decayFromSelector.value.Get());
    EXPECT_FALSE (Get<TouchEnvelope>().decayFromEnd.Get());

    // The page merely records the action, so the overlay is still there for a second click, which
    // asks to close again.
    page->Click (640, 50);
    page->Click (640, 50);
    EXPECT_EQ (TakeActions(), "close close");
}
} // namespace
