/*
 * Drives the plug-in as a host does and checks what reaches the engine, the host and an editor.
 * The Plugin fixture holds a prepared instance beside its FakeEngine; Process sends a block
 * through it, and Witness writes down notifications in the order they come. Much of what the
 * wrapper reports goes through queues or the message thread, so tests run these before they expect
 * a result. RunAsHost puts jobs on other threads and delivers messages meanwhile, and the tests
 * under PluginThreads use it or threads of their own.
 */
#include "FakeEngine.h"
#include "support/MessageLoop.h"
#include "support/RealtimeProbe.h"
#include "wrapper/ConstructorTaskList.h"

using testing::ElementsAre;
using testing::FieldsAre;
using testing::HasSubstr;

namespace
{
// Notes what the host and an editor hear, in order.
struct Witness : juce::AudioProcessorListener, PluginWrapperListener
{
    // The plug-in must outlive this object, which takes itself off both lists at its end.
    explicit Witness (Processor& watched) : plugin (watched)
    {
        plugin.addListener (this);
        plugin.GetWrapper().AddListener (this);
    }

    ~Witness() override
    {
        plugin.GetWrapper().RemoveListener (this);
        plugin.removeListener (this);
    }

    void audioProcessorParameterChanged (juce::AudioProcessor*, int index, float value) override
    {
        Note ("host", index, value);
    }
    void audioProcessorChanged (juce::AudioProcessor*, const ChangeDetails&) override {}
    void audioProcessorParameterChangeGestureBegin (juce::AudioProcessor*, int) override { heard.push_back ("begin"); }
    void audioProcessorParameterChangeGestureEnd (juce::AudioProcessor*, int) override { heard.push_back ("end"); }
    void OnPluginParameterChanged (PluginWrapper*, int index, float value, float) override
    {
        Note ("changed", index, value);
    }
    void OnPluginParameterWritten (PluginWrapper* w, int index, float, float) override
    {
        // Notes the value that the plug-in holds at this moment instead of the new one it is
        // passed. That shows whether the call comes before or after the value is stored.
        Note ("written", index, w->GetPluginParameter (index));
    }
    void PluginStateChangedOnUIThread (PluginWrapper*) override { ++stateChanges; }

    void Note (juce::String what, int index, float value)
    {
        // Gives texts such as "written 3=0.5".
        heard.push_back ((what << " " << index << "=" << value).toStdString());
    }

    Processor& plugin;
    std::vector<std::string> heard;
    int stateChanges = 0;
};

juce::AudioBuffer<float> Ramps (int channels, int frames)
{
    juce::AudioBuffer<float> audio (channels, frames);

    // Each sample tells its channel and place: frame 511 of channel 1 is 10512. Counting from 1
    // keeps silence apart from signal, and whole numbers of this size are exact in a float.
    for (int channel = 0; channel < channels; ++channel)
        for (int i = 0; i < frames; ++i)
            audio.setSample (channel, i, float (1 + i + 10000 * channel));

    return audio;
}

bool SetChannels (juce::AudioProcessor& plugin, int in, int out)
{
    // False when the plug-in refuses the layout.
    return plugin.setBusesLayout (
        { { juce::AudioChannelSet::canonicalChannelSet (in) }, { juce::AudioChannelSet::canonicalChannelSet (out) } });
}

// Runs each job on a thread of its own while this one delivers messages.
void RunAsHost (std::vector<std::function<void()>> jobs)
{
    // Jobs may wait for the message thread, so this thread must not simply join them: both sides
    // would wait forever. It delivers messages until each job has counted itself finished, and
    // joins then.
    std::atomic<size_t> finished { 0 };
    std::vector<std::thread> threads;

    // The count goes up after the job has returned. Capturing by reference is sound here because
    // jobs lives until the joins are done.
    for (const auto& job : jobs)
        threads.emplace_back ([&] { job(), ++finished; });

    EXPECT_TRUE (RunMessagesUntil ([&] { return finished == jobs.size(); }, 120000));

    for (auto& thread : threads)
        thread.join();
}

struct Plugin : InstalledProduct
{
    // Tests that pass more than 512 frames go beyond what is announced here, and the wrapper has
    // to cut the block.
    Plugin() { plugin->prepareToPlay (48000, 512); }

