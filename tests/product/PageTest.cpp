// The product's own page over the real processor, played as a musician would.

#include "product/Linked.h"
#include "ui/Hand.h"
#include "ui/editor/EditorParts.h"
#include "ui/editor/Notice.h"
#include "ui/touch/knobs/Sliders.h"

#include <gtest/gtest.h>

namespace
{
// The names serve twice, as component IDs in the page and as names of parameters.
constexpr const char* dials[] { "Hysteresis", "Max Rewind Speed",       "Rewind Acceleration",       "Stop Time",
                                "Start Time", "Max Fast Forward Speed", "Fast Forward Acceleration", "Dry/Wet",
                                "Volume" };

/** Writes down what a host would record: "(" and ")" around a gesture, "v" for each value. */
struct Automation : juce::AudioProcessorListener
{
    void audioProcessorParameterChangeGestureBegin (juce::AudioProcessor*, int index) override { lanes[index] += "("; }
    void audioProcessorParameterChanged (juce::AudioProcessor*, int index, float) override { lanes[index] += "v"; }
    void audioProcessorParameterChangeGestureEnd (juce::AudioProcessor*, int index) override { lanes[index] += ")"; }
    void audioProcessorChanged (juce::AudioProcessor*, const ChangeDetails&) override {}

    std::map<int, std::string> lanes;
};

// Opens the page over the processor and lets Hand work the mouse and the keys. A test acts through
// hand and then calls TakeRecording, which brings the edit to the processor and tells what the
// host was told. Audio and messages take turns on this one thread, except where a RunningTrack
// plays.
struct Page : testing::Test
{
    Page()
    {
        processor->addListener (&automation);
        Settle();
    }

    // The automation is destroyed before the processor, which must not keep a pointer to it.
    ~Page() override { processor->removeListener (&automation); }

    /** Lets edits travel to the audio thread and back. */
    void Settle()
    {
        auto sound = MakeSine (2, 48000, 0.01);
        // An edit passes through messages, an audio block and the queues, so several rounds are
        // run to get it there and back.
        for (int round = 0; round < 4; ++round)
        {
            RunPendingMessages();
            player.Play (sound, 0, sound.getNumSamples());
            processor->GetQueues().RunQueues();
        }
    }

    /** What the host has recorded since the last call, all of which must be for that parameter. */
    std::string TakeRecording (const juce::String& name)
    {
        Settle();
        const auto index = player[name].getParameterIndex();
        // This adds an empty lane if nothing was recorded. The size below is therefore 1 when this
        // parameter alone has moved or none has, and 2 when another one has moved.
        const auto& lane = automation.lanes[index];
        RunMessagesUntil ([&] { return lane.empty() || lane.back() == ')'; }); // a gesture ends a little late

        EXPECT_EQ (automation.lanes.size(), 1u) << "another parameter than " << name << " has moved";
        // The lanes are emptied as well, so the next call sees new entries alone.
        return std::exchange (automation.lanes, {})[index];
    }

    /** By its name in the page file. */
    juce::Component& Find (const juce::String& name) const
    {
        for (auto* component : FindAll<juce::Component> (*editor))
            if (component->getComponentID() == name)
                return *component;
        throw std::runtime_error ("The page has no " + name.toStdString());
    }

    juce::Slider& GetKnob (const juce::String& dial) const { return *FindAll<juce::Slider> (Find (dial)).at (0); }
    juce::Label& GetNumber (const juce::String& dial) const { return *FindAll<juce::Label> (Find (dial)).back(); }

    void DragUp (const juce::Component& part, int pixels, juce::Point<int> offset = {})
    {
        const auto start = hand.Find (part) + offset;
        Hand::Skip (1000);
        // A negative number of pixels drags down. The way is made in two moves, which is why a
        // drag is recorded as "(vv)".
        hand.Press (start.x, start.y);
        hand.Drag (start.x, start.y - pixels / 2);
        hand.Drag (start.x, start.y - pixels);
        hand.Release();
    }

    /** What the host records from the opening of the text field on. */
    std::string Enter (const juce::String& dial, const juce::String& text, int lastKey = juce::KeyPress::returnKey)
    {
        hand.DoubleClick (GetNumber (dial));
        EXPECT_TRUE (GetNumber (dial).isBeingEdited());
        // Drops what was recorded before the text field opened, so the result covers the typing
        // and the last key.
        TakeRecording (dial);

        hand.TypeText (text);
        hand.Type (juce::KeyPress (lastKey));
        const auto recording = TakeRecording (dial);
        EXPECT_FALSE (GetNumber (dial).isBeingEdited());
        return recording;
    }

    /** The second entry of a list, by keys. */
    void ChooseSecond (juce::ComboBox& list)
    {
        hand.Click (list);
        ASSERT_TRUE (RunMessagesUntil ([] { return juce::Component::getCurrentlyModalComponent() != nullptr; }));
        auto& menu = *juce::Component::getCurrentlyModalComponent();
        // The first press of the down key marks the first entry and the second press the second,
        // which the return key then takes.
        for (const auto key : { juce::KeyPress::downKey, juce::KeyPress::downKey, juce::KeyPress::returnKey })
            menu.keyPressed (juce::KeyPress (key));
        ASSERT_TRUE (RunMessagesUntil ([&] { return ! list.isPopupActive(); }));
    }

