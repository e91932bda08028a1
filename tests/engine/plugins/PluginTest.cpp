// The plug-in base: parameters, voices, bypass, state, presets and identity.
#include "engine/plugins/Probes.h"
#include "engine/plugins/Tap.h"
#include "tools/support/ScratchFolder.h"

using namespace Vto;
using testing::ElementsAre;

namespace
{
struct Plugin : testing::Test
{
    void SetUp() override { heardAtStart = probe.takeHeard(); }

    Signal parameters()
    {
        Signal values;
        for (int i = 0; i < probe.getNumParameters(); ++i)
            values.push_back (probe.getParameter (i));
        return values;
    }

    TypeBench bench;
    ProbeEffect& probe = addProbe (bench);
    std::string heardAtStart;
};

TEST_F (Plugin, RowsAnswerForTheirParameters)
{
    EXPECT_EQ (textOf (probe, "Bypass", 0), "ON");
    EXPECT_EQ (textOf (probe, "Second", 0.25f), "-50 %");
    EXPECT_EQ (probe.getParameterKind (VtoPlugin::tempoSync), 2);
    EXPECT_EQ (probe.getParameterValueFromText (ProbeEffect::first, "6 st"), 0.75f);
    EXPECT_EQ (probe.getParameterName (99), "");
}

TEST_F (Plugin, AVoiceHearsEverythingAtItsStartAndThenOnlyChanges)
{
    EXPECT_EQ (heardAtStart, "prepare 0 1 2 3 4 5 6 clear ");

    probe.setParameter (ProbeEffect::second, 37);
    probe.setParameter (ProbeEffect::first, 0.25f); // as before
    probe.setParameter (VtoEffect::dryWet, NAN);
    probe.setParameter (VtoPlugin::tempoSync, 1);
    EXPECT_EQ (probe.takeHeard(), "");

    bench.tick (2);
    EXPECT_EQ (probe.takeHeard(), "sync 1 6 clear "); // nothing has sounded yet that could glide
    EXPECT_EQ (probe.getDisplayedParameterValue (ProbeEffect::second), 1);

    bench.render (silence (1));
    bench.set (probe, "Second", 0.5f);
    EXPECT_EQ (probe.takeHeard(), "6 ");

    bench.setSampleRate (96000);
    EXPECT_EQ (probe.takeHeard(), "prepare clear 0 1 2 3 4 5 6 clear ");

    probe.transportStarted();
    probe.setProgramState (json (R"({"pluginSettings":{"clearOnTransportStop":true}})"), false);
    probe.transportStopped();
    EXPECT_EQ (probe.takeHeard(), "prepare settings clear clear ");
}

TEST_F (Plugin, OnlyTheNewestOfManyVoicesIsDisplayed)
{
    probe.setProcessingLevel (0);
    probe.rebuildVoices (true, true);
    EXPECT_EQ (probe.voices.read()->getNumVoices(), 256u);

    auto* older = static_cast<VtoPlugin::VtoVoice*> (probe.startVoice (60, 100, 0, nullptr));
    auto* newer = static_cast<VtoPlugin::VtoVoice*> (probe.startVoice (64, 100, 0, nullptr));
    newer->setTargetValue (ProbeEffect::first, 0.5f);
    older->setTargetValue (ProbeEffect::first, 1);
    EXPECT_EQ (probe.getDisplayedParameterValue (ProbeEffect::first), 0.5f);
}

TEST_F (Plugin, ABypassFadesOutAndEndsInSilenceUnlessItIsCalledBack)
{
    auto const fade = (int) (0.02f * 44100);

    probe.setParameter (VtoPlugin::bypass, 0.5f);
    EXPECT_TRUE (probe.bypassed);
    EXPECT_EQ (probe.getParameter (VtoPlugin::bypass), 0);
    bench.render (constant (0, fade / 2));
    probe.setParameter (VtoPlugin::bypass, 1);
    bench.render (constant (0, fade));
    EXPECT_EQ (probe.takeHeard(), "0 0 ");

    probe.setParameter (VtoPlugin::bypass, 0);
    bench.render (constant (0, fade + 256));
    EXPECT_EQ (probe.takeHeard(), "0 clear ");

    // A program leaves the bypass alone, a full state doesn't.
    auto const state = json (R"({"uid":"Probe","parameters":[1]})");
    probe.setProgramState (state, false);
    EXPECT_TRUE (probe.bypassed);
    probe.setState (state);
    EXPECT_FALSE (probe.bypassed);
}

TEST_F (Plugin, ListsOfAnyAgeAndLengthLineUp)
{
    std::pair<char const*, Signal> const cases[] {
        { R"({"ncpp":2,"parameters":[1,1,0.125,0.5]})", { 1, 1, 0, 0.125f, 0.5f, 0.25f, 0.75f } },
        { R"({"ncpp":2,"parameters":[]})", { 1, 0, 0, 1, 0, 0.25f, 0.75f } },
        { R"({"ncpp":-9,"parameters":[1,0,37,-5,"-"]})", { 1, 0, 1, 0, 0, 0.25f, 0.75f } },
        { R"({"ncpp":9,"parameters":[1,0,0,0,0,0,0,1,1,1]})", { 1, 0, 0, 0, 0, 0, 0 } },
    };

    for (auto const& [program, expected] : cases)
    {
        EXPECT_TRUE (probe.setProgramState (json (program), false));
        EXPECT_EQ (parameters(), expected) << program;
        EXPECT_EQ (probe.voices.read()->getNumActiveVoices(), 1u);
    }
}

TEST (PluginSettings, AbsentForeignAndForcedValues)
{
    struct Case
    {
        char const *product, *program;
        int64_t count;
        float level;
        bool tuned;
    };
    auto const* forcing = R"({"overrideSettings":{"@Probe":{"level":1}}})";

    for (auto const& c : { Case { "{}", R"({"pluginSettings":{"count":4.9,"level":2,"tuned":false}})", 4, 2, false },
                           Case { "{}", R"({"pluginSettings":{"count":"4","level":[],"tuned":0}})", 7, 0.5f, true },
                           Case { "{}", "{}", 3, 0.5f, false },
                           Case { forcing, R"({"pluginSettings":{"count":4,"level":2}})", 4, 1, true },
                           Case { forcing, "{}", 7, 1, true } })
    {
        TypeBench bench (44100, c.product);
        auto& probe = addProbe (bench);
        probe.setProgramState (json (c.program), false);
        EXPECT_EQ (std::tuple (probe.settings.count, probe.settings.level, probe.settings.tuned),
                   std::tuple (c.count, c.level, c.tuned))
            << c.program;
    }
}

TEST_F (Plugin, AFullStateComesBackWholeAndARefusedOneLeavesTheSound)
{
    std::vector<std::string> warnings;
    bench.subscriptions.add (bench.hub.panelUpdateRequired, [&] (auto& name) { warnings.push_back (name); });

    auto state = json (R"({"uid":"Mine","path":"@Probe","pluginName":"Probe","instanceName":"Name","programName":"P",
        "parameters":[1.0,0.0,0.0,0.5,0.0,1.0,0.0],"panelVersion":2,"currentPresetParameters":4,"stash":"notes",
        "isSealed":true,"processingLevel":2,"pluginSettings":{"count":9,"level":0.25,"tuned":false,"label":"x",
        "clearOnTransportStart":true,"clearOnTransportStop":false}})");
    EXPECT_TRUE (probe.setState (state));
    EXPECT_EQ (stateOf (probe), state);
    EXPECT_EQ (bench.instrument.findPlugin ("Mine"), &probe);