    void Process (int frames = 512)
    {
        // The sound is thrown away; what counts is what the engine noted and what is left in midi.
        auto audio = Ramps (2, frames);
        plugin->processBlock (audio, midi);
    }

    // The order of these members matters: the two references below need the plug-in, and GetEngine
    // returns the engine of the instance created last.
    std::unique_ptr<Processor> plugin = Create();
    PluginWrapper& wrapper = plugin->GetWrapper();
    FakeEngine& engine = GetEngine();
    juce::MidiBuffer midi;
};

using PluginThreads = Plugin;
} // namespace

TEST_F (Plugin, RendersEveryLayoutAndBlockSize)
{
    EXPECT_FALSE (SetChannels (*plugin, 2, 1));

    // Pairs of input and output channels. With 1 and 2 the mono input must reach both sides.
    for (const auto& [in, out] : { std::pair (2, 2), { 1, 1 }, { 1, 2 } })
    {
        ASSERT_TRUE (SetChannels (*plugin, in, out));
        plugin->prepareToPlay (48000, 512);

        auto bypassed = Ramps (out, 1);
        plugin->processBlockBypassed (bypassed, midi);
        // For mono to stereo the right side must be 1, the input's sample, and not the 10001 that
        // the buffer held there.
        EXPECT_EQ (bypassed.getSample (out - 1, 0), Ramps (in, 1).getSample (in - 1, 0));
        // Preparing again leaves the bypass without a fade, so that the exact comparison holds
        // from the first frame.
        plugin->prepareToPlay (48000, 512);

        // 511, 512 and 513 lie around the longest piece, 8192 takes sixteen pieces, and 0 must
        // pass without a call to process, which expects at least one frame.
        for (const auto frames : { 0, 1, 511, 512, 513, 8192 })
        {
            // A second copy, because processBlock overwrites its buffer.
            const auto input = Ramps (out, frames);
            auto audio = Ramps (out, frames);
            plugin->processBlock (audio, midi);

            for (int i = 0; i < frames; ++i)
            {
                ASSERT_EQ (audio.getSample (0, i), input.getSample (0, i) / 2);
                ASSERT_TRUE (out == 1 || audio.getSample (1, i) == -input.getSample (in - 1, i));
            }
        }
    }
}

TEST_F (Plugin, TheHostsBypassFadesWhileTheEngineFollowsThePlayer)
{
    // A steady input of 1 makes the output show the mix: the engine's left channel gives 0.5, a
    // full bypass gives 1.
    const auto processAtOne = [&] (bool bypassed)
    {
        juce::AudioBuffer<float> audio (2, 700);
        for (int channel = 0; channel < 2; ++channel)
            juce::FloatVectorOperations::fill (audio.getWritePointer (channel), 1.0f, 700);

        midi.addEvent (juce::MidiMessage::noteOn (1, 60, juce::uint8 (100)), 0);
        // Makes piece 0 the first of this call. It must hold the note even under bypass, or the
        // engine would lose track of what is played.
        engine.pieces.clear();
        bypassed ? plugin->processBlockBypassed (audio, midi) : plugin->processBlock (audio, midi);
        EXPECT_EQ (engine.pieces.at (0).events, 1);
        EXPECT_EQ (midi.getNumEvents(), 1) << "the player's, or the engine's echo";
        midi.clear();
        return audio;
    };

    auto level = processAtOne (false).getSample (0, 699);
    EXPECT_EQ (level, 0.5f);

    for (const auto& [bypassed, expected] : { std::pair (true, 1.0f), { false, 0.5f } })
    {
        const auto audio = processAtOne (bypassed);

        // The exchange returns the sample before and keeps the present one, so each step between
        // neighbours is checked, the one from block to block included. A jump of 0.5 would fail,
        // while a ramp of at least 250 frames passes.
        for (int i = 0; i < 700; ++i)
            EXPECT_NEAR (std::exchange (level, audio.getSample (0, i)), audio.getSample (0, i), 0.002) << i;

        // The fade must be over within these 700 frames.
        EXPECT_EQ (level, expected);
    }
}

