/*
 * Checks how the elements of a plug-in data model read, write and follow parameters, using a fake
 * plug-in and host. A test gets an element by its path, writes to it or automates the parameter,
 * and then moves the work along by hand: Process() runs an audio block, the queues carry results
 * back, and Settle() brings things to rest. Plug-in, host and some listeners append to one shared
 * log, and a Heard element notes its own notifications. Both are emptied by taking them and
 * compared as whole strings, so order and absence of events count as well.
 */
#include "datamodel/FakePlugin.h"
#include "datamodel/TestElements.h"
#include "datamodel/ZunPluginDataModel.h"
#include "support/CommaLocale.h"
#include "support/MessageLoop.h"
#include "support/RealtimeProbe.h"

#include <list>

namespace
{
// FakeHost is a base, so its queues and wrapper exist before the model is built from them and are
// destroyed after it.
struct PluginModel : testing::Test, FakeHost
{
    // Needs a live model, so a test must not call it after model.reset().
    ElementHandle Get (const juce::String& path) { return model->GetElement (path); }

    // Names and items changed directly in the fake reach the model through this report; see the
    // named element that stays disabled until it is called.
    void ReportNewState()
    {
        plugin.updateHostDisplay();
        Settle();
    }

    // Optional, so that a test can close the editor in mid-action with reset().
    std::optional<ZunPluginDataModel> model { std::in_place, queues, &wrapper };
    FakePlugin::Parameter& p3 = plugin.GetParameter (3);
};

using PluginModelThreads = PluginModel;

/** Calls a function with every write that the wrapper announces. */
struct WriteListener final : PluginWrapperListener
{
    WriteListener (PluginWrapper& source, std::function<void()> call) : wrapper (source), onWrite (std::move (call))
    {
        wrapper.AddListener (this);
    }

    // The wrapper was given a bare pointer to this object, so the listener has to leave before it
    // dies and must not outlive the wrapper.
    ~WriteListener() override { wrapper.RemoveListener (this); }
    void OnPluginParameterWritten (PluginWrapper*, int, float, float) override { onWrite(); }

    PluginWrapper& wrapper;
    std::function<void()> onWrite;
};

/** Processes without a pause, with automation on the first parameters. */
class RunningAudio
{
public:
    RunningAudio (FakeHost& host, int numAutomated)
        : thread (
            [this, &host, numAutomated]
            {
                // The count goes up after the block, so it is a number of finished blocks.
                for (; ! stop; ++numBlocks, std::this_thread::sleep_for (std::chrono::microseconds (50)))
                    host.ProcessHere (
                        [&]
                        {
                            // Runs through 0 to 0.99 and starts again: block 150 gives 0.5.
                            for (int index = 0; index < numAutomated; ++index)
                                host.plugin.GetParameter (index).Automate (float (numBlocks % 100) / 100);
                        });
            })
    {
    }

    // The thread uses this object and the host, so it is joined before either can go; destroying a
    // joinable std::thread would end the program.
    ~RunningAudio()
    {
        stop = true;
        thread.join();
    }

    // Returns when a block ends. That block may have begun before the call, so a write made just
    // before is not certain to have been seen by it.
    void WaitForBlock() const
    {
        for (const int seen = numBlocks; numBlocks == seen;)
            std::this_thread::yield();
    }

private:
    std::atomic<bool> stop { false };
    std::atomic<int> numBlocks { 0 };
    // Declared last, because the thread starts in the constructor and reads both atomics at once.
    std::thread thread;
};

// The destruction test attaches its callback to the first entry, and names its plot item "Curve"
// to match the path here.
const juce::StringArray pathsOfEveryKind {
    "Parameter 0",        "Invert/Parameter 1",
    "Parameter/Named/P2", "Hold/Max[Parameter 0, Parameter 1]",
    "Info/Index/0",       "Info/Named/Curve",
    "PageIndex 1,1",      "PageIndex/Set/1,1",
    "CurrentSubTab",      "FilterEmptyStrings/IndexedEnabling/0/2/Parameter 3",
};

// The answers are dropped; what counts is that each call returns, even on an element that is
// disabled or has lost its model.
void AskEverything (DataModelElementAccessor& element)
{
    element.GetDisplayString();
    element.GetName();
    element.GetValueRange();
    element.GetTextForValue (0.5);
    element.GetPlotData();
    element.GetNumericInputDisplayData();
    element.GetNameSetterData();
}
} // namespace

