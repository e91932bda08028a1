// Equalisers, dynamics, drive and stereo effects.

#include "tools/support/ModuleBench.h"

#include <gtest/gtest.h>

using namespace Belvik::Qz4M;
using namespace bench;

TEST (ToneAndLevel, SlotCountsAreThoseThatPresetsRelyOn)
{
    const std::tuple<const char*, int, int> cases[] {
        { "AmpSimulator", 11, 23 }, { "Compressor", 9, 12 },     { "Decimator", 16, 17 },    { "DeEsser", 4, 4 },
        { "DiodeClip", 8, 8 },      { "Distortion", 9, 9 },      { "Dyn3Compressor", 7, 7 }, { "Enhancer", 7, 7 },
        { "Expander", 6, 6 },       { "FuzzWah", 18, 18 },       { "Gate", 8, 8 },           { "Glorn", 2, 2 },
        { "GraphicEQ", 11, 11 },    { "HarmonicEQ", 4, 4 },      { "KillEQ", 10, 10 },       { "Maximizer", 6, 6 },
        { "NoiseGate", 7, 7 },      { "ParametricEQ", 25, 25 },  { "Pumper", 7, 7 },         { "SafetyLimiter", 2, 2 },
        { "StereoPanTrim", 8, 8 },  { "StereoWidth", 7, 7 },     { "ThreeBandEQ", 8, 9 },    { "Transient", 5, 11 },
        { "TubeDrive", 4, 4 },      { "VintageFilter", 11, 11 }, { "Vinyl", 11, 11 },
    };

    for (const auto& [name, parameters, slots] : cases)
    {
        const auto module = createModule (name, nullptr, nullptr);
        EXPECT_EQ (module->getCount (0), parameters) << name;
        EXPECT_EQ (module->getCount (1), slots) << name;
    }
}

TEST (ToneAndLevel, NeutralDefaultsPassTheSignal)
{
    const Sound input { noise (4096, 0.9f, 1), noise (4096, 0.9f, 2) };

    for (const char* name : { "StereoPanTrim", "StereoWidth", "ParametricEQ", "Glorn", "GraphicEQ", "HarmonicEQ",
                              "ThreeBandEQ", "Enhancer", "Transient", "Decimator", "SafetyLimiter" })
    {
        const auto output = Rig (name).run (input);
        EXPECT_LT (peakOf (difference (output.left, input.left)), 1.0e-4f) << name;
        EXPECT_LT (peakOf (difference (output.right, input.right)), 1.0e-4f) << name;
    }
}