TEST_F (Plugin, PassesAudioWithoutContentAndIsSilentWithForeignContent)
{
    Complaints complaints;
    // The last right sample goes in as 10512 and tells the cases apart: negated it went through
    // the engine, unchanged it was passed on, and 0 is silence.
    const auto lastSampleOf = [&] (VortoPlugin&& hosted)
    {
        auto audio = Ramps (2, 512);
        hosted.prepareToPlay (48000, 512);
        hosted.processBlock (audio, midi);
        return audio.getSample (1, 511);
    };

    content.getChildFile ("data.vtoz").replaceWithText ("SKU-1");
    EXPECT_EQ (lastSampleOf (VortoPlugin (GetProductDescription(), "SKU-1")), -10512.0f);
    EXPECT_EQ (lastSampleOf (VortoPlugin (GetProductDescription(), "SKU-2")), 0.0f);
    EXPECT_THAT (complaints.latest, HasSubstr ("data.vtoz\" belongs to another product"));

    content.deleteRecursively();
    EXPECT_EQ (lastSampleOf (VortoPlugin (GetProductDescription())), 10512.0f);
}

TEST_F (Plugin, CutsTheBlockWhereTheEnginesMidiListIsFull)
{
    const auto piecesFor = [&] (int events, int frames)
    {
        // All events sit on the last frame, the hardest place to cut.
        for (int i = 0; i < events; ++i)
            midi.addEvent (juce::MidiMessage::controllerEvent (1, 1, 1), frames - 1);

        engine.pieces.clear();
        Process (frames);
        // The engine does not echo controllers, so events still here would be the host's own, sent
        // back to it.
        EXPECT_TRUE (midi.isEmpty());
        return engine.pieces;
    };

    EXPECT_THAT (piecesFor (1024, 512), ElementsAre (FieldsAre (512, 1024, 511)));
    // The first 1024 events fill the list. The block is cut before the last frame, these events
    // move to 510, the end of the first piece, and the remaining one falls on frame 0 of the
    // second.
    EXPECT_THAT (piecesFor (1025, 512), ElementsAre (FieldsAre (511, 1024, 510), FieldsAre (1, 1, 0)));
    // Cut for its length: 600 is 512 and 88, and frame 599 is 87 in the second piece.
    EXPECT_THAT (piecesFor (1, 600), ElementsAre (FieldsAre (512, 0, -1), FieldsAre (88, 1, 87)));
    // A single frame cannot be cut, so 1024 events get through and the other 1976 are dropped.
    EXPECT_THAT (piecesFor (3000, 1), ElementsAre (FieldsAre (1, 1024, 0)));
}

TEST_F (Plugin, SendsTheEnginesMidiAtItsPlaceInTheBlock)
{
    // Frame 700 is 188 in the second piece. The echo must come back with the 512 added again.
    midi.addEvent (juce::MidiMessage::noteOn (1, 60, juce::uint8 (100)), 700);
    Process (1000);
    ASSERT_EQ (midi.getNumEvents(), 1);
    EXPECT_EQ (midi.getFirstEventTime(), 700);
    EXPECT_EQ ((*midi.begin()).getMessage().getNoteNumber(), 60);
}