TEST_F (PluginModel, PathsNameParametersOrNothing)
{
    ZunPluginWrapperDataModel plain (queues, &wrapper);
    // Both handles live until the comparison is over, so equal pointers mean one shared element
    // and not a reused address. Automation numbers start at 4096 for parameter 0.
    EXPECT_EQ (plain.GetElement ("Parameter 0").Get(), plain.GetElement ("Automation Parameter 4096").Get());
    EXPECT_EQ (plain.GetElement ("CurrentSubTab").Get(), plain.GetElement ("SubTab/-1").Get());

    // Malformed or out-of-range paths, such as a leading zero, a trailing blank or a negative
    // index, give an empty handle.
    for (const auto* path :
         { "Parameter 4096", "Parameter 07", "Parameter 5000", "Parameter -1", "Parameter 1 ", "",
           "Automation Parameter 100", "Automation Parameter -2147483648", "PageIndex 2", "Info/Index/x" })
        EXPECT_FALSE (Get (path)) << path;

    // Well-formed paths without a counterpart give an element that is merely disabled. Writing to
    // it must leave no trace in the log.
    for (const auto* path : { "Parameter 4000", "Parameter 100", "Parameter/Named/Nothing", "PageIndex 0,1,1",
                              "SubTab/40", "Info/Index/-1", "Info/Index/0", "Info/Named/" })
    {
        const auto element = Get (path);
        ASSERT_TRUE (element) << path;
        EXPECT_FALSE (element->IsEnabled()) << path;
        element->SetValue (1);
    }

    Settle();
    EXPECT_EQ (TakeLog(), "");
}

TEST_F (PluginModelThreads, AWriteGoesThroughTheAudioThreadToPluginAndHost)
{
    // Writes into the same log as plug-in and host, which fixes its place in their order.
    const WriteListener listener (wrapper, [&] { plugin.log.add ("written"); });
    Heard<> knob (Get ("Parameter 3"));

    knob->SetValue (0.25);
    // The element shows its own value at once, long before the plug-in has it.
    EXPECT_EQ (knob.Take(), "value");
    EXPECT_EQ (knob->GetValue(), 0.25);
    // Without an audio block in between, the queues have nothing to pass on.
    queues.RunQueues();
    EXPECT_EQ (TakeLog(), "");

    Process();
    EXPECT_EQ (TakeLog(), "");

    // The second "written" is the plug-in's own report of the write.
    queues.RunQueues();
    EXPECT_EQ (TakeLog(), "written, set P3 0.25, host P3 0.25, written");

    Settle();
    // The plug-in's echo carries the value that the element already shows, so it is not announced
    // again.
    EXPECT_EQ (knob.Take() + TakeLog(), "");
}

TEST_F (PluginModel, ATextThatIsShownFollowsTheWrite)
{
    Heard<> knob (Get ("Parameter 3"));
    knob->SetValue (0.5);
    EXPECT_EQ (knob->GetDisplayString(), "0.00"); // the plug-in does not have the value yet
    Settle();
    // "value" comes with the write, "text" once the plug-in has taken it. The text is announced
    // because it was read before; in the previous test nobody read it and the knob stayed silent.
    EXPECT_EQ (knob.Take(), "value text");
    EXPECT_EQ (knob->GetDisplayString(), "0.50");
}

TEST_F (PluginModelThreads, AutomationAndOtherEditorsReachOnlyTheirElement)
{
    Heard<> knob (Get ("Parameter 3")), other (Get ("Parameter 4"));
    Process ([&] { p3.Automate (0.75f); });
    Settle();
    EXPECT_EQ (knob.Take(), "all");
    EXPECT_EQ (knob->GetValue(), 0.75);

    wrapper.SetPluginParameterWrite (3, 0.5f);
    Settle();
    // Joined into one string, so that anything heard by the neighbour would break the match.
    EXPECT_EQ (knob.Take() + other.Take(), "value");
    EXPECT_EQ (knob->GetValue(), 0.5);
}

