#include "host/Hosted.h"
#include "support/RealtimeProbe.h"
#include "tools/support/ScratchFolder.h"

namespace
{
const juce::StringArray parameterNames { "Active",
                                         "Stop Time",
                                         "Start Time",
                                         "Linear Mode",
                                         "Rewind",
                                         "Rewind Acceleration",
                                         "Max Rewind Speed",
                                         "Fast Forward",
                                         "Fast Forward Acceleration",
                                         "Max Fast Forward Speed",
                                         "Hysteresis",
                                         "On Rewind End",
                                         "On Fast Forward End",
                                         "Record Mode",
                                         "Saturate",
                                         "Dry/Wet",
                                         "Volume" };

juce::StringArray GetTexts (const Track& track)
{
    juce::StringArray texts;
    for (const auto& name : parameterNames)
        texts.add (name + " " + track.player[name].getText (track.player[name].getValue(), 100));
    return texts;
}
} // namespace

namespace juce
{
void PrintTo (const String& text, std::ostream* stream) { *stream << text; }
} // namespace juce

TEST (Project, TheBundleHoldsOneStereoEffectWithItsParameters)
{
    const auto found = ScanVst3 (bundle);
    ASSERT_EQ (found.size(), 1u);
    EXPECT_EQ (found[0].name, "Spindra II");
    EXPECT_EQ (found[0].manufacturerName, "Vintrel Sound Design");
    EXPECT_FALSE (found[0].isInstrument);
    EXPECT_EQ (found[0].numInputChannels + found[0].numOutputChannels, 4);

    const Track track;
    for (int i = 0; i < parameterNames.size(); ++i)
    {
        const auto& parameter = *track.plugin->getParameters()[i];
        EXPECT_EQ (parameter.getName (100), parameterNames[i]);
        EXPECT_NEAR (parameter.getValue(), parameter.getDefaultValue(), 1e-6) << parameterNames[i];
    }
    EXPECT_EQ (track.player["Stop Time"].getText (0, 100), "20 ms");
    EXPECT_EQ (track.player["Stop Time"].getText (1, 100), "8.00 s");
}

TEST (Project, AShownValueCanBeTypedBackIn)
{
    const Track track;
    for (const auto& name : parameterNames)
    {
        for (const auto value : { 0.0f, 0.05f, 0.5f, 1.0f })
        {
            const auto& parameter = track.player[name];
            const auto text = parameter.getText (value, 100);
            EXPECT_EQ (parameter.getText (parameter.getValueForText (text), 100), text) << name;
        }
    }
}

TEST (Project, EveryParameterSurvivesSavingAndInstancesKeepTheirOwn)
{
    Track saved, other;
    const auto defaults = GetTexts (other);
    for (const auto& name : parameterNames)
    {
        auto& parameter = saved.player[name];
        parameter.setValue (parameter.isDiscrete() ? 1 - parameter.getValue() : 0.625f);
    }
    saved.Play (0.1);
    EXPECT_LT (other.Play (0.1).GetChange (0, 0.1), 1e-6);
    EXPECT_EQ (GetTexts (other), defaults);

    juce::MemoryBlock project;
    saved.plugin->getStateInformation (project);

    Track reloaded;
    reloaded.plugin->setStateInformation (project.getData(), int (project.getSize()));
    EXPECT_EQ (GetTexts (reloaded), GetTexts (saved));
    reloaded.Play (0.1);
    for (const auto& name : parameterNames)
    {
        EXPECT_NEAR (reloaded.player[name].getValue(), saved.player[name].getValue(), 1e-6) << name;
        EXPECT_NE (reloaded.player[name].getValue(), other.player[name].getValue()) << name;
    }
}

TEST (Project, TheFactoryPresetsAreTheHostsPrograms)
{
    Track track;
    ASSERT_EQ (track.plugin->getNumPrograms(), 3);
    EXPECT_EQ (track.plugin->getProgramName (0), "01 Turntable Brake");

    track.plugin->setCurrentProgram (1);
    EXPECT_TRUE (RunMessagesUntil ([&] { return track.Play (0.01), GetTexts (track).contains ("Stop Time 120 ms"); }));

    track.player["Active"].setValue (1);
    const auto tone = track.Play (0.3);
    EXPECT_GT (tone.GetPeak (0.04, 0.08), 0.4);
    EXPECT_EQ (tone.GetPeak (0.15, 0.3), 0);
}