TEST_F (Plugin, HandsOnThePlayPositionWithDefaultsForWhatIsMissing)
{
    struct : juce::AudioPlayHead
    {
        juce::Optional<PositionInfo> getPosition() const override { return position; }

        PositionInfo position;
    } playHead;

    plugin->setPlayHead (&playHead);
    playHead.position.setBpm (93.5);
    playHead.position.setPpqPosition (6.5);
    playHead.position.setIsPlaying (true);
    Process();
    const auto& host = engine.host;
    EXPECT_THAT (std::tuple (host.getTempo(), host.getPpqPosition(), host.isPlaying()), FieldsAre (93.5f, 6.5f, true));
    EXPECT_TRUE (host.hasPpqPosition());

    // The change reaches the engine along with the next block.
    plugin->setNonRealtime (true);
    Process();
    EXPECT_TRUE (engine.isOffline);

    playHead.position = {};
    // A signature of 0/0 is present but useless, and must be replaced by 4/4 just like a missing
    // one. The tempo falls back to 120.
    playHead.position.setTimeSignature (juce::AudioPlayHead::TimeSignature { 0, 0 });
    Process();
    int numerator = 0, denominator = 0;
    host.getTimeSignature (numerator, denominator);
    EXPECT_THAT (std::tuple (host.getTempo(), numerator, denominator, host.getSampleRate()),
                 FieldsAre (120.0f, 4, 4, 48000));
    EXPECT_FALSE (host.hasPpqPosition());
}

TEST_F (Plugin, DescribesTheEnginesParametersAndDisplays)
{
    EXPECT_EQ (wrapper.GetPluginNumParameters(), 4);
    EXPECT_EQ (wrapper.GetPluginParameterName (3), juce::String ("Knob 3"));
    // One past the last parameter: an empty name and no failure.
    EXPECT_EQ (wrapper.GetPluginParameterName (4), juce::String());
    EXPECT_EQ (wrapper.GetPluginParameterDefaultValue (0), 1.0f);
    // The engine names one step here, which cannot be a choice, so the wrapper reports the largest
    // int. Two steps are passed on as they are.
    EXPECT_EQ (wrapper.GetPluginParameterNumSteps (1), 0x7FFFFFFF);
    EXPECT_EQ (wrapper.GetPluginParameterNumSteps (2), 2);
    EXPECT_EQ (wrapper.GetPluginParameterValueForText (0, "25"), 0.25f);
    EXPECT_EQ (wrapper.GetPluginParameterValueForText (0, "250"), 1.0f);
    EXPECT_EQ (wrapper.GetPluginParameterHierarchicalTextForValue (2, 1.0f),
               juce::StringArray ("Tape", "Fast/Forward"));
    EXPECT_EQ (wrapper.GetPluginParameterHierarchicalTextForValue (3, 1.0f), juce::StringArray ("Tape/Fast/Forward"));
    EXPECT_EQ (plugin->GetParameterGroupName (3), juce::String ("Page 1"));

    // What the engine hides is hidden, and so is an index that is no parameter.
    for (const auto& [index, hidden] : { std::pair (-1, true), { 0, false }, { 1, true }, { 4, true } })
        EXPECT_EQ (ShouldPluginParameterBeHidden (index, &wrapper, false), hidden) << index;

    // Display values and curves share one row of indices, values first: 0 is the meter, 1 the
    // curve, 2 is past the end. The last field asks for changes since stamp 3, which the meter has
    // and the curve exceeds.
    const auto describe = [&] (int i)
    {
        return std::tuple (plugin->GetInformationName (i).toStdString(), plugin->GetInformationType (i),
                           plugin->GetInformationValue (i), plugin->GetInformationPlotData (i).size,
                           plugin->HasInformationChangedSince (i, 3));
    };

    EXPECT_THAT (describe (0), FieldsAre ("Meter", 0, 0.5f, 0u, false));
    EXPECT_THAT (describe (1), FieldsAre ("Curve 0", 3, 0.0f, 512u, true));
    EXPECT_THAT (describe (2), FieldsAre ("", 0, 0.0f, 0u, false));
}

TEST_F (Plugin, ListenersHearOfAWriteBeforeTheHost)
{
    const Witness witness (*plugin);
    // From audio, so the write waits in a queue and nobody has heard of it yet. Index 4 is no
    // parameter and is dropped for good.
    wrapper.SetPluginParameterWriteFromAudio (3, 0.5f);
    wrapper.SetPluginParameterWrite (4, 0.5f);
    EXPECT_TRUE (witness.heard.empty());

    plugin->GetQueues().RunQueues();
    engine.host.parameterAutomated (3, 0.75f);
    engine.host.parameterAutomated (4, 0.75f);
    RunMessagesUntil ([&] { return witness.heard.size() == 5; });
    // "written 3=0" still shows the old value, so listeners are told before it is stored, and the
    // host after that. "changed" arrives last, with the messages.
    EXPECT_THAT (witness.heard,
                 ElementsAre ("written 3=0", "host 3=0.5", "written 3=0.5", "host 3=0.75", "changed 3=0.75"));
    EXPECT_TRUE (wrapper.pluginStateChanged.Get());
}