TEST_F (PluginModelThreads, AValueReportedWhileAWritePassesDoesNotMoveADraggedWidget)
{
    // Stores 0.75 whatever was written and reports that as the result.
    struct Interrupted : SimplePluginWrapper
    {
        using SimplePluginWrapper::SimplePluginWrapper;

        // The plug-in answers the write with a value of its own.
        void SetPluginParameterWriteFromAudio (int index, float) override
        {
            static_cast<FakePlugin&> (*GetPlugin()).GetParameter (index).value = 0.75f;
            Notify (&PluginWrapperListener::OnPluginParameterWritten, this, index, 0.75f, 0.75f);
        }
    } interrupted (plugin, queues);

    model->pluginWrapper.Set (&interrupted);
    Heard<> knob (Get ("Parameter 3"));

    // While dragging, the write of 0.25 is answered with 0.75 but the knob stays at 0.25. After
    // the gesture has ended, the write of 0.5 gives way to the answer and the knob shows 0.75.
    for (const auto dragging : { true, false })
    {
        knob->SetGestureActive (dragging);
        knob->SetValue (dragging ? 0.25 : 0.5);
        Settle();
        EXPECT_EQ (knob->GetValue(), dragging ? 0.25 : 0.75);
    }
}

TEST_F (PluginModel, ARefusedWriteShowsThePluginsValue)
{
    p3.value = 0.5f;
    Heard<> knob (Get ("Parameter 3"));
    // With the audio queues stopped the write cannot be handed over, so the element returns to 0.5
    // and announces "all" for the widget to redraw.
    queues.StopAudioQueues();
    knob->SetValue (1);
    EXPECT_EQ (knob.Take(), "all");
    EXPECT_EQ (knob->GetValue(), 0.5);
}

TEST_F (PluginModel, WriteAndGestureOutliveTheirElement)
{
    {
        // Leaves the scope with the gesture open and the write still pending; both must be
        // completed without the element.
        Heard<> knob (Get ("Parameter 3"));
        knob->SetGestureActive (true);
        knob->SetValue (1);
    }
    Settle();
    // The four entries are begin, set, host and end. The end may need the message loop, hence the
    // wait after Settle().
    EXPECT_TRUE (RunMessagesUntil ([&] { return plugin.log.size() == 4; }));
    EXPECT_EQ (TakeLog(), "host P3 begin, set P3 1.00, host P3 1.00, host P3 end");
}

TEST_F (PluginModelThreads, ClosingTheEditorInMidDragLosesNoWriteAndEndsTheGesture)
{
    Heard<> knob (Get ("Parameter 3"));
    knob->SetGestureActive (true);
    knob->SetValue (0.25);
    Process();
    knob->SetValue (0.5); // the host processes no more
    // At this point 0.25 has passed a block but not the queues, and 0.5 has passed neither.
    // Closing must deliver both, in order, before reset() returns.
    model.reset();
    EXPECT_EQ (TakeLog(), "host P3 begin, set P3 0.25, host P3 0.25, set P3 0.50, host P3 0.50");

    Settle();
    // The result can be ignored, since a timeout leaves the log empty and fails the next line.
    RunMessagesUntil ([&] { return ! plugin.log.isEmpty(); });
    EXPECT_EQ (TakeLog(), "host P3 end");
}

TEST_F (PluginModel, OnlyFiniteValuesWithinTheRangeReachThePlugin)
{
    p3.toText = [] (float value)
    {
        // Also catches NaN, for which both comparisons are false.
        EXPECT_TRUE (value >= 0 && value <= 1) << value;
        return "text";
    };

    for (const auto* path : { "Parameter 3", "AffineMap[1e-320,0]/Parameter 3", "Invert/Parameter 3" })
        for (const auto value : { double (NAN), double (INFINITY), -double (INFINITY) })
        {
            Get (path)->SetValue (value);
            Get (path)->GetTextForValue (value);
            Get (path)->GetHierarchicalTextForValue (value);
        }

    // 1 / 1e-320 is beyond the largest double, about 1.8e308, so a finite value can turn infinite
    // on its way through the map. Such a write has to be dropped.
    Get ("AffineMap[1e-320,0]/Parameter 3")->SetValue (1);
    Settle();
    EXPECT_EQ (TakeLog(), "");

    // Finite but too large for a float, so it must be limited to 1 before it is narrowed.
    Get ("Parameter 3")->SetValue (1e300);
    Settle();
    EXPECT_EQ (TakeLog(), "set P3 1.00, host P3 1.00");
}

