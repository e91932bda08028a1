#include "datamodel/Bindings.h"
#include "datamodel/ZunPluginDataModel.h"
#include "product/Linked.h"
#include "support/RealtimeProbe.h"
#include "tools/support/ScratchFolder.h"
#include "wrapper/StateBlock.h"

#include <gmock/gmock.h>

namespace
{
struct Product : testing::Test
{
    const BundleContent content { TAPE_BUNDLE };
    const std::unique_ptr<Processor> processor = CreateProcessor();
    Player player { *processor, 48000, 512 };
};

using ProductThreads = Product;

struct HostLog : juce::AudioProcessorListener
{
    void audioProcessorParameterChanged (juce::AudioProcessor*, int index, float value) override
    {
        Add (index, juce::String (value));
    }
    void audioProcessorParameterChangeGestureBegin (juce::AudioProcessor*, int index) override { Add (index, "begin"); }
    void audioProcessorParameterChangeGestureEnd (juce::AudioProcessor*, int index) override { Add (index, "end"); }
    void audioProcessorChanged (juce::AudioProcessor*, const ChangeDetails&) override {}
    void Add (int index, const juce::String& what)
    {
        lines.push_back (std::to_string (index) + " " + what.toStdString());
    }

    std::vector<std::string> lines;
};
} // namespace

TEST_F (Product, NothingAllocatesLocksOrWaitsWhileEveryParameterMoves)
{
    auto sound = MakeSine (2, 48000, 10);
    player.Play (sound, 0, 512); // the thread introduces itself to the queues
    const auto parameters = processor->getParameters();
    juce::Random random (1);

    const RealtimeProbe probe;
    for (int start = 0; start < sound.getNumSamples(); start += 480)
    {
        parameters[start / 480 % parameters.size()]->setValue (random.nextFloat());
        player.Play (sound, start, start + 480);
    }
    EXPECT_EQ (probe.GetAllocations(), 0);
    EXPECT_EQ (probe.GetLocks(), 0);
    EXPECT_EQ (probe.GetWaits(), 0);
}

TEST_F (Product, APresetFileCarriesTheWholeSound)
{
    const ScratchFolder folder;
    const auto file = juce::File (folder.GetPath()).getChildFile ("Mine.xpl");

    processor->SelectPreset (2);
    player["Stop Time"].setValue (0.75f);
    juce::MemoryBlock state;
    processor->getStateInformation (state);
    ASSERT_EQ (PluginPresetFile::Write (file, state, GetProductDescription(), "Mine").code, 0);

    const auto other = CreateProcessor();
    ASSERT_EQ (PluginPresetFile::LoadInto (file, other.get()), PresetLoadResult::valid);
    EXPECT_EQ (other->GetCurrentPresetName(), "Mine");
    for (auto* parameter : other->getParameters())
        EXPECT_NEAR (parameter->getValue(), player[parameter->getName (100)].getValue(), 1e-6);
}

TEST_F (Product, APresetFileWithAForeignPatchIsRefusedByName)
{
    const ScratchFolder folder;
    const auto file = juce::File (folder.GetPath()).getChildFile ("Theirs.xpl");
    const auto state = StateBlock { 0, R"({"path":"@VtoInstrument","uid":"I","sourceProject":"ELSE"})", {} }.Write();
    ASSERT_EQ (PluginPresetFile::Write (file, state, GetProductDescription(), "Theirs").code, 0);

    testing::internal::CaptureStderr();
    EXPECT_EQ (processor->LoadPresetFile (file), PresetLoadResult::invalidData);
    EXPECT_THAT (testing::internal::GetCapturedStderr(),
                 testing::HasSubstr ("Theirs.xpl\" was not loaded: belongs to another product"));
    EXPECT_NE (processor->GetCurrentPresetName(), "Theirs");
}

TEST_F (Product, AStateCutAtAnyByteIsRefusedOrWhole)
{
    player["Stop Time"].setValue (0.75f);
    juce::MemoryBlock state;
    processor->getStateInformation (state);
    processor->SelectPreset (0);
    const auto before = player["Stop Time"].getValue();

    testing::internal::CaptureStderr(); // each refusal is reported
    size_t size = 0;
    while (size < state.getSize() && processor->RestoreState (state.getData(), size) != PresetLoadResult::valid
           && player["Stop Time"].getValue() == before)
        ++size;
    testing::internal::GetCapturedStderr();

    EXPECT_EQ (player["Stop Time"].getValue(), 0.75f) << "cut at " << size;
}