TEST_F (Plugin, AGestureThatBeginsAgainStaysOpen)
{
    const Witness witness (*plugin);
    wrapper.BeginPluginParameterChange (0);
    wrapper.EndPluginParameterChange (0);
    wrapper.BeginPluginParameterChange (0);
    // An end is held back for a while. This is long enough for it to arrive if the second begin
    // had not cancelled it.
    RunMessagesFor (250);
    EXPECT_THAT (witness.heard, ElementsAre ("begin"));

    wrapper.EndPluginParameterChange (0);
    RunMessagesUntil ([&] { return witness.heard.size() > 1; });
    EXPECT_THAT (witness.heard, ElementsAre ("begin", "end"));
}

TEST_F (Plugin, ALoadedStateIsAnnouncedAsAWholeAndIsNoEdit)
{
    const auto state = Save (*plugin);
    plugin->getParameters()[1]->setValue (0.75f);
    const Witness witness (*plugin);
    Restore (*plugin, state);
    // Two loads in a row are announced together, once.
    Restore (*plugin, state);
    EXPECT_TRUE (RunMessagesUntil ([&] { return witness.stateChanges == 1; }));
    EXPECT_THAT (witness.heard, ElementsAre()) << "the host reads the values itself, and would take these for edits";

    // A change made by the engine itself, which listeners must hear of, though it does not count
    // as an edit.
    engine.values[2] = 0.5f;
    engine.host.updateDisplay();
    EXPECT_TRUE (RunMessagesUntil ([&] { return witness.stateChanges == 2; }));
    EXPECT_EQ (witness.heard.back(), "changed 2=0.5");
    EXPECT_FALSE (wrapper.pluginStateChanged.Get());
}

TEST_F (Plugin, AutomationThatWaitsForItsFrameIsNotTakenBack)
{
    const Witness witness (*plugin);
    // Meant for frame 100 of the next block, which has not come yet.
    plugin->AutomateParameter (2, 0.5f, 100, true);

    // Until that block the engine may still hold the old 0 or already the new 0.5. Reporting the
    // old value would make the host record a step back.
    for (const auto valueInEngine : { 0.0f, 0.5f })
    {
        engine.values[2] = valueInEngine;
        // Taken in each round, so that the wait is for this round's announcement.
        const auto before = witness.stateChanges;
        engine.host.updateDisplay();
        EXPECT_TRUE (RunMessagesUntil ([&] { return witness.stateChanges > before; }));
        EXPECT_THAT (witness.heard, testing::Not (testing::Contains ("host 2=0")))
            << "the host would take it for an edit";
    }

    // With this block the automation is delivered. A 0 in the engine after it is a real change and
    // must be reported.
    Process();
    engine.values[2] = 0;
    engine.host.updateDisplay();
    EXPECT_TRUE (RunMessagesUntil ([&] { return witness.heard.back() == "changed 2=0"; })) << "a preset, for instance";
}

TEST_F (Plugin, AnEditOnItsWayIsSavedAndNeverOverwritesWhatIsLoadedNext)
{
    ThreadEnqueuer editor (plugin->GetQueues());
    const auto edit = [&] (float value)
    { editor.PostToAudioThread ([this, value] { wrapper.SetPluginParameterWriteFromAudio (1, value); }); };
    // Joined at once, so the steps keep their order and just the thread differs.
    const auto onAWorker = [] (const auto& work) { std::thread (work).join(); };
    const Witness witness (*plugin);

    edit (0.25f);
    edit (0.5f);
    std::string saved;
    // No block has run since the edits, so Save itself must take in what waits in the queue, the
    // latest last.
    onAWorker ([&] { saved = Save (*plugin); });
    EXPECT_THAT (witness.heard, ElementsAre()) << "a widget that hears of it would be asked on the wrong thread";
    plugin->GetQueues().RunQueues();
    // "written" shows the value held before the write. It is 0.5 already, because Save had put it
    // in.
    EXPECT_EQ (witness.heard.back(), "written 1=0.5");

    edit (0.75f);
    // The waiting 0.75 is older than this load. The block below must not apply it over the
    // restored 0.5.
    onAWorker ([&] { Restore (*plugin, saved); });
    Process();
    plugin->GetQueues().RunQueues();
    EXPECT_EQ (GetValue (*plugin, 1), 0.5f);
}

