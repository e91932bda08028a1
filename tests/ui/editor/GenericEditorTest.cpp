/*
 * Runs the generic editor on a fake host and checks its columns and sections, the gestures its
 * controls write, how it follows automation and what its notifications cost the audio thread.
 * FakeHost logs what the host and the plug-in are told, and tests compare that log word for word
 * or wait for an entry in it. Changes reach the controls later, through messages, so tests run
 * messages until the expected state appears.
 */
#include "ui/editor/GenericEditor.h"
#include "datamodel/FakePlugin.h"
#include "support/RealtimeProbe.h"
#include "ui/Hand.h"
#include "ui/editor/EditorParts.h"

#include <gtest/gtest.h>

namespace
{
// Lists the rows as the eye meets them: by the position of their section first and by their own
// position within it second, whatever order the components were added in.
std::string ListRows (const juce::Component& panel)
{
    juce::StringArray names;
    auto rows = FindAll<juce::PropertyComponent> (panel);
    std::sort (rows.begin(), rows.end(),
               [] (auto* a, auto* b)
               {
                   return std::pair (a->getParentComponent()->getY(), a->getY())
                          < std::pair (b->getParentComponent()->getY(), b->getY());
               });
    for (auto* row : rows)
        names.add (row->getName());
    return names.joinIntoString (" ").toStdString();
}
} // namespace

TEST (GenericEditor, GroupsBecomeSectionsInColumnsThatStayOpenThroughARebuild)
{
    FakeHost host (6);
    for (const auto& [index, group] : { std::pair (0, "A"), { 1, "B" }, { 2, "A" }, { 4, "B" } })
        host.plugin.GetParameter (index).group = group;
    host.plugin.GetParameter (3).name = " ";
    host.plugin.GetParameter (5).hidden = true;

    ZunGenericAudioProcessorEditor editor (&host.wrapper);
    editor.setSize (1250, 500);
    const auto panels = FindAll<juce::PropertyPanel> (editor);
    ASSERT_EQ (panels.size(), 3u);
    // 1250 / 3 is cut to 416, so the third column starts at 832.
    EXPECT_EQ (panels[2]->getBounds().toString(), "832 0 416 500");
    EXPECT_EQ (panels[2]->getSectionNames().joinIntoString (" "), "A B");
    // A section gathers its parameters by index. P3 has no group and a blank name, so it comes
    // last as Unnamed, and the hidden P5 is left out.
    EXPECT_EQ (ListRows (*panels[2]), "P0 P2 P1 P4 Unnamed");

    // The panel pointers are used again after the rebuild, which therefore has to refill the
    // panels and not replace them.
    panels[0]->setSectionOpen (1, true);
    host.plugin.GetParameter (5).hidden = false;
    host.plugin.updateHostDisplay();
    EXPECT_TRUE (RunMessagesUntil ([&] { return ListRows (*panels[0]) == "P0 P2 P1 P4 Unnamed P5"; }));
    EXPECT_EQ (std::pair (panels[0]->isSectionOpen (0), panels[0]->isSectionOpen (1)), std::pair (false, true));
}

TEST (GenericEditor, ControlsWriteInGesturesAndFollowAutomation)
{
    FakeHost host (3);
    host.plugin.GetParameter (0).SetChoices ({ "Offset", "On" });
    host.plugin.GetParameter (1).SetChoices ({ "None", "A|1", "A|2", "", "B" });

    auto editor = std::make_unique<ZunGenericAudioProcessorEditor> (&host.wrapper);
    Hand hand (*editor);
    auto& checkbox = *FindAll<juce::ToggleButton> (*editor).at (0);
    auto& list = *FindAll<juce::ComboBox> (*editor).at (0);
    auto& slider = *FindAll<juce::Slider> (*editor).at (0);
    const auto expectGesture = [&] (const juce::String& name, const juce::String& value)
    {
        // The end of the gesture may come after the click has returned, so it is awaited before
        // the whole log is compared.
        RunMessagesUntil ([&] { return host.plugin.log.contains ("host " + name + " end"); });
        EXPECT_EQ (
            host.TakeLog(),
            juce::String ("host # begin, set # =, host # =, host # end").replace ("#", name).replace ("=", value));
    };

    hand.Click (checkbox);
    expectGesture ("P0", "1.00");

    EXPECT_EQ (Describe (*list.getRootMenu()), "None, A (1, 2), B");
    // An id is the index of the choice plus one. The empty choice is left out of the menu but
    // keeps its number, so B, at index 4, has id 5.
    list.setSelectedId (5, juce::sendNotificationSync);
    expectGesture ("P1", "1.00");

    host.Process ([&] { host.plugin.GetParameter (1).Automate (0.5f), host.plugin.GetParameter (2).Automate (0.25f); });
    host.Settle();
    // Half of the four steps between five choices is index 2, hence id 3.
    EXPECT_TRUE (RunMessagesUntil ([&] { return list.getSelectedId() == 3 && slider.getValue() == 0.25; }));
    EXPECT_EQ (FindAll<juce::Label> (slider).at (0)->getText(), "0.25");

    host.plugin.numQueries = 0;
    RunMessagesFor (300);
    EXPECT_EQ (host.plugin.numQueries, 0);
    EXPECT_EQ (host.TakeLog(), "");

    hand.Press (slider);
    // Closing the editor while the slider is held still has to end the gesture, or the host would
    // go on taking the parameter as held.
    editor.reset();
    EXPECT_TRUE (RunMessagesUntil ([&] { return host.plugin.log.contains ("host P2 end"); }));
}