TEST_F (PluginModel, JumbledPathsDoNoHarm)
{
    const auto pieces = juce::StringArray::fromTokens (
        "Hold/;Invert/;AsDB/;AsDBFromGain/;NonZero/;FromGesture/;FilterEmptyStrings/;IndexedEnabling/0/2/;Local/3/;"
        "TabLimited/1/1/9/;AffineMap[0,1]/;AffineMap[-1e308,1e308]/;AffineMap[;DisplayValue[%;DisplayValue[%g]/;Max[;"
        "WithName[;CommandGroup7[;ModulatedParameter[Parameter 1,;PageIndex/Set/;Info/Index/;SubTab/;]/;];, ;,;-1;/",
        ";", {});
    // A fixed seed, so that a failing path comes up again in the next run.
    juce::Random random (1);
    int numFound = 0;

    for (int round = 0; round < 3000; ++round)
    {
        juce::String path (round % 4 == 0 ? "1,1" : round % 4 == 1 ? "Parameter 3]" : "Parameter 3");

        // Puts zero to four pieces in front, which yields valid nestings as well as unbalanced
        // brackets.
        for (int count = random.nextInt (5); count > 0; --count)
            path = pieces[random.nextInt (pieces.size())] + path;

        // The handle may be empty; the binding is used without a check all the same.
        Binding<> element (Get (path), nullptr);
        Binding<DataModelElementIndexAccessor> steps (Get (path), nullptr);
        AskEverything (*element);
        WriteInGesture (*element, random.nextDouble() * 4 - 2);
        WriteInGesture (*steps, steps->GetMaxIndex());
        queues.RunAudioQueues();
        queues.RunQueues();
        ASSERT_TRUE (p3.value >= 0 && p3.value <= 1) << path;
        numFound += element->IsEnabled() ? 1 : 0;
    }

    // Guards against a run in which hardly any path resolves. Half the rounds end in a plain
    // "Parameter 3" and a fifth of those get no prefix, about 300 in 3000, so some composed paths
    // must work too.
    EXPECT_GT (numFound, 300);
}

TEST_F (PluginModel, IncrementsFollowTheStepCount)
{
    // 101 positions are 100 steps: fine is 1/100, coarse ten of them. 100 positions leave 99
    // steps, where coarse equals fine. A count of 1 or of the largest int is treated as
    // continuous, with 0.001 and 0.01.
    for (const auto& [steps, fine, coarse] : { std::tuple (101, 0.01, 0.1),
                                               { 100, 1 / 99.0, 1 / 99.0 },
                                               { 2, 1, 1 },
                                               { 1, 0.001, 0.01 },
                                               { 2147483647, 0.001, 0.01 } })
    {
        p3.steps = steps;
        EXPECT_DOUBLE_EQ (Get ("Parameter 3")->GetIncrement (false), fine) << steps;
        EXPECT_DOUBLE_EQ (Get ("Parameter 3")->GetIncrement (true), coarse) << steps;
    }
}

TEST_F (PluginModel, NumberEntryIsReadFromTheTexts)
{
    const CommaLocale comma;
    p3.toText = [] (float value) { return value == 1 ? "2.00 s" : value > 0.005f ? "7.5 ms" : "5.0 ms"; };
    const auto time = Get ("Parameter 3")->GetNumericInputDisplayData();
    // The ends read "5.0 ms" and "2.00 s"; the second is converted to the unit of the first,
    // giving 2000.
    EXPECT_EQ (std::tuple (time->GetMinimum(), time->GetMaximum(), time->GetNumDecimals()), std::tuple (5, 2000, 0));
    // The coarse step is the distance between two neighbouring texts, 7.5 - 5.0.
    EXPECT_EQ (std::tuple (time->GetCoarseStep(), time->GetFineStep()), std::tuple (2.5, 0.1));
    EXPECT_EQ (time->GetUnit(), " ms");

    // A number without a unit is taken in the displayed one, here milliseconds.
    for (const auto& [text, value] : { std::pair ("1.5 s", 1500.0), { "750 ms", 750 }, { "1.5", 1.5 } })
        EXPECT_EQ (time->GetValueForText (text), value) << text;

    p3.toText = [] (float value) { return juce::String (value * 6 - 6, 2) + " dB"; };
    EXPECT_EQ (Get ("Parameter 3")->GetNumericInputDisplayData()->GetNumDecimals(), 2);
}