TEST_F (Plugin, AnEditedSoundIsStillEditedWhenItIsLoadedAgain)
{
    const auto asLoaded = Save (*plugin);
    wrapper.SetPluginParameterWrite (1, 0.75f);
    EXPECT_TRUE (wrapper.pluginStateChanged.Get());
    const auto edited = Save (*plugin);

    // Whether the sound was edited must travel inside the state. Comparing addresses tells which
    // of the two states this is, and saving again must give the same bytes.
    for (const auto* state : { &asLoaded, &edited })
    {
        Restore (*plugin, *state);
        EXPECT_EQ (wrapper.pluginStateChanged.Get(), state == &edited);
        EXPECT_EQ (Save (*plugin), *state);
    }
}

TEST_F (PluginThreads, ABlockNeitherAllocatesNorLocks)
{
    struct : PluginWrapperListener
    {
        // A plain store into a fixed array. Unlike Witness, which builds strings, this listener
        // adds no allocation of its own to the count.
        void OnPluginParameterChanged (PluginWrapper*, int index, float value, float) override { heard[index] = value; }

        std::atomic<float> heard[4] {};
    } listener;
    wrapper.AddListener (&listener);

    ThreadEnqueuer editor (plugin->GetQueues());
    editor.PostToAudioThread ([&] { wrapper.SetPluginParameterWriteFromAudio (0, 0.5f); });
    // 2000 frames take four pieces, so cutting is measured as well. The buffer and the note are
    // made out here, where allocating does no harm.
    auto audio = Ramps (2, 2000);
    midi.addEvent (juce::MidiMessage::noteOn (1, 60, juce::uint8 (100)), 700);

    RunAsHost ({ [&]
                 {
                     const RealtimeProbe probe;
                     plugin->AutomateParameter (1, 0.25f, 0, true);
                     engine.host.parameterAutomated (2, 0.75f);
                     plugin->processBlock (audio, midi);
                     plugin->processBlockBypassed (audio, midi);
                     // One sum covers all three kinds, so each of them must be 0.
                     EXPECT_EQ (probe.GetAllocations() + probe.GetLocks() + probe.GetWaits(), 0);
                 } });

    EXPECT_TRUE (RunMessagesUntil ([&] { return GetValue (*plugin) == 0.5f && wrapper.pluginStateChanged.Get(); }));
    EXPECT_TRUE (RunMessagesUntil ([&] { return listener.heard[2] == 0.75f; }));
    // Needs no wait of its own: it was automated before parameter 2, which has been heard by now.
    EXPECT_EQ (listener.heard[1], 0.25f);
}

// A host that does not play may restore an older state before its next block. What it has not heard of is lost then.
TEST_F (PluginThreads, AnEditGoesWithTheNextBlockOrSoonInAHostThatDoesNotPlay)
{
    const auto now = juce::Time::getMillisecondCounterHiRes;
    std::atomic<bool> inBlock { false }, arrived { false };
    std::atomic<double> lastBlock { 0 };
    std::atomic<int> numBetweenBlocks { 0 }; // of those that a busy machine was not late with

    ThreadEnqueuer editor (plugin->GetQueues());
    const auto edit = [&] (int patienceMs)
    {
        arrived = false;
        editor.PostToAudioThread (
            [&]
            {
                // Counts an edit that arrived outside a block although the last one ended under
                // 200 ms ago. The host sleeps 186 ms, so a longer gap means that the machine was
                // late, and such an edit proves nothing.
                numBetweenBlocks += ! inBlock && now() - lastBlock < 200;
                arrived = true;
            });
        return RunMessagesUntil ([&] { return arrived.load(); }, patienceMs);
    };

    std::atomic<bool> done { false };
    std::thread host (
        [&]
        {
            for (; ! done; juce::Thread::sleep (186)) // 8192 frames at 44.1 kHz
            {
                inBlock = true;
                Process();
                lastBlock = now();
                inBlock = false;
            }
        });

    for (int i = 0; i < 9; ++i)
        EXPECT_TRUE (edit (20000));

    done = true;
    host.join();
    // Allows one stray, since the machine's timing is not under control.
    EXPECT_LT (numBetweenBlocks, 2);
    // No more blocks come now, so the edit has to arrive by itself within 900 ms.
    EXPECT_TRUE (edit (900));
}