    EXPECT_FALSE (probe.setState (json (R"({"parameters":[1,1,1,1]})")));
    EXPECT_FALSE (probe.setProgramState (json ("[]"), false));
    EXPECT_EQ (probe.getParameter (VtoEffect::dryWet), 0.5f);
    EXPECT_EQ (probe.settings.count, 9);

    probe.setProgramState (json (R"({"panelVersion":3})"), false);
    EXPECT_THAT (warnings, ElementsAre ("Probe"));
}

TEST_F (Plugin, LoadsPresetsOfBothKinds)
{
    probe.loadFactoryPreset (2);
    EXPECT_EQ (probe.getProgramName(), "Factory");
    EXPECT_EQ (probe.getParameter (VtoEffect::dryWet), 0.5f);

    ScratchFolder content;
    for (auto const* name : { "b.json", "A.json", "sub/c.json", "sub/c 1.5.json", "notes.txt" })
        content.Write (std::string ("panelPresets/@Probe/Drums/") + name,
                       R"({"programName":")" + std::string (name) + "\"}");

    auto const files = newFileSystem (content.GetPath());
    EXPECT_THAT (probe.getPanelPresetsFromFilesystem ("Drums", files.get()),
                 ElementsAre ("A", "b", "sub/c", "sub/c 1.5"));

    probe.loadPanelPreset ("sub/c 1.5", files.get());
    EXPECT_EQ (probe.getProgramName(), "sub/c 1.5.json");

    probe.loadPanelPreset ("sub/c.old", files.get());
    probe.loadPanelPreset ("missing", files.get());
    EXPECT_EQ (probe.getProgramName(), "sub/c.json");
}