TEST_F (PluginModel, NumberEntryLooksPastAPrefixAndAnInfiniteEnd)
{
    const auto describe = [] (auto entry)
    { return std::tuple (entry->GetMinimum(), entry->GetMaximum(), entry->GetNumDecimals(), entry->GetUnit()); };

    p3.toText = [] (float value) { return "x" + juce::String (1.25 + 4 * value, 2); };
    const auto speed = Get ("Parameter 3")->GetNumericInputDisplayData();
    // The prefix is reported as the unit although it stands before the number.
    EXPECT_EQ (describe (speed), std::tuple (1.25, 5.25, 2, "x"));
    EXPECT_EQ (speed->GetValueForText ("x2.00"), 2);

    p3.toText = [] (float value) { return value == 0 ? "-oo" : juce::String (20 * std::log10 (2 * value), 1) + " dB"; };
    const auto level = Get ("Parameter 3")->GetNumericInputDisplayData();
    // "-oo" is no number, so the minimum comes from just above the end: 20 * log10 (2 * 0.001) is
    // -53.98, shown as -54.0. Typing "-oo" leads to that minimum.
    EXPECT_EQ (describe (level), std::tuple (-54, 6, 1, " dB"));
    EXPECT_EQ (level->GetValueForText ("-oo"), -54);
    // One step of 0.01 below the top reads 5.9 dB against 6.0 dB; the subtraction is inexact,
    // hence the tolerance.
    EXPECT_NEAR (level->GetCoarseStep(), 0.1, 1e-9);
}

TEST_F (PluginModel, CachedReadsNeverReachThePlugin)
{
    Heard<> knob (Get ("Invert/Parameter/Named/P3"));
    const auto read = [&]
    {
        knob->GetValue();
        knob->GetName();
        knob->GetDisplayString();
        knob->GetDisplayRange();
        knob->GetIncrement (true);
        knob->GetDefaultValue();
        knob->GetNumericInputDisplayData();
    };

    // Fills the caches; the second pass, counted from zero, must then get by without the plug-in.
    read();
    plugin.numQueries = 0;
    read();
    EXPECT_EQ (plugin.numQueries, 0);
}

TEST_F (PluginModelThreads, TheAudioThreadNeitherAllocatesNorLocks)
{
    Heard<> knob (Get ("Parameter 3"));
    Settle();
    // Left pending, so that the measured block carries a real write besides the flood of
    // notifications.
    knob->SetValue (0.5);

    std::thread (
        [&]
        {
            const RealtimeProbe probe;
            ProcessHere (
                [&]
                {
                    for (int change = 0; change < 1000; ++change)
                        wrapper.Notify (&PluginWrapperListener::OnPluginParameterChanged, &wrapper, change % 100, 1.0f,
                                        1.0f);
                });
            EXPECT_EQ (probe.GetAllocations() + probe.GetLocks() + probe.GetWaits(), 0);
        })
        .join();

    Settle();
    // The notifications claim 1.0 but set nothing, so the written 0.5 must be what remains.
    EXPECT_EQ (p3.value, 0.5f);
}

TEST_F (PluginModel, ANamedElementStaysWithItsName)
{
    p3.name = plugin.GetParameter (9).name = "Cutoff";
    plugin.GetParameter (9).value = 0.5f;
    Heard<> cutoff (Get ("Parameter/Named/Cutoff"));
    EXPECT_FALSE (cutoff->IsEnabled());

    ReportNewState();
    // Two parameters now share the name, and the value shows that the later one, 9, is chosen.
    // When 9 is renamed, the same element moves to 3.
    EXPECT_EQ (cutoff->GetValue(), 0.5);

    plugin.GetParameter (9).name = "Other";
    ReportNewState();
    EXPECT_TRUE (cutoff->GetHandle().IsSameElement (Get ("Parameter 3"), ResolveMode::ThroughAll));
}