    // The bundle has to be known before the processor is created, and the player, the editor and
    // the hand build on the processor. They go away in reverse order, so the editor is gone before
    // its processor.
    const BundleContent content { TAPE_BUNDLE };
    const std::unique_ptr<Processor> processor = CreateProcessor();
    Player player { *processor, 48000, 512 };
    Automation automation;
    const std::unique_ptr<juce::AudioProcessorEditor> editor { processor->createEditorIfNeeded() };
    Hand hand { *editor };
};

using PageThreads = Page;
} // namespace

TEST_F (Page, HasNoMistakes) { EXPECT_TRUE (FindAll<EditorNotice> (*editor).empty()); }

TEST_F (Page, EveryKnobIsDraggedWheeledAndReturnedToItsDefault)
{
    for (const auto* dial : dials)
    {
        SCOPED_TRACE (dial);
        auto& parameter = player[dial];
        const auto initial = parameter.getValue();
        const auto initialText = GetNumber (dial).getText();
        // Goes away from the nearer end, because the three steps add up to as much as 0.25 and
        // must not run into 0 or 1.
        const auto direction = initial < 0.5f ? 1 : -1;
        const auto isTime = juce::String (dial).endsWith ("Time"); // a pixel and a notch are 8 ms
        // A pixel on a knob is 0.004 of the range, so 50 of them make 0.2. For times it is 0.001,
        // which is 8 ms of about 8 s, so 50 pixels make 0.05.
        const auto dragged = isTime ? 0.05 : 0.2, wheeled = dragged + (isTime ? 0.001 : 0.03);

        DragUp (GetKnob (dial), 50 * direction);
        EXPECT_EQ (TakeRecording (dial), "(vv)");
        EXPECT_NEAR (parameter.getValue(), initial + dragged * direction, 0.001);

        hand.Move (hand.Find (GetKnob (dial)).x, hand.Find (GetKnob (dial)).y);
        hand.Turn (0.2f * float (direction));
        EXPECT_EQ (TakeRecording (dial), "(v)");
        // The tolerance is half of a time's notch of 0.001, so a wheel without effect would be
        // noticed.
        EXPECT_NEAR (parameter.getValue(), initial + wheeled * direction, 0.0005);

        DragUp (GetNumber (dial), 20 * direction);
        EXPECT_EQ (TakeRecording (dial), "(vv)");
        // On the number a pixel is 0.001 for times and other dials alike, so 20 pixels add 0.02,
        // and the knob has to follow.
        EXPECT_NEAR (GetKnob (dial).getValue(), initial + (wheeled + 0.02) * direction, 0.001);
        EXPECT_EQ (GetNumber (dial).getText(), parameter.getCurrentValueAsText());

        // A click with Alt returns to the default. The page also starts there, so the first text
        // has to come back.
        hand.Hold (juce::ModifierKeys::altModifier);
        hand.Click (GetKnob (dial));
        hand.Hold ({});
        EXPECT_EQ (TakeRecording (dial), "(v)");
        EXPECT_FLOAT_EQ (parameter.getValue(), parameter.getDefaultValue());
        EXPECT_EQ (GetNumber (dial).getText(), initialText);
    }
}

TEST_F (Page, EveryValueIsTyped)
{
    // A bare 350 is read as milliseconds and a bare 1.5 as seconds. Values outside the range end
    // at its limits: 10 ms becomes 20 ms, 99999 becomes 8 s and -5 becomes 0 %. A single "(v)" is
    // expected for each row, so a typed value has to differ from the one before it.
    const std::tuple<juce::String, juce::String, juce::String> cases[] {
        { "Stop Time", "350", "350 ms" },        { "Stop Time", "1.5", "1.50 s" },
        { "Start Time", "10 ms", "20 ms" },      { "Start Time", "99999", "8.00 s" },
        { "Max Rewind Speed", "3", "x3.00" },    { "Max Fast Forward Speed", "x2.5", "x2.50" },
        { "Rewind Acceleration", "40", "40 %" }, { "Fast Forward Acceleration", "-5", "0 %" },
        { "Hysteresis", "29", "29 %" },          { "Dry/Wet", "53", "53 %" },
        { "Volume", "-6", "-6.0 dB" },           { "Volume", "-oo", "-oo" },
        { "Volume", "2.5", "2.5 dB" },           { "Volume", "0", "0.0 dB" },
    };
    for (const auto& [dial, typed, shown] : cases)
    {
        SCOPED_TRACE (dial + ": " + typed);
        EXPECT_EQ (Enter (dial, typed), "(v)");
        EXPECT_EQ (GetNumber (dial).getText(), shown);
        EXPECT_NEAR (GetKnob (dial).getValue(), player[dial].getValue(), 0.001);
    }

    hand.Type (juce::KeyPress (juce::KeyPress::returnKey)); // once too often: no key of the page may have the focus
    EXPECT_EQ (TakeRecording ("Volume"), "");
}