TEST_F (Plugin, AHostedEffectPlaysIsSavedAndLeavesNothingBehind)
{
    EXPECT_EQ (bench.add ("@Gain").addEffect ("@Gain", {}), nullptr);

    probe.addEffect ("@TapeStop", {});
    auto* hosted = probe.addEffect ("@Gain", {});
    auto const uid = hosted->getUid();
    bench.set (*hosted, "Gain", 0.25f);
    EXPECT_EQ (bench.render (constant (1, 4096)).back(), 0.5f);

    probe.setState (stateOf (probe));
    EXPECT_EQ (bench.render (constant (1, 1)).back(), 0.5f);

    bench.instrument.deletePlugin (uid);
    EXPECT_EQ (bench.render (constant (1, 1)).back(), 1);
    EXPECT_EQ (bench.instrument.plugins.items.size(), 2u);

    // With its host it goes, too, and is announced while it can still be found.
    probe.addEffect ("@Gain", {});
    int found = 0;
    bench.subscriptions.add (bench.hub.pluginRemoved,
                             [&] (Uid gone) { found += bench.instrument.findPlugin (gone) != nullptr; });
    bench.instrument.deletePlugin (probe.getUid());
    EXPECT_EQ (found, 2);
    EXPECT_EQ (bench.instrument.plugins.items.size(), 1u);
}

TEST_F (Plugin, AHostedEffectFromAGlobalProgramStillHasAVoiceForEachNote)
{
    probe.addEffect ("@Gain", {});
    auto const program = stateOf (probe);

    probe.setProcessingLevel (0);
    probe.setProgramState (program, false);
    probe.rebuildVoices (true, true);
    EXPECT_EQ (probe.feedbackPlugin->voices.read()->getNumVoices(), 256u);
}

TEST_F (Plugin, ADeferredTaskRunsAtEachEditorTickUntilThePluginStops)
{
    struct Streamer : VtoEffect
    {
        using VtoEffect::VtoEffect;
        Ostrak::IVoiceManager* createVoiceManager() override { return nullptr; }
        void runDeferredTask() override { ++runs; }
        int runs = 0;
    } streamer (&bench.instrument, "Streamer", typeInfo ("@Sampler"));

    streamer.start();
    streamer.start();
    bench.hub.editorTick.fire();
    streamer.stop();
    bench.hub.editorTick.fire();
    EXPECT_EQ (streamer.runs, 1);
}

TEST_F (Plugin, ACopiedStateGetsUidsOfItsOwn)
{
    bench.instrument.cloneCounter = 4;
    auto state = json (R"({"self":"A","mainEnv":"B","fxs":[{"uid":"A"},{"uid":"B","path":"","bus":"_3_C"},
        {"uid":"_3_C","path":"","bus":"Outside"},{"uid":"_3"}]})");
    probe.updateUids (state);

    EXPECT_EQ (state,
               json (R"({"self":"A","mainEnv":"_5_B","fxs":[{"uid":"Probe"},{"uid":"_5_B","path":"","bus":"_5_C"},
        {"uid":"_5_C","path":"","bus":"Outside"},{"uid":"_5__3"}]})"));
}