TEST_F (PluginModel, InformationIsPolledOnlyWhileSomebodyListens)
{
    plugin.ChangeItem (0).name = "Level";
    ReportNewState();
    const auto handle = Get ("Info/Named/Level");

    const auto expectNoPolling = [&]
    {
        plugin.numQueries = 0;
        RunMessagesFor (80);
        EXPECT_EQ (plugin.numQueries, 0);
    };

    // A handle alone does not count as listening; the same check follows once the Heard below is
    // gone.
    expectNoPolling();
    {
        Heard<> level (handle);
        const auto expectAfter = [&] (const char* expected, auto change)
        {
            change (plugin.ChangeItem (0));
            juce::String heard;
            // Stops at the first poll that announces anything, so one change must be announced in
            // one go.
            RunMessagesUntil ([&] { return (heard = level.Take()).isNotEmpty(); });
            EXPECT_EQ (heard, expected);
        };

        // The range goes first, so that a widget can already place the new value of 2.
        expectAfter ("range value", [] (auto& item) { item.value = item.range.max = 2; });
        EXPECT_EQ (level->GetValue(), 2);
        expectAfter ("all", [] (auto& item) { item.type = FakePlugin::textType; });
        expectAfter ("text", [] (auto& item) { item.text = "Running"; });
        EXPECT_EQ (level->GetDisplayString(), "Running");
        expectAfter ("all", [] (auto& item) { item.type = FakePlugin::stringListType; });
        expectAfter ("list", [] (auto& item) { item.list = { "a", "b" }; });
        EXPECT_EQ (handle->GetStringList()->size(), 2);
        expectAfter ("all", [] (auto& item) { item.type = FakePlugin::plotType; });
        expectAfter ("plot", [] (auto& item) { item.plot.resize (512); });
        EXPECT_EQ (level->GetPlotData().size, 512u);
        // A type that the model does not handle disables the element, and listeners are still
        // told.
        expectAfter ("all", [] (auto& item) { item.type = 9; });
        EXPECT_FALSE (level->IsEnabled());
    }
    expectNoPolling();
}

TEST_F (PluginModel, SlotsFollowAndEditTheParameterMap)
{
    ProgramEditParameterMap map;
    map.SetParameterName (4100, "Cutoff");
    map.SetParameterName (4101, "");
    map.SetParameterName (4102, "Res (Filter)");

    Heard<> slot (Get ("PageIndex 2,3")), setter (Get ("PageIndex/Set/2,3")), neighbour (Get ("PageIndex/Set/2,4"));
    EXPECT_TRUE (setter->IsEnabled() && ! setter->IsEditable());
    model->parameterMap.Set (&map);
    // Entry 0 means unassigned. The unnamed 4101 is left out, so 4102 is entry 2, and index 9 is
    // limited to that last entry.
    EXPECT_EQ (setter->GetTextForValue (0) + setter->GetTextForValue (1) + setter->GetTextForValue (9),
               "--CC 1 (Cutoff)CC 2 (Res)");

    setter->SetValue (2.7);
    EXPECT_EQ (setter.Take() + ", " + neighbour.Take() + ", " + slot.Take(), "all name value, all, all");
    // The setter takes the name from the map, the slot that of the assigned plug-in parameter:
    // 4102 - 4096 is 6.
    EXPECT_EQ (setter->GetName() + slot->GetName(), "ResP6");

    map.SetParameterName (4101, "Drive");
    EXPECT_EQ (setter.Take(), "all");
    // Naming 4101 inserts an entry before "Res", so its index moves from 2 to 3 while the
    // assignment stays.
    EXPECT_EQ (setter->GetValue(), 3);
}

TEST_F (PluginModel, APageElementMovesTheSubTab)
{
    ProgramEditParameterMap map;
    map.SetGroupName ({ 4, 2 }, "Third");
    model->parameterMap.Set (&map);
    model->tab.Set ({ 4, 2 });

    Heard<> current (Get ("CurrentSubTab")), otherPage (Get ("SubTab/5"));
    const auto limited = Get ("TabLimited/4/2/1/Parameter 3");
    EXPECT_EQ (current->GetDisplayString(), "Third");
    EXPECT_FALSE (otherPage->IsEnabled());

    current->SetValue (0.5);
    EXPECT_EQ (model->tab.Get(), TabIndex (4, 1));
    EXPECT_EQ (limited->GetValue(), 1);

    map.SetParameter ({ 4, 6, 0 }, 4096);
    // "value" stems from the write above, "all" from the map, whose new sub-tab 6 extends the
    // range.
    EXPECT_EQ (current.Take(), "value all");
    EXPECT_EQ (current->GetValueRange().max, 6);

    model->tab.Set ({ 5, 0 });
    EXPECT_EQ (otherPage.Take(), "enabled");
    EXPECT_EQ (model->tab.Get(), TabIndex (5, 0));
}

