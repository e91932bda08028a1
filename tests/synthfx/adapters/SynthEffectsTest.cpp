#include "engine/TypeBench.h"
#include "synthfx/dsp/Generators.h"
#include "tools/support/ModuleBench.h"
#include "tools/support/TypeRig.h"

using namespace Vto;
namespace library = Belvik::Qz4M;

namespace
{
constexpr int rate = 48000;

TEST (SynthEffects, GiveTheSamplesOfTheirModules)
{
    library::bench::Sound const input { noise (rate / 4, 0.5f, 1), noise (rate / 4, 0.5f, 2) };
    int parameters = 0;

    for (auto const& entry : library::getCatalogue())
    {
        auto alone = input, adapted = input;

        library::seedRandom (1);
        library::bench::Rig rig (entry.name);

        for (int slot = 0; slot < rig.module->getCount (1); ++slot)
            rig.module->setParameter (slot, rig.module->getDescriptor (slot)->defaultValue);

        rig.module->prepare (&rig.context);

        for (int at = 0; at < rate / 4; at += 128)
            rig.process (alone, at, std::min (128, rate / 4 - at));

        library::seedRandom (1);
        TypeBench bench (rate);
        bench.shell.tempoChanged = false;
        parameters += bench.add (std::string ("@Qz4") + entry.name).getNumParameters();
        bench.render (adapted.left, adapted.right);

        EXPECT_EQ (peakOf (difference (alone.left, adapted.left)), 0) << entry.name;
        EXPECT_EQ (peakOf (difference (alone.right, adapted.right)), 0) << entry.name;
    }

    EXPECT_GE (parameters, 1401); // patches may name any of them
}

TEST (SynthEffects, ShowTheirSlotsAsTheModuleHasThemNow)
{
    TypeBench bench (rate);
    auto& chorus = bench.add ("@Qz4JunoChorus");
    EXPECT_EQ (chorus.getParameterName (5), "Chorus I");
    EXPECT_EQ (chorus.getParameterKind (5), 2);
    EXPECT_EQ (chorus.getParameterName (8), "Chorus Dry/Wet Mix");
    EXPECT_EQ (chorus.getParameterRange (8), std::pair (0.0f, 100.0f));
    EXPECT_EQ (chorus.getNormalizedParameterValue (8, 25), 0.25f);
    EXPECT_EQ (chorus.getParameterValueFromText (8, "nonsense"), chorus.getParameter (8));
    EXPECT_EQ (bench.add ("@Qz4Compressor").getParameterName (16), "Adapt Rate"); // an internal slot
    EXPECT_EQ (bench.add ("@Qz4DiffuserDelay").getName(), "DiffusorDelay");

    auto& talkBox = bench.add ("@Qz4TalkBox");
    EXPECT_THAT (textOf (talkBox, "LFO Rate", 1), testing::EndsWith ("Hz"));
    bench.set (talkBox, "LFO Sync", 1);
    EXPECT_THAT (textOf (talkBox, "LFO Rate", 1), testing::StartsWith ("16"));
}

TEST (SynthEffects, IgnoreValuesBeyondTheirSlots)
{
    for (auto const& entry : library::getCatalogue())
    {
        TypeBench bench (rate);
        auto& effect = bench.add (std::string ("@Qz4") + entry.name);
        picojson::array const values (128, picojson::value (0.4));
        effect.setProgramState (picojson::value (picojson::object { { "parameters", picojson::value (values) } }),
                                false);
        EXPECT_TRUE (isFinite (bench.render (noise (512)))) << entry.name;
    }
}

TEST (SynthEffects, AreEmptiedByTheTransportOnlyWhenAskedTo)
{
    for (bool const asked : { false, true })
    {
        TypeBench bench (rate);
        bench.add ("@Qz4Delay", asked ? R"({"clearOnTransportStop":true})" : R"({"clearOnTransportStop":1})");
        bench.startTransport();
        bench.render (noise (rate));
        bench.stopTransport();
        EXPECT_EQ (peakOf (bench.render (silence (rate))) == 0, asked);
    }
}

TEST (SynthEffects, CatchUpWithATempoThatChangedWhileTheyGotNoTicks)
{
    auto const echoAt = [] (double bpm)
    {
        TypeBench bench (rate);
        bench.add ("@Qz4Delay");
        bench.setTempo (bpm);
        bench.shell.tempoChanged = false;
        bench.render (silence (4 * rate));
        return 100 + loudestFrame (slice (bench.render (impulse (2 * rate)), 100));
    };

    EXPECT_NEAR (echoAt (120), rate / 2, 4);
    EXPECT_NEAR (echoAt (60), rate, 4);
}

TEST (SynthEffects, TakeTheirPhaseFromTheHostsPositionAlsoAfterAJump)
{
    auto const levelsFrom = [] (double beat, int framesBefore)
    {
        TypeBench bench (rate);
        bench.add ("@Qz4Pumper");
        bench.startTransport();
        bench.render (constant (0.5f, framesBefore));
        bench.time.ppqPos = beat;
        bench.time.barStartPos = 4 * std::floor (beat / 4);
        return slice (bench.render (constant (0.5f, 2 * rate), 100), rate);
    };

    auto const onTheBeat = levelsFrom (0, 0);
    EXPECT_LT (peakOf (difference (levelsFrom (16, 7777), onTheBeat)), 0.02f);
    EXPECT_GT (peakOf (difference (levelsFrom (16.4, 7777), onTheBeat)), 0.1f);
}

// Whatever the song does. Only the bars begin glides of their own.
TEST (SynthEffects, FollowAKnobInAStraightLineFromTickToTick)
{
    constexpr int ticks = 2000;
    TypeRig rig ("@Qz4ParametricEQ");
    auto& effect = rig.plugin();
    int const output = indexOf (effect, "Output"), length = TypeRig::tick;
    auto const bar = [&rig] { return (int) std::floor (rig.time.ppqPos / 4); };

    rig.time.ppqPos = 37.37;
    rig.time.barStartPos = 36;
    rig.render (77, 0.5f); // ticks begin anew with the transport
    rig.startTransport();
    rig.render (100 * length, 0.5f);
    int const firstBar = bar();
    int bends = 0;

    for (int tick = 0; tick < ticks; ++tick)
    {
        rig.setTempo (131 + 0.01 * std::max (tick - ticks / 2, 0));
        effect.setParameter (output, tick % 2 == 0 ? 0.2f : 0.8f);
        auto const& line = rig.render (length, 0.5f);

        for (int i : { length / 4, length / 2, 3 * length / 4 })
            if (std::abs (line[i] - Vto::mix (line.front(), line.back(), (float) i / (float) (length - 1))) > 1e-4f)
            {
                ++bends;
                break;
            }
    }

    EXPECT_LE (bends, bar() - firstBar);
}

// In synced cycles that do not fit into the bar, and so start anew with each.
TEST (SynthEffects, SoundTheSameAtEveryBufferSize)
{
    auto const play = [] (std::string const& id, int buffer)
    {
        library::seedRandom (1);
        TypeRig rig (id);

        for (int index = 0; index < rig.plugin().getNumParameters(); ++index)
        {
            auto const name = rig.plugin().getParameterName (index);

            if (name.find ("Sync") != std::string::npos)
                rig.plugin().setParameter (index, 1);
            else if (name.find ("Rate") != std::string::npos)
                rig.plugin().setParameter (index, 0.45f);
        }

        rig.time.timeSigNumerator = 3;
        rig.setTempo (97);
        rig.startTransport();
        auto const input = noise (4 * rate, 0.3f);
        Signal output;

        for (int at = 0; at < 4 * rate; at += buffer)
        {
            auto const& block = rig.render (slice (input, at, std::min (at + buffer, 4 * rate)));
            output.insert (output.end(), block.begin(), block.end());
        }

        return slice (output, rate / 2); // once the instrument has faded in
    };

    for (auto const& entry : library::getCatalogue())
    {
        auto const id = std::string ("@Qz4") + entry.name;
        auto const expected = play (id, 4096);

        for (int const buffer : { 64, 441 })
            EXPECT_LT (peakOf (difference (play (id, buffer), expected)), 1.0e-5f) << id << " at " << buffer;
    }
}
} // namespace