TEST (ToneAndLevel, SinesComeOutAtTheExpectedLevel)
{
    const struct
    {
        const char* name;
        Rig::Settings settings;
        double hertz;
        float level;
        double decibels, tolerance;
    } cases[] {
        { "KillEQ", {}, 50.0, 0.1f, 0.0, 0.01 },
        { "KillEQ", {}, 210.0, 0.1f, 0.0, 0.01 },
        { "KillEQ", {}, 2850.0, 0.1f, 0.0, 0.01 },
        { "KillEQ", {}, 10000.0, 0.1f, 0.0, 0.01 },
        { "KillEQ", { { "LowKill", 1.0f } }, 50.0, 0.1f, -100.0, 50.0 },
        { "KillEQ", { { "LowKill", 1.0f } }, 1000.0, 0.1f, 0.0, 0.01 },
        { "Glorn", { { "Low", 1.0f } }, 8.0, 0.1f, 15.0, 0.3 },
        { "Glorn", { { "High", 0.0f } }, 22000.0, 0.1f, -15.0, 0.3 },
        { "GraphicEQ", { { "1k", 1.0f } }, 1000.0, 0.1f, 15.0, 0.01 },
        { "HarmonicEQ", { { "Frequency", 1.0f }, { "Even", 0.0f }, { "Q", 1.0f } }, 2000.0, 0.1f, -15.0, 0.2 },
        { "ThreeBandEQ", { { "MidGain", 0.0f } }, 800.0, 0.1f, -15.0, 0.01 },
        { "ParametricEQ", { { "Mid2Gain", 1.0f } }, 800.0, 0.1f, 15.0, 0.01 },
        { "ParametricEQ", { { "Mid2Gain", 1.0f }, { "Mid2On", 0.0f } }, 800.0, 0.1f, 0.0, 0.01 },
        { "ParametricEQ", { { "LowCut", 1.0f } }, 100.0, 0.1f, -40.0, 0.1 },
        { "ParametricEQ", { { "LowType", 1.0f }, { "LowFreq", 1.0f }, { "LowGain", 1.0f } }, 100.0, 0.1f, -80.0, 0.1 },
        { "VintageFilter", { { "Fat", 0.0f } }, 100.0, 0.1f, 0.0, 0.1 },
        { "VintageFilter", { { "Fat", 0.0f }, { "Mode", 1.0f } }, 250.0, 0.1f, -80.0, 3.0 },
        { "DeEsser", {}, 200.0, 0.5f, 0.0, 0.01 },
        { "DeEsser", { { "Frequency", 0.0f } }, 12000.0, 1.0f, -9.0, 1.0 },
        { "Dyn3Compressor", { { "Low", 1.0f } }, 20.0, 1.0f, -20.0, 2.0 },
        { "Expander", {}, 1000.0, 0.0031623f, -18.0, 1.0 },
        { "Gate", {}, 1000.0, 0.012f, 0.0, 0.01 },
        { "NoiseGate", { { "Range", 0.25f } }, 1000.0, 0.008f, -20.0, 0.01 },
        { "Maximizer", { { "Threshold", 0.0f } }, 1000.0, 0.01f, 30.0, 0.01 },
        { "Maximizer", { { "Threshold", 0.0f }, { "Ceiling", 0.8f } }, 1000.0, 1.0f, -6.0, 0.05 },
        { "TubeDrive", {}, 1000.0, 0.001f, 4.5, 0.05 },
    };

    for (const auto& [name, settings, hertz, level, decibels, tolerance] : cases)
        EXPECT_NEAR (Rig (name, settings).responseAt (hertz, level), decibels, tolerance) << name << " at " << hertz;
}

TEST (Knobs, JumpWithoutAClick)
{
    const struct
    {
        const char *name, *knob;
        Rig::Settings others {};
    } cases[] {
        { "DiffuserDelay", "Delay" },
        { "DynamicDelay", "EnvMix" },
        { "StereoWidth", "Delay" },
        { "Vocoder", "CarMix" },
        { "VocalHarmonizer", "Vol1" },
        { "RotarySpeaker", "Width" },
        { "StereoReverb", "OutWidth" },
        { "StereoReverb", "Ambience" },
        { "StereoReverbSimplified", "Mode" },
        { "DattorroReverb", "StereoWidth" },
        { "EconomyReverb", "RevTime" },
        { "NonLinearReverb", "Shape" },
        { "AnimatedReverb", "CompRouting" },
        { "AnimatedReverb", "DelayRouting" },
        { "AnimatedReverb", "DelayCross" },
        { "Compressor", "Threshold" },
        { "Dyn3Compressor", "Low" },
        { "Maximizer", "LookAhead" },
        { "Distortion", "Mode", { { "Drive", 0.1f } } },
        { "VintageFilter", "Mode", { { "Resonance", 1.0f }, { "Cutoff", 0.5f } } },
        { "VintageFilter", "Cutoff" },
        { "FuzzWah", "WahOn" },
        { "FuzzWah", "WahFirst" },
        { "DiodeClip", "Threshold" },
        { "Decimator", "PostFilter", { { "Resonance", 1.0f }, { "Cutoff", 0.4f } } },
    };

    for (const auto& [name, knob, others] : cases)
    {
        Rig rig (name, others);
        rig.set (knob, 0.2f);
        Sound sound (sine (110.25, 2 * second, 0.5f)); // at a crest when the knob jumps

        for (int at = 0; at < 2 * second; at += blockSize)
        {
            if (at == second)
                rig.set (knob, 0.6f);

            rig.process (sound, at, blockSize);
        }

        for (const auto& side : { sound.left, sound.right })
            EXPECT_LT (signals::clickIn (slice (side, second / 2)), 0.01f) << name << " " << knob;
    }
}