TEST_F (PluginModelThreads, ANotificationMayCloseTheEditor)
{
    std::optional<Binding<>> knob;
    knob.emplace (Get ("Invert/Parameter 3"),
                  [&] (int)
                  {
                      model.reset();
                      // Destroys the binding together with the callback that is running, so
                      // nothing may follow that uses either.
                      knob.reset();
                  });

    Process ([&] { p3.Automate (0.25f); });
    // A second change is under way when the first notification closes everything.
    Process ([&] { p3.Automate (0.5f); });
    Settle();
    EXPECT_FALSE (knob);
}

TEST (DestructionThreads, ElementsModelAndPluginGoInAnyOrderWithWritesUnderWay)
{
    for (int round = 0; round < 10; ++round)
    {
        // In ascending order, as std::next_permutation needs to reach all six orders.
        char order[] = "EMP";

        do
        {
            auto host = std::make_unique<FakeHost> (4);
            host->plugin.ChangeItem (0).name = "Curve";
            host->plugin.ChangeItem (0).type = FakePlugin::plotType;
            ProgramEditParameterMap map;
            map.SetParameter ({ 0, 0, 0 }, AutomationParameter::firstPluginId);

            auto audio = std::make_unique<RunningAudio> (*host, 4);
            auto model = std::make_unique<ZunPluginDataModel> (host->queues, &host->wrapper);
            model->parameterMap.Set (&map);
            std::list<Binding<>> widgets;

            // Called from within a notification of the first widget, so that elements are also
            // queried in the middle of an update.
            const auto askAll = [&] (int)
            {
                for (auto& widget : widgets)
                    AskEverything (*widget);
            };

            for (const auto& path : pathsOfEveryKind)
                widgets.emplace_back (model->GetElement (path),
                                      &path == pathsOfEveryKind.begin() ? std::function (askAll) : nullptr);

            double value = 0;

            for (const auto what : std::string (order))
            {
                // Once the host is gone, its audio and queues are too; the writes below go on
                // regardless.
                if (host)
                {
                    audio->WaitForBlock();
                    host->queues.RunQueues();
                }

                // Made after the queues ran, so that writes are pending when the next part is
                // destroyed. The value grows each time, to at most 0.6, so no write repeats the
                // last.
                for (int write = 0; write < 20; ++write)
                    for (auto& widget : widgets)
                        WriteInGesture (*widget, value += 0.001);

                if (what == 'E')
                    widgets.clear();
                else if (what == 'M')
                    model.reset();
                else
                {
                    audio.reset(); // a host stops processing before it deletes a plug-in
                    host.reset();
                }

                askAll (anyChange);

                if (! widgets.empty())
                {
                    // Either the model or the plug-in is gone here, and each of them alone must
                    // disable what is left.
                    EXPECT_FALSE (widgets.front()->IsEnabled()) << order;
                }
            }
        } while (std::next_permutation (order, order + 3));
    }
}

TEST_F (PluginModelThreads, AfterADragTheElementAndThePluginAgree)
{
    Heard<> knob (Get ("Parameter 3"));
    {
        // Automates parameters 0 to 2, which leaves the dragged one to the knob. The thread ends
        // with this scope, before Settle().
        const RunningAudio audio (*this, 3);

        for (int step = 1; step <= 512; ++step)
        {
            knob->SetValue (step / 512.0);
            queues.RunQueues();

            // Up to eight writes can pile up between two waits; they may be merged, but the last
            // must not be lost.
            if (step % 8 == 0)
                audio.WaitForBlock();
        }
    }
    Settle();
    // 512 / 512.0 is exactly 1 in float and double, so no tolerance is needed.
    EXPECT_EQ (p3.value, 1);
    EXPECT_EQ (knob->GetValue(), 1);
}