TEST_F (PluginThreads, StatesAndEditorsComeAndGoWhileAudioRuns)
{
    std::atomic<bool> done { false };

    const auto render = [&]
    {
        for (int block = 0; ! done; ++block, juce::Thread::sleep (1))
        {
            // Parameter 3, so that this thread does not disturb the check of parameter 0 in the
            // other job.
            plugin->getParameters()[3]->setValueNotifyingHost (float (block % 10) / 10);
            // From 1 to 700 frames, so some blocks fit in one piece and others have to be cut.
            Process (1 + block % 700);
        }
    };

    const auto work = [&]
    {
        for (int round = 0; round < 20; ++round)
        {
            plugin->getParameters()[0]->setValue (0.25f);
            const auto state = Save (*plugin);
            plugin->getParameters()[0]->setValue (0.75f);
            Restore (*plugin, state);
            EXPECT_EQ (GetValue (*plugin), 0.25f);

            juce::WaitableEvent closed;
            // An editor is made and deleted on the message thread. The wait below keeps closed
            // alive until it has been signalled, and works because RunAsHost delivers messages
            // meanwhile.
            juce::MessageManager::callAsync ([&] { delete plugin->createEditorIfNeeded(), closed.signal(); });
            closed.wait();
        }

        done = true;
    };

    RunAsHost ({ render, work });
}

TEST_F (PluginThreads, InstancesComeAndGoOnSeveralThreads)
{
    // Written after the fixture's own plug-in was created, so only the instances made below load
    // it.
    WritePreset (content.getChildFile ("Presets/First.xpl"), 0.5f);

    const auto scan = []
    {
        for (int round = 0; round < 10; ++round)
        {
            const auto instance = Create();
            auto audio = Ramps (2, 100);
            juce::MidiBuffer none;
            // Blocks of 100 frames exceed these 32 and are cut into four pieces.
            instance->prepareToPlay (96000, 32);
            instance->getParameters()[1]->setValueNotifyingHost (1.0f);
            instance->processBlock (audio, none);
            EXPECT_EQ (GetValue (*instance), 0.5f);
            EXPECT_EQ (instance->getProgramName (0), juce::String ("First"));
        }
    };

    RunAsHost ({ scan, scan, scan });
    // The others set this parameter to 1; instances must not share values.
    EXPECT_EQ (GetValue (*plugin, 1), 0.0f);
}

TEST (ConstructorTaskList, RunsItsTasksAtItsEndWhateverTheyThrow)
{
    std::string calls;
    testing::internal::CaptureStderr();
    {
        const ConstructorTaskList list;
        // Its exception must not keep the next task from running. The text ends up on the error
        // output, which is captured above.
        ConstructorTaskList::Add ([] { throw std::runtime_error ("no tape"); });
        ConstructorTaskList::Add ([&] { calls += "b"; });
        // Comes before "b", since the tasks wait until the list is destroyed at the closing brace.
        calls += "a";
    }
    // There is no list any more, so the task runs at once.
    ConstructorTaskList::Add ([&] { calls += "c"; });

    EXPECT_EQ (testing::internal::GetCapturedStderr(), "Uncaught exception in ~ConstructorTaskList: no tape\n");
    EXPECT_EQ (calls, "abc");
}