TEST_F (Page, AnEntryWithoutANewNumberChangesNothing)
{
    // Read as a number, the text of silence would be 0 dB.
    DragUp (GetKnob ("Volume"), -250);
    // 250 pixels of 0.004 cover the whole range, so the volume is silent now, wherever it started.
    TakeRecording ("Volume");

    for (const auto* dial : { "Volume", "Max Rewind Speed" })
    {
        const auto text = GetNumber (dial).getText();
        // Empty text, a lone sign and an entry left with Escape must not even open a gesture.
        EXPECT_EQ (Enter (dial, ""), "");
        EXPECT_EQ (Enter (dial, "-"), "");
        EXPECT_EQ (Enter (dial, "3", juce::KeyPress::escapeKey), "");
        EXPECT_EQ (GetNumber (dial).getText(), text);
    }
}

TEST_F (Page, EveryKeySwitchesItsParameter)
{
    // The order counts, as a click starts from the state that the one before it left. Late and
    // Linear are two keys of the same parameter, which stands at 1 at first, so Late has to be
    // clicked before Linear.
    const std::tuple<const char*, const char*, float> clicks[] {
        { "Active", "Active", 1 },
        { "Active", "Active", 0 },
        { "Rewind Key", "Rewind", 1 },
        { "Rewind Key", "Rewind", 0 },
        { "Fast Forward Key", "Fast Forward", 1 },
        { "Fast Forward Key", "Fast Forward", 0 },
        { "Saturate", "Saturate", 1 },
        { "Late", "Linear Mode", 0 },
        { "Linear", "Linear Mode", 1 },
    };
    for (const auto& [key, parameter, value] : clicks)
    {
        SCOPED_TRACE (key);
        auto& button = *FindAll<juce::Button> (Find (key)).at (0);
        const auto wasLit = button.getToggleState();
        hand.Click (button);
        EXPECT_EQ (TakeRecording (parameter), "(v)");
        EXPECT_EQ (player[parameter].getValue(), value);
        // The light is read after TakeRecording, which has given the edit time to come back to the
        // page.
        EXPECT_NE (button.getToggleState(), wasLit);
    }
}

TEST_F (Page, EveryListOffersItsChoicesInAMenu)
{
    // The last column has to be the second entry of the choices, since that is what ChooseSecond
    // takes.
    const std::tuple<juce::String, std::string, juce::String> lists[] {
        { "Record Mode", "OFF, Overdub, Overwrite", "Overdub" },
        { "On Rewind End", "Stop, Fast Forward, Keep Going, Play Delayed", "Fast Forward" },
        { "On Fast Forward End", "Playthrough, Rewind, Keep Going", "Rewind" },
    };
    for (const auto& [name, choices, second] : lists)
    {
        SCOPED_TRACE (name);
        auto& list = *FindAll<juce::ComboBox> (Find (name)).at (0);
        EXPECT_EQ (Describe (*list.getRootMenu()), choices);

        ChooseSecond (list);
        EXPECT_EQ (TakeRecording (name), "(v)");
        EXPECT_EQ (player[name].getCurrentValueAsText(), second);
        EXPECT_EQ (list.getText(), second);
    }
}

TEST_F (Page, TheNeedleCannotBeTurnedByHand)
{
    auto& needle = *FindAll<TouchKnobWithoutHeader> (Find ("Needle")).at (0);
    // Waits until the needle stands at 1. A drag up could prove nothing from there, so the drag
    // below goes down.
    ASSERT_TRUE (RunMessagesUntil ([&] { return needle.value.Get() == 1; }));

    DragUp (needle, -80, { -135, 0 }); // beside the stop
    EXPECT_EQ (needle.value.Get(), 1);
}

// The track plays the audio here, so the test does without Settle and TakeRecording. It waits for
// the text of each parameter, since an edit takes effect at some later block.
TEST_F (PageThreads, AHandIsAtWorkWhileTheSongRuns)
{
    const RunningTrack song (player);
    const auto becomes = [&] (const char* name, const char* text)
    { return RunMessagesUntil ([&] { return player[name].getCurrentValueAsText() == text; }); };

    hand.Click (*FindAll<juce::Button> (Find ("Active")).at (0));
    EXPECT_TRUE (RunMessagesUntil ([&] { return song.peak == 0; }));

    DragUp (GetKnob ("Stop Time"), 50);
    // 50 pixels of 8 ms add 400 ms to the 700 ms at the start.
    EXPECT_TRUE (becomes ("Stop Time", "1.10 s"));

    hand.DoubleClick (GetNumber ("Volume"));
    hand.TypeText ("-6");
    hand.Type (juce::KeyPress (juce::KeyPress::returnKey));
    EXPECT_TRUE (becomes ("Volume", "-6.0 dB"));

    ChooseSecond (*FindAll<juce::ComboBox> (Find ("Record Mode")).at (0));
    EXPECT_TRUE (becomes ("Record Mode", "Overdub"));
}