TEST (KillEQ, MovesItsBandsWithoutATickInTheBass)
{
    for (const auto* frequency : { "LowFreq", "HighFreq" })
    {
        Rig rig ("KillEQ", { { "Low", 0.7f } });
        const auto tone = sine (55.0, second, 0.5f);
        rig.run (slice (tone, 0, second / 2));
        rig.set (frequency, 0.9f);
        EXPECT_LT (signals::clickIn (rig.run (slice (tone, second / 2)).left), 5.0e-4f) << frequency;
    }
}

TEST (Compressor, SettlesOnItsCurve)
{
    for (const auto& [ratio, input, expected] :
         { std::tuple { 1.0f, 1.0f, 0.1f }, { 0.75f, 1.0f, 0.1778f }, { 0.75f, 0.05f, 0.05f } })
        EXPECT_NEAR (
            Rig ("Compressor", { { "Knee", 0.0f }, { "Ratio", ratio } }).run (constant (input, second)).left.back(),
            expected, 1.0e-4f);
}

TEST (SafetyLimiter, LetsNothingExceedFullScale)
{
    auto input = noise (4096, 3.0f);
    input[1000] = 4.0f;
    const auto output = Rig ("SafetyLimiter").run (input).left;
    EXPECT_EQ (output[1000], 1.0f);
    EXPECT_EQ (peakOf (output), 1.0f);

    Rig rig ("SafetyLimiter");
    Sound inSmallBuffers (input);

    for (int at = 0; at < 4096; at += 32)
        rig.process (inSmallBuffers, at, 32);

    EXPECT_EQ (inSmallBuffers.left, output);
}

TEST (SafetyLimiter, ClipsAnOnsetForItsAttackAndNoSteadyTone)
{
    const auto play = [] (float attack) {
        return Rig ("SafetyLimiter", { { "Attack", attack } }).run (sine (1000.0, second, 4.0f)).left;
    };
    const auto quick = play (0.0f), slow = play (1.0f);

    EXPECT_GT (rmsOf (slice (slow, 0, second / 200)), 1.2 * rmsOf (slice (quick, 0, second / 200)));
    EXPECT_LT (rmsOf (difference (slice (slow, second / 2), slice (quick, second / 2))), 0.01);
    EXPECT_EQ (peakOf (slow), 1.0f);
}

TEST (Gate, HoldsBetweenItsTwoLevelsAndClosesBelow)
{
    Rig rig ("Gate", { { "Release", 0.0f } });
    rig.run (sine (1000.0, second / 10, 0.1f));
    EXPECT_NEAR (rig.responseAt (1000.0, 0.007f), 0.0, 0.01);
    EXPECT_LT (rig.responseAt (1000.0, 0.004f), -100.0);
    EXPECT_LT (rig.responseAt (1000.0, 0.007f), -100.0);
}

TEST (Pumper, DucksOnTheHostsBeats)
{
    Rig rig ("Pumper");
    rig.context.songPosition = 0.5;
    const auto output = rig.run (constant (1.0f, second)).left;
    EXPECT_GT (output[11000], 0.99f);
    EXPECT_LT (output[12000 + 2000], 0.01f);
    EXPECT_LT (output[36000 + 2000], 0.01f);
}

TEST (Transient, LiftsTheOnsetOnly)
{
    const auto output = Rig ("Transient", { { "Attack", 1.0f } }).run (constant (0.1f, second / 4)).left;
    EXPECT_GT (peakOf (output), 0.2f);
    EXPECT_NEAR (output.back(), 0.1f, 0.001f);
}