TEST (Project, AStoppedTapeStopsAgainAfterEveryReloadAndActivation)
{
    const auto expectAStop = [] (Track& track, const char* occasion)
    {
        const auto tone = track.Play (1);
        EXPECT_NEAR (tone.GetPitch (0.35), 220, 10) << occasion;
        EXPECT_EQ (tone.GetPeak (0.75, 1), 0) << occasion;
    };

    Track track, reloaded;
    for (auto* const each : { &track, &reloaded })
    {
        each->player.transport.playing = true;
        each->Play (0.1);
    }

    track.player["Active"].setValue (1);
    expectAStop (track, "at first");

    RestoreState (*reloaded.plugin, SaveState (*track.plugin));
    expectAStop (reloaded, "reloaded");

    // A host that stands may do so at each of its stops: a brake would let the live sound through.
    track.player.transport.playing = false;
    for (const auto rateInBetween : { Track::rate, 96000.0 })
    {
        for (const auto rate : { rateInBetween, Track::rate })
        {
            track.plugin->releaseResources();
            track.plugin->prepareToPlay (rate, 512);
        }
        EXPECT_EQ (track.Play (1).GetPeak (0, 1), 0);
    }

    // A wave editor applies the effect to a sound, each time from its first frame. Some say that they play.
    track.player.transport.knowsSong = false;
    for (const auto saysItPlays : { false, true, true })
    {
        track.player.transport.playing = saysItPlays;
        track.plugin->releaseResources();
        track.plugin->prepareToPlay (Track::rate, 512);
        expectAStop (track, "without a song");
    }
}

TEST (Project, NothingAllocatesOrWaitsWhileEveryParameterMoves)
{
    Track track;
    track.Play (0.1);
    auto sound = MakeSine (2, Track::rate, 4);
    const auto parameters = track.plugin->getParameters();
    juce::Random random (1);

    const RealtimeProbe probe;
    for (int start = 0; start < sound.getNumSamples(); start += 480)
    {
        parameters[random.nextInt (parameterNames.size())]->setValue (random.nextFloat());
        track.player.Play (sound, start, start + 480);
    }
    EXPECT_EQ (probe.GetAllocations(), 0);
    EXPECT_EQ (probe.GetWaits(), 0);
}

TEST (Project, ABrokenStateLeavesTheSoundAndIsSavedAgain)
{
    const auto whole = SaveState (*Track().plugin);
    const std::string states[] = { whole.substr (0, 5), whole.substr (0, 200), "a state of some other product",
                                   MakeState (R"({ "path": "@Other" })"), MakeState (std::string (200000, '[')) };

    for (const auto& state : states)
    {
        Track track;
        RestoreState (*track.plugin, state);
        EXPECT_LT (track.Play (0.1).GetChange (0, 0.1), 1e-6) << state.substr (0, 30);
        EXPECT_EQ (SaveState (*track.plugin).rfind (state, 0), 0u) << state.substr (0, 30);
    }
}

// Behind the patch lies what JUCE adds: the host's bypass, and how long that part is.
TEST (Project, AStateWhoseEndIsDamagedStillBringsItsPatch)
{
    Track track;
    auto& stopTime = track.player["Stop Time"];
    const auto before = stopTime.getValue();
    const auto state = SaveState (*track.plugin);

    for (auto place = state.find ("JUCEPrivateData"); place < state.size(); ++place)
    {
        auto damaged = state;
        damaged[place] = '\4';
        stopTime.setValue (1);
        RestoreState (*track.plugin, damaged);
        EXPECT_EQ (stopTime.getValue(), before) << state.size() - place;
    }
}

TEST (Project, ValuesOutOfRangeInAStateAreHeldToTheRange)
{
    for (const auto wild : { 37.0, -5.0 })
    {
        Track track;
        const auto patch = SavePatch (*track.plugin);
        for (auto* values : { patch["parameters"].getArray(), patch["fxs"]["a"][0]["parameters"].getArray() })
            values->fill (wild);
        RestorePatch (*track.plugin, patch);

        for (const auto& name : parameterNames)
            EXPECT_EQ (track.player[name].getValue(), wild > 0 ? 1 : 0) << name;
        EXPECT_LE (track.Play (0.2).GetPeak (0, 0.2), 2);
    }
}

TEST (Project, WithoutUsableContentTheSoundGoesOnAndTheStateIsKept)
{
    const auto state = SaveState (*Track().plugin);
    const auto patch = state.substr (8, state.rfind ('}', state.find ("PRESETNAME")) - 7);

    const std::function<void (juce::File)> damages[] = {
        [] (juce::File archive) { archive.getParentDirectory().deleteRecursively(); },
        [] (juce::File archive) { archive.deleteFile(); },
        [] (juce::File archive)
        {
            archive.deleteFile(); // a folder of that name serves as well
            const auto description = archive.getChildFile ("pluginDescription.json");
            description.create();
            description.replaceWithText (R"({ "name": "Some Synth", "vstid": "SYNT" })");
        },
        [] (juce::File archive) { archive.replaceWithText ("not an archive"); },
        [] (juce::File archive) { std::filesystem::resize_file (archive.getFullPathName().toStdString(), 500); },
    };

    for (const auto& damage : damages)
    {
        const ScratchFolder folder;
        const auto copy = juce::File (folder.GetPath()).getChildFile (bundle.getFileName());
        ASSERT_TRUE (bundle.copyDirectoryTo (copy));
        damage (copy.getChildFile ("Contents/Resources/Spindra II/Content/data.vtoz"));

        Track track (copy);
        RestoreState (*track.plugin, state);
        EXPECT_EQ (track.Play (0.1).GetChange (0, 0.1), 0);
        EXPECT_NE (SaveState (*track.plugin).find (patch), std::string::npos);
    }
}