TEST_F (Product, AWriteGoesFromAnElementThroughTheAudioThreadToTheHostAndBack)
{
    HostLog host;
    ZunPluginDataModel model (processor->GetQueues(), &processor->GetWrapper());
    Binding<> stopTime (model.GetElement ("Parameter/Named/Stop Time"), [] (int) {});
    ASSERT_EQ (stopTime->GetDisplayString(), "700 ms");
    processor->addListener (&host);

    auto sound = MakeSine (2, 48000, 0.01);
    player.Play (sound, 0, 480); // without a block edits would not wait for the next one
    WriteInGesture (*stopTime, 1);
    RunPendingMessages();
    EXPECT_NE (player["Stop Time"].getValue(), 1) << "the next block has not come yet";

    EXPECT_TRUE (RunMessagesUntil ([&] { return player.Play (sound, 0, 480), host.lines.size() == 3; }));
    EXPECT_THAT (host.lines, testing::ElementsAre ("1 begin", "1 1", "1 end"));
    EXPECT_EQ (player["Stop Time"].getValue(), 1);
    EXPECT_EQ (stopTime->GetDisplayString(), "8.00 s");
    processor->removeListener (&host);
}

// Such a host saves and loads on a thread of its own, and its message thread does nothing until that is done.
TEST_F (ProductThreads, AProjectIsSavedAndLoadedWhileTheMessageThreadWaitsForIt)
{
    constexpr double lessThanAnyPatienceMs = 1500;

    for (const auto isOpen : { false, true })
        for (const auto moves : { false, true })
        {
            const std::unique_ptr<juce::AudioProcessorEditor> editor (isOpen ? processor->createEditorIfNeeded()
                                                                             : nullptr);
            RunMessagesFor (100);

            const auto host = [&]
            {
                for (int block = 0; moves && block < 300; ++block)
                {
                    auto sound = MakeSine (2, 48000, 0.01);
                    for (int index = 0; index < processor->getParameters().size(); ++index)
                        processor->AutomateParameter (index, float (block % 100) / 100, 0, true);
                    player.Play (sound, 0, 480);
                }

                const auto start = juce::Time::getMillisecondCounterHiRes();
                juce::MemoryBlock state;
                processor->getStateInformation (state);
                processor->setStateInformation (state.getData(), int (state.getSize()));
                EXPECT_LT (juce::Time::getMillisecondCounterHiRes() - start, lessThanAnyPatienceMs) << isOpen << moves;
                EXPECT_EQ (processor->GetLastLoadResult(), PresetLoadResult::valid);
            };
            std::thread (host).join();
        }
}

TEST_F (ProductThreads, TheModelSeesTheTapeStopAndFallBehind)
{
    ZunPluginDataModel model (processor->GetQueues(), &processor->GetWrapper());
    Binding<> active (model.GetElement ("Parameter/Named/Active"), [] (int) {});
    Binding<> speed (model.GetElement ("Info/Named/Tape Speed"), [] (int) {});
    Binding<> position (model.GetElement ("Info/Named/Tape Position"), [] (int) {});

    EXPECT_TRUE (RunMessagesUntil ([&] { return speed->GetValue() == 1; })) << "before the first block";
    const RunningTrack track (player);
    WriteInGesture (*active, 1);
    EXPECT_TRUE (RunMessagesUntil ([&] { return speed->GetValue() == 0 && track.peak == 0; }));
    player["Rewind"].setValue (1);
    EXPECT_TRUE (RunMessagesUntil ([&] { return position->GetValue() == 1; }));
}

TEST_F (ProductThreads, OneRendersAndAutomatesWhileAnotherLoadsPresetsAndInstancesComeAndGo)
{
    const RunningTrack track (player, processor->getParameters());

    for (int round = 0; round < 200; ++round)
    {
        processor->setCurrentProgram (round % processor->getNumPrograms());
        juce::MemoryBlock state;
        processor->getStateInformation (state);
        if (round % 20 == 0)
            CreateProcessor()->setStateInformation (state.getData(), int (state.getSize()));

        RunMessagesFor (5);
        ASSERT_TRUE (std::isfinite (track.peak));
    }
}