TEST (Drive, LopsidedCurvesAddEvenHarmonicsAndSymmetricOnesDoNot)
{
    const std::tuple<const char*, Rig::Settings, bool> cases[] {
        { "Distortion", {}, false },
        { "Distortion", { { "Bias", 0.8f } }, true },
        { "DiodeClip", {}, false },
        { "DiodeClip", { { "Symmetry", 1.0f } }, true },
        { "TubeDrive", { { "Saturation", 0.0f } }, false },
        { "TubeDrive", {}, true },
        { "FuzzWah", { { "Bias", 0.0f } }, false },
        { "AmpSimulator", {}, true },
    };

    for (const auto& [name, settings, isLopsided] : cases)
    {
        const auto output = slice (Rig (name, settings).run (sine (200.0, second / 2, 0.8f)).left, second / 4);
        EXPECT_GT (levelAt (output, 600.0), 0.01 * levelAt (output, 200.0)) << name;
        EXPECT_EQ (levelAt (output, 400.0) > 0.002 * levelAt (output, 200.0), isLopsided) << name;
    }
}

TEST (Drive, IsTurnedWithoutASwell)
{
    const std::tuple<const char*, const char*, Rig::Settings> cases[] {
        { "TubeDrive", "Drive", {} },
        { "DiodeClip", "Drive", {} },
        { "Maximizer", "Threshold", { { "MakeUp", 0.0f } } },
    };

    for (const auto& [name, slot, settings] : cases)
    {
        Rig rig (name, settings);
        const auto playAt = [&, id = slot] (float v)
        {
            rig.set (id, v);
            return peakOf (rig.run (sine (440.0, second / 2, 0.05f)).left);
        };

        float loudest = 0.0f;

        for (const float place : { 0.0f, 1.0f })
        {
            playAt (place);
            loudest = std::max (loudest, playAt (place));
        }

        EXPECT_LT (playAt (0.0f), 2.0f * loudest) << name;
        EXPECT_LT (playAt (1.0f), 2.0f * loudest) << name;
    }
}

TEST (Drive, KeepsSilenceWhereItsCurveIsLopsided)
{
    for (const auto& [name, slot] : { std::pair ("Distortion", "Bias"), { "ProfiledDistortion", "DistMasterDrive" } })
        EXPECT_LT (peakOf (Rig (name, { { slot, 1.0f } }).run (silence (second / 10)).left), 1.0e-6f) << name;
}

TEST (Drive, LeavesNoSoundInAFilterThatIsSwitchedOff)
{
    for (const auto& [name, slot] : { std::pair ("Decimator", "PostFilter"), { "VintageFilter", "Mode" } })
    {
        Rig rig (name, { { slot, 1.0f }, { "Resonance", 0.6f }, { "Cutoff", 0.2f } });
        rig.run (sine (110.0, second, 0.5f));
        rig.set (slot, 0.0f);
        rig.run (silence (second));
        rig.set (slot, 1.0f);
        EXPECT_LT (peakOf (rig.run (silence (second)).left), 1.0e-6f) << name;
    }
}

TEST (FuzzWah, LeavesItsResonanceBehindWhenTheTwoChangePlaces)
{
    Rig rig ("FuzzWah", { { "FuzzLevel", 0.15f }, { "Fuzz", 0.2f }, { "WahQ", 1.0f }, { "WahFirst", 1.0f } });
    const float loudest = peakOf (rig.run (noise (second, 0.1f)).left);
    rig.set ("WahFirst", 0.0f);
    EXPECT_LT (peakOf (rig.run (silence (second)).left), loudest);
}

TEST (FuzzWah, HasNoOrderWhileTheFuzzIsOff)
{
    Rig rig ("FuzzWah", { { "FuzzOn", 0.0f } }), untouched ("FuzzWah", { { "FuzzOn", 0.0f } });
    const auto tone = sine (110.0, second, 0.5f);
    rig.run (tone);
    untouched.run (tone);
    rig.set ("WahFirst", 1.0f);
    EXPECT_EQ (rig.run (tone).left, untouched.run (tone).left);
}

TEST (Decimator, HoldsAndRounds)
{
    const auto output = Rig ("Decimator", { { "Rate", 0.0f }, { "Bits", 1.0f / 15.0f } }).run (noise (1000)).left;
    EXPECT_EQ (slice (output, 245, 475), constant (output[245], 230));

    for (const float x : output)
        ASSERT_NEAR (2.0f * x, std::round (2.0f * x), 1.0e-5f);
}