TEST_F (Plugin, UidsStayUniqueAndRenamesAreAnnounced)
{
    EXPECT_EQ (addProbe (bench).getUid(), "Probe_");
    EXPECT_FALSE (probe.changeUid ("Probe_"));

    std::string renamed;
    bench.subscriptions.add (bench.hub.pluginUidChanged, [&] (Uid, Uid now) { renamed += now; });
    auto* hosted = probe.addEffect ("@Gain", {});
    hosted->instanceName = "[$]Loop";
    probe.setInstrument (&bench.instrument);

    EXPECT_EQ (renamed, "ProbeLoop");
    EXPECT_EQ (bench.instrument.findPlugin ("ProbeLoop"), hosted);
}

/** Doubles its input, in blocks. */
struct BlockEffect : ProbeEffect
{
    struct Voice : BlockVoice
    {
        explicit Voice (BlockEffect* e) : BlockVoice (e) { delayDrySignal = e->getUid() == "Aligned"; }
        void prepare() override { setBlockLength (1000); }

        bool processBlock (float** in, float** out, int frames) override
        {
            forEachFrame (in, out, 0, frames, [] (Stereo x) { return x * 2; });
            return true;
        }
    };

    using ProbeEffect::ProbeEffect;
    Ostrak::IVoiceManager* createVoiceManager() override { return makeVoices<Voice> (this); }
};

TEST (EffectVoices, ABlockVoiceIsOneBlockLateWithOrWithoutItsDrySignal)
{
    for (auto const& [uid, now, late] : { std::tuple ("Live", 0.5f, 1.0f), std::tuple ("Aligned", 0.0f, 1.5f) })
    {
        TypeBench bench;
        bench.set (addProbe<BlockEffect> (bench, uid), "Dry/Wet", 0.5f);

        Signal impulse (2000), expected (2000);
        impulse[3] = 1;
        expected[3] = now;
        expected[3 + 512] = late;
        EXPECT_EQ (bench.render (impulse, 37), expected) << uid;
    }
}

struct MutingEffect : ProbeEffect
{
    struct Voice : DryWetVoice
    {
        explicit Voice (MutingEffect* e) : DryWetVoice (e, e->smoothingMs) {}

        bool process (float** in, float** out, int offset, int frames) override
        {
            mixFrames (in, out, offset, frames, wet(), [] (Stereo) { return Stereo (0); });
            return true;
        }
    };

    using ProbeEffect::ProbeEffect;
    Ostrak::IVoiceManager* createVoiceManager() override { return makeVoices<Voice> (this); }
    float smoothingMs = 50;
};

TEST (EffectVoices, DryWetStartsSettledAndThenGlides)
{
    TypeBench bench (48000);
    auto& effect = addProbe<MutingEffect> (bench);
    EXPECT_EQ (bench.render (constant (1, 1)).back(), 0);

    bench.set (effect, "Dry/Wet", 0);
    auto const output = bench.render (constant (1, 2600));
    EXPECT_NEAR (output[63], 1 - 0.846, 1e-3);
    EXPECT_EQ (output.back(), 1);
}

TEST (EffectVoices, ATapIsHeardAtOnceAfterItHasRunAndElseOneControlPeriodLate)
{
    constexpr int period = 8;

    for (bool const readerFirst : { false, true })
    {
        Tap<float> tap (period, -1);
        TapReader<float> reader;
        int64_t now = 100;
        Signal heard;

        auto const write = [&] (int frames)
        {
            for (int64_t i = now; i < now + frames; ++i)
                tap.write (i, (float) i);
        };
        auto const read = [&] (int frames)
        {
            for (int64_t first = reader.locate (tap, now, frames), i = first; i < first + frames; ++i)
                heard.push_back (tap.at (i));
        };

        for (int const frames : { 5, 8, 1, 2 })
        {
            readerFirst ? read (frames) : write (frames);
            readerFirst ? write (frames) : read (frames);
            now += frames;
        }

        read (period); // the tap has stopped
        auto expected = readerFirst ? constant (-1, period) : Signal();
        auto const written = frameNumbers (100, 16);
        expected.insert (expected.end(), written.begin(), written.end());
        expected.resize (heard.size(), -1);
        EXPECT_EQ (heard, expected) << readerFirst;
    }
}
} // namespace