TEST (GenericEditor, AltSetsTheDefaultAndAListBecomesASliderWithItsParameter)
{
    FakeHost host (2);
    auto &level = host.plugin.GetParameter (0), &mode = host.plugin.GetParameter (1);
    level.defaultValue = 0.75f;
    mode.SetChoices ({ "A", "B", "C" });

    ZunGenericAudioProcessorEditor editor (&host.wrapper);
    Hand hand (editor);
    hand.Hold (juce::ModifierKeys::altModifier);
    hand.Click (*FindAll<juce::Slider> (editor).at (0));
    hand.Hold ({});
    EXPECT_TRUE (RunMessagesUntil ([&] { return host.plugin.log.contains ("host P0 end"); }));
    EXPECT_EQ (host.TakeLog(), "host P0 begin, set P0 0.75, host P0 0.75, host P0 end");

    // The parameter loses its three choices while the editor is open, so its list has to give way
    // to a second slider.
    mode.steps = PluginWrapper::continuousSteps;
    mode.Automate (0.3f);
    host.Settle();
    EXPECT_TRUE (RunMessagesUntil ([&] { return FindAll<juce::Slider> (editor).size() == 2; }));
}

TEST (GenericEditor, ANoticeStandsWholeAboveTheList)
{
    FakeHost host (3);
    const auto notice = "The page /" + juce::String::repeatedString ("folder/", 30) + " was not loaded";
    const ZunGenericAudioProcessorEditor editor (&host.wrapper, notice);

    const auto& text = *FindAll<juce::TextEditor> (editor).at (0);
    EXPECT_EQ (text.getText(), notice);
    // The notice is over 210 characters long and has to wrap. Its last character ending above the
    // lower edge shows that no line is cut off.
    EXPECT_LT (text.getCaretRectangleForCharIndex (notice.length() - 1).getBottom(), text.getHeight());
    EXPECT_EQ (FindAll<juce::PropertyPanel> (editor).at (0)->getY(), text.getBottom());
}

TEST (GenericEditorThreads, CostsTheAudioThreadNothingWhileItOpensRebuildsAndCloses)
{
    FakeHost host (20);
    std::atomic<bool> running { true };
    std::thread audio (
        [&]
        {
            for (int block = 0; running; ++block, juce::Thread::sleep (1))
            {
                // The probe lives for one block only, so the sleep between blocks is outside its
                // count.
                const RealtimeProbe probe;
                // The index runs from -1 to 20, one past either end of the 20 parameters.
                host.wrapper.Notify (&PluginWrapperListener::OnPluginParameterChanged, &host.wrapper, block % 22 - 1,
                                     0.0f, 0.0f);
                host.wrapper.Notify (&PluginWrapperListener::PluginStateChanged, &host.wrapper);
                EXPECT_EQ (probe.GetAllocations() + probe.GetLocks(), 0);
            }
        });

    for (int opening = 0; opening < 100; ++opening)
    {
        const ZunGenericAudioProcessorEditor editor (&host.wrapper);
        // Openings 0, 25, 50 and 75 stay for 150 ms, which gives a rebuild time to happen; the
        // others close almost at once.
        RunMessagesFor (opening % 25 == 0 ? 150 : 0);
    }

    running = false;
    audio.join();
}
