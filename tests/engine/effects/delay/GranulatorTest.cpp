#include "engine/content/Base64.h"
#include "engine/effects/EffectCases.h"
#include "tools/support/TypeRig.h"

#include <thread>

using namespace Vto;

namespace
{
constexpr int rate = 48000, grainFrames = 2640;
constexpr char const* saving = R"({"saveFrozenBuffer":true})";

void trigger (TypeBench& bench, VtoPlugin& granulator)
{
    bench.set (granulator, "Trigger", 0);
    bench.set (granulator, "Trigger", 1);
}

Signal savedSide (picojson::value const& state, char const* key = "leftFrozenBuffer")
{
    auto const bytes = base64Decode (Ostrak::getMemberOr<std::string> (state, key, {}));
    Signal samples (bytes.size() / sizeof (float));
    std::copy_n (bytes.data(), samples.size() * sizeof (float), reinterpret_cast<char*> (samples.data()));
    return samples;
}

/** The members of a frozen program. */
std::string frozenProgram (Signal const& left, Signal const& right, std::string const& glitchPoint)
{
    auto const encode = [] (Signal const& side)
    { return base64Encode (reinterpret_cast<char const*> (side.data()), side.size() * sizeof (float)); };

    return fmt::format (
        R"({{"pluginSettings":{},"leftFrozenBuffer":"{}","rightFrozenBuffer":"{}","frozenGlitchPoint":{}}})", saving,
        encode (left), encode (right), glitchPoint);
}

TEST (Granulator, ATriggerPlaysOneGrainAtItsPitchLevelAndPan)
{
    struct Case
    {
        decltype (EffectSetup::values) values;
        double hz, left, right;
    };

    for (auto const& c : { Case { {}, 1000, 0.6875, 0.6875 },
                           { { { "Pitch", 1 }, { "Fine", 1 }, { "Pan", 0 } }, 2058.6, 1, 0 },
                           { { { "Pitch", 0 }, { "Reverse", 1 }, { "Pan", 1 }, { "Level", 0.5f } }, 500, 0, 0.2575 } })
    {
        Ostrak::globalRandomState = 568731; // its draws make the grain wait for 21078 / 65536 of its length
        TypeBench bench (rate);
        auto& granulator = EffectSetup { "@Granulator", "", c.values }.addTo (bench);
        EXPECT_EQ (peakOf (bench.render (sine (1000.0 / rate, rate, 0.05f))), 0);

        trigger (bench, granulator);
        auto left = sine (1000.0 / rate, rate / 4, 0.05f), right = left;
        bench.render (left, right);
        auto const& heard = c.left > 0 ? left : right;

        EXPECT_NEAR (peakOf (left) / 0.05, c.left, 0.01);
        EXPECT_NEAR (peakOf (right) / 0.05, c.right, 0.01);
        EXPECT_EQ (peakOf (slice (heard, 0, 849)) + peakOf (slice (heard, 849 + grainFrames)), 0);
        EXPECT_NEAR (frequencyOf (slice (heard, 900, 800 + grainFrames)) * rate, c.hz, 2);
    }
}

TEST (Granulator, AGrainPlaysTheNewestSoundForwardsOrBackwards)
{
    for (bool const reverse : { false, true })
    {
        Ostrak::globalRandomState = 568731;
        TypeBench bench (rate);
        auto& granulator = EffectSetup { "@Granulator", "", { { "Range", 0 }, { "Reverse", reverse } } }.addTo (bench);
        bench.render (impulse (5000, 4000, 0.1f));
        trigger (bench, granulator);
        EXPECT_EQ (loudestFrame (bench.render (silence (5000))), 849 + (reverse ? 1000 : grainFrames - 1000));
    }
}

TEST (Granulator, AtTheLimitANewGrainIsDroppedOrStealsAnOldOne)
{
    struct Case
    {
        int limit;
        float steal;
        int heard; // of eight
    };

    for (auto const& c : { Case { 16, 0, 8 }, { 3, 0, 3 }, { 3, 1, 7 }, { 0, 0, 0 }, { -1, 1, 7 } })
    {
        TypeBench bench (rate);
        auto& granulator = EffectSetup {
            "@Granulator",
            fmt::format (R"({{"maxGrains":{}}})", c.limit),
            { { "Simult", 1 }, { "Steal", c.steal }, { "Range", 0 }, { "Pan", 0 } }
        }.addTo (bench);

        // Every grain that plays to its middle holds this click.
        bench.render (impulse (5000, 5000 - grainFrames / 2, 0.01f));
        trigger (bench, granulator);
        auto const output = bench.render (silence (3 * grainFrames));
        double const clicks = std::accumulate (output.begin(), output.end(), 0.0,
                                               [] (double sum, float x) { return sum + std::max (x, 0.0f); });
        EXPECT_NEAR (clicks / 0.01, c.heard, 0.3) << c.limit << " " << c.steal;
    }
}

TEST (Granulator, GrainsPassTheHostedEffect)
{
    TypeBench bench (rate);
    auto& granulator = bench.add ("@Granulator");
    bench.set (*granulator.addEffect ("@Gain", {}), "Gain", 0);
    bench.render (noise (rate));
    trigger (bench, granulator);
    EXPECT_EQ (peakOf (bench.render (noise (rate / 4))), 0);
}

TEST (Granulator, AFrozenLoopIsSavedAndComesBackFromItsGlitchPoint)
{
    TypeRig rig ("@Granulator", saving);
    rig.setSampleRate (rate);
    rig.render (noise (rate, 0.5f));
    rig.render (noise (1000, 0.5f, 2), noise (1000, 0.5f, 3));
    EXPECT_THAT (savedSide (stateOf (rig.plugin())), testing::IsEmpty());

    rig.set ("Freeze", 1);
    rig.render (rate / 2);
    auto const before = stateOf (rig.plugin());
    EXPECT_EQ (before.get ("rightFrozenBuffer").to_str().size(), 256000u);
    EXPECT_EQ (before.get ("frozenGlitchPoint").to_str(), "1000");

    ASSERT_TRUE (rig.reload());
    rig.render (rate);
    auto const after = stateOf (rig.plugin());
    EXPECT_EQ (after.get ("frozenGlitchPoint").to_str(), "0");

    for (auto const* key : { "leftFrozenBuffer", "rightFrozenBuffer" })
    {
        auto expected = savedSide (before, key);
        std::rotate (expected.begin(), expected.begin() + 1000, expected.end());
        EXPECT_TRUE (savedSide (after, key) == expected);
    }

    rig.set ("Trigger", 1);
    EXPECT_GT (peakOf (rig.render (rate / 4)), 0.1);
}

TEST (Granulator, ALoadedLoopReachesAPlayingVoiceAtAnyRateAndOutlastsSilence)
{
    for (auto const& [perVoice, suspends] : { std::pair { false, false }, { false, true }, { true, true } })
    {
        TypeRig rig ("@Granulator", TypeRig::Setup { {}, perVoice });
        rig.plugin().setProgramState (json (frozenProgram ({ 1, 0 }, { 0, 0 }, "-3")), false);
        rig.set ("Freeze", 1);
        rig.setSampleRate (44100);

        if (suspends) // as a host does that prepares the plug-in after loading it
            rig.instrument.suspend();

        auto const loop = savedSide (stateOf (rig.plugin()));
        ASSERT_EQ (loop.size(), perVoice ? 2u : 44100u);
        EXPECT_EQ (loop.front(), 0);
        EXPECT_EQ (loop.back(), 1);
        EXPECT_NEAR (loop[loop.size() / 4], perVoice ? 0 : 0.5, 1e-4);
    }
}

TEST (Granulator, WhatItHeldBeforeItBeganAnewIsNeitherPlayedNorSaved)
{
    TypeRig rig ("@Granulator", saving);
    rig.setSampleRate (rate);
    rig.render (noise (2 * rate, 0.5f));
    rig.plugin().clearAllVoices();
    rig.render (1000);
    rig.set ("Freeze", 1);
    rig.set ("Trigger", 1);
    EXPECT_EQ (peakOf (rig.render (rate / 2)), 0);

    auto const saved = savedSide (stateOf (rig.plugin()));
    EXPECT_EQ (saved.size(), (size_t) rate);
    EXPECT_EQ (peakOf (saved), 0);
}

TEST (GranulatorThreads, SavingNeverInterruptsTheSound)
{
    TypeRig rig ("@Granulator", R"({"saveFrozenBuffer":true,"clearOnTransportStop":true})");
    rig.setSampleRate (rate);
    auto& granulator = rig.plugin();
    int const freeze = indexOf (granulator, "Freeze");
    rig.set ("Dry/Wet", 0);
    auto const undisturbed = constant (rig.settled (0.5f), 32);
    std::atomic<bool> done { false };
    int disturbed = 0;

    // The voice is also made to record and to clear itself while it is being saved.
    std::thread audio (
        [&]
        {
            for (int block = 0; ! done; ++block)
            {
                granulator.setParameter (freeze, block / 16 % 2 == 0 ? 1.0f : 0.0f);
                disturbed += rig.render (32, 0.5f) != undisturbed;

                if (block % 64 == 0)
                    granulator.transportStopped();
            }
        });

    for (int saves = 0; saves < 20;)
        saves += rig.instrument.getState (false).find ("leftFrozenBuffer") != std::string::npos;

    done = true;
    audio.join();
    EXPECT_EQ (disturbed, 0);
}

TEST (Granulator, ABrokenLoopIsSilence)
{
    for (auto const& right : { Signal {}, Signal { 1 }, Signal { NAN, INFINITY } })
    {
        TypeRig rig ("@Granulator");
        rig.plugin().setProgramState (json (frozenProgram ({ 1, 1 }, { 1, 1 }, "0")), false);
        rig.plugin().setProgramState (json (frozenProgram ({ NAN, NAN }, right, "1e30")), false);
        rig.set ("Freeze", 1);
        rig.render (rate);
        rig.set ("Trigger", 1);
        EXPECT_EQ (peakOf (rig.render (rate / 4)) + peakOf (rig.right), 0);
    }
}

TEST (Granulator, DrawsItsWindow)
{
    expectCurves (
        { { { "@Granulator", "", { { "Shape", 0 }, { "Sustain", 0 } } }, { 0, 0.25f, 1, 0.25f } },
          { { "@Granulator", "", { { "Shape", 0.5f }, { "Sustain", 0.25f } } }, { 0, 0.66445f, 1, 0.66445f } },
          { { "@Granulator", "", { { "Shape", 0.5f }, { "Sustain", 0 }, { "Skew", 1 } } },
            { 0, 0.875f, 0.5f, 0.125f } } });
}

TEST (Granulator, Texts)
{
    expectTexts ({ { { "@Granulator", R"({"maxDelayTime":5})" }, "Range", 1, "100 ms" },
                   { { "@Granulator" }, "Simult", 0.5f, "4.50" },
                   { { "@Granulator" }, "Length", 0.5f, "55 ms" },
                   { { "@Granulator" }, "Pitch", 0.25f, "-6" },
                   { { "@Granulator" }, "Level", 0, "-40.0 dB" } });
}
} // namespace
