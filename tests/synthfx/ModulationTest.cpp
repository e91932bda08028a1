// Flangers, phasers, tremolo, rotary speaker and choruses.

#include "tools/support/ModuleBench.h"

#include <gtest/gtest.h>

using namespace Belvik::Qz4M;
using namespace bench;

namespace
{
constexpr int millisecond = second / 1000;

/** Where an impulse that comes after the given time is heard loudest. */
std::pair<int, int> findEchoes (Rig& rig, int after)
{
    const auto output = rig.run (impulse (after + 50 * millisecond, after, 0.1f));
    return { loudestFrame (slice (output.left, after + 1)) + 1, loudestFrame (slice (output.right, after + 1)) + 1 };
}

/** The peak of every 2 ms, without its mean. */
Channel getSwell (const Channel& samples)
{
    Channel peaks;

    for (int start = 0; start + 2 * millisecond <= int (samples.size()); start += 2 * millisecond)
        peaks.push_back (peakOf (slice (samples, start, start + 2 * millisecond)));

    const float mean = std::accumulate (peaks.begin(), peaks.end(), 0.0f) / float (peaks.size());
    return difference (peaks, constant (mean, int (peaks.size())));
}

double swellAt (const Channel& samples, double hertz) { return levelAt (getSwell (samples), hertz * 2 * millisecond); }
} // namespace

TEST (Modulation, MixZeroPassesTheInput)
{
    const Sound input { noise (4096, 0.9f, 1), noise (4096, 0.9f, 2) };

    for (const char* name : { "Chorus", "DimensionChorus", "Ensemble", "Flanger", "MultiChorus", "Phaser",
                              "RotarySpeaker", "VintageChorus", "VintageFlanger", "VintagePhaser" })
    {
        const auto output = Rig (name, { { "Mix", 0.0f } }).run (input);
        EXPECT_LE (peakOf (difference (output.right, input.right)), name[0] == 'M' ? 1.0e-6f : 0.0f) << name;
    }

    EXPECT_EQ (Rig ("JunoChorus").run (input).right, input.right);

    const auto mono = Rig ("JunoChorus", { { "Mode1Param", 1.0f }, { "DryWetMixParam", 0.0f } }).run (input);
    EXPECT_EQ (mono.left, mono.right);
    EXPECT_EQ (mono.left[99], 0.5f * (input.left[99] + input.right[99]));
}

TEST (Modulation, TapsStandWhereTheSweepPutsThem)
{
    const struct
    {
        const char* name;
        Rig::Settings settings;
        double seconds, left, right; // the taps in ms
    } cases[] {
        { "Flanger", { { "Mix", 1.0f }, { "LfoPhase", 1.0f } }, 0.5, 3.75, 0.75 },
        { "Flanger", { { "Mix", 1.0f }, { "LfoWave", 0.5f } }, 0.25, 1.5, 1.5 },
        { "Flanger", { { "Mix", 1.0f }, { "Sync", 1.0f }, { "Rate", 0.2f } }, 3.0, 3.75, 3.75 }, // a cycle in each bar
        { "VintageFlanger", { { "Depth", 1.0f }, { "Feedback", 0.0f } }, 0.665, 3.5, 3.5 },
        { "Chorus", { { "Depth", 0.5f } }, 1.25 - 0.012, 12.0, 9.0 },
        { "DimensionChorus", { { "Speed", 1.0f } }, 0.5 - 0.005, 9.5, 3.5 },
        { "JunoChorus", { { "Mode2Param", 1.0f } }, 1.0 / 0.863 - 0.002, 1.7, 5.35 },
        { "VintageChorus", { { "Depth", 1.0f }, { "Rate", 0.0f } }, 0.625, 6.5, 6.5 },
        { "MultiChorus", { { "Depth", 0.0f } }, 0.5, 6.0, 6.0 },
        { "Ensemble", { { "Depth", 0.0f }, { "Delay", 0.5f }, { "Width", 0.5f } }, 0.5, 6.0, 5.4 },
    };

    for (const auto& [name, settings, seconds, left, right] : cases)
    {
        Rig rig (name, settings);
        const auto echoes = findEchoes (rig, int (seconds * second));
        EXPECT_NEAR (echoes.first / double (millisecond), left, 0.15) << name;
        EXPECT_NEAR (echoes.second / double (millisecond), right, 0.15) << name;
    }
}

TEST (Modulation, IndicatorIsLitInTheSecondHalfOfTheCycle)
{
    // Both at 1 Hz. The chorus shows its left tap, which leads by a quarter of a cycle.
    for (const auto& [name, speed, expected] :
         { std::tuple { "VintageChorus", 0.6f / 2.8f, "..**" }, { "Chorus", 0.5f, ".**." } })
    {
        Rig rig (name, { { "Rate", speed } });
        std::string lights;
        int64_t size = 0;

        for (int quarter = 0; quarter < 4; ++quarter)
        {
            rig.run (silence (quarter == 0 ? second / 8 : second / 4));
            lights += *static_cast<const float*> (rig.module->getData (fourCC ("lfo "), &size)) == 1.0f ? '*' : '.';
        }

        EXPECT_EQ (lights, expected) << name;
        EXPECT_EQ (size, 4);
        EXPECT_EQ (rig.module->getData (fourCC ("none"), &size), nullptr);
        EXPECT_EQ (size, 0);
    }
}

TEST (Modulation, DimensionChorusInMonoHearsTheLeftInputAndBothTapsOnTheLeft)
{
    constexpr int direct = 0, earlyTap = 5 * millisecond - 1, lateTap = 5 * millisecond + millisecond / 2 - 1;
    const Sound input { impulse (10 * millisecond), noise (10 * millisecond) };
    const auto output =
        Rig ("DimensionChorus", { { "MonoMode", 1.0f }, { "Speed", 0.0f }, { "Depth", 0.0f }, { "Intensity", 0.0f } })
            .run (input);

    for (const auto& [frame, left, right] :
         { std::tuple { direct, 0.5f, 0.5f }, { earlyTap, -0.5f, 0.0f }, { lateTap, -0.5f, -0.5f } })
    {
        EXPECT_NEAR (output.left[size_t (frame)], left, 0.04f) << frame;
        EXPECT_NEAR (output.right[size_t (frame)], right, 0.04f) << frame;
    }
}

TEST (Modulation, DimensionChorusSweepsOnWhileItsSpeedIsAutomated)
{
    Rig automated ("DimensionChorus"), untouched ("DimensionChorus");
    const auto input = noise (second / 10);

    for (int write = 0; write < 30; ++write)
    {
        automated.set ("Speed", 0.5f);
        ASSERT_EQ (automated.run (input).left, untouched.run (input).left) << write;
    }
}

TEST (Modulation, FlangerTriggerRestartsTheSweepAndLendsAHalfMixForTwoBeats)
{
    Rig rig ("Flanger", { { "Mix", 0.0f }, { "Rate", 0.0f }, { "Depth", 1.0f } });
    rig.run (silence (10 * second));
    rig.set ("Trigger", 1.0f);
    EXPECT_NEAR (findEchoes (rig, second / 5).first, 38, 1);

    const auto input = noise (2 * second);
    rig.set ("Trigger", 0.0f);
    const auto wet = difference (rig.run (input).left, input);
    EXPECT_GT (rmsOf (slice (wet, 0, second / 4)), 0.2);
    EXPECT_LT (rmsOf (slice (wet, 3 * second / 2)), 1.0e-4);
}

TEST (Modulation, FlangerFeedbackRingsUntilItIsCalmed)
{
    for (const char* name : { "Flanger", "VintageFlanger" })
    {
        Rig rig (name, { { "Feedback", 1.0f }, { "Depth", 0.0f } });
        EXPECT_GT (peakOf (slice (rig.run (impulse (second)).left, second / 2)), 0.01f) << name;
        EXPECT_TRUE (rig.module->handleMessage (fourCC ("Q4zz"), nullptr, 0));
        EXPECT_LT (peakOf (slice (rig.run (silence (second)).left, second / 2)), 1.0e-3f) << name;
    }
}

TEST (Modulation, PhasersNotchWhereTheirStagesTurnHalfACycle)
{
    const struct
    {
        const char* name;
        Rig::Settings settings;
        double notch, peak;
    } cases[] {
        { "Phaser", { { "Poles", 0.0f } }, 1069.0, 30.0 },
        { "Phaser", { { "Poles", 0.33f } }, 443.0, 1069.0 },
        { "Phaser", { { "Poles", 0.67f } }, 1069.0, 618.0 },
        { "Phaser", { { "Poles", 1.0f } }, 715.0, 1069.0 },
        { "VintagePhaser", { { "Model", 0.33f } }, 205.0, 494.0 },
        { "VintagePhaser", { { "Model", 1.0f } }, 4370.0, 2570.0 },
    };

    for (auto [name, settings, notch, peak] : cases)
    {
        settings.insert (settings.end(), { { "Depth", 0.0f }, { "Feedback", 0.0f } });
        EXPECT_LT (Rig (name, settings).responseAt (notch), -25.0) << name << notch;
        EXPECT_NEAR (Rig (name, settings).responseAt (peak), 3.5, 0.2) << name << peak;
    }
}

TEST (Modulation, LevelsSwellAtTheSetRate)
{
    const struct
    {
        const char* name;
        Rig::Settings settings;
        double tone, left, right;
    } cases[] {
        { "VintageTremolo", {}, 2000.0, 5.45, 5.45 },
        { "VintageTremolo", { { "Sync", 1.0f }, { "Rate", 0.8f }, { "Shape", 0.0f } }, 2000.0, 4.0, 4.0 },
        { "Phaser", { { "Depth", 0.1f }, { "Centre", 0.45f }, { "Sync", 1.0f }, { "Rate", 0.8f } }, 1250.0, 4.0, 4.0 },
        { "VintagePhaser", { { "Depth", 0.1f }, { "OffsetType", 1.0f }, { "Offset", 1.0f } }, 1000.0, 1.0, 4.0 },
        { "RotarySpeaker", { { "Balance", 1.0f } }, 2000.0, 6.52, 6.52 },
        { "RotarySpeaker", { { "Balance", 0.0f }, { "Speed", 0.0f } }, 500.0, 1.42, 1.42 },
    };

    for (const auto& [name, settings, tone, left, right] : cases)
    {
        const auto output = Rig (name, settings).run (sine (tone, 8 * second, 0.1f));
        EXPECT_GT (swellAt (output.left, left), 0.002 + 10.0 * swellAt (output.left, left + 0.5)) << name << left;
        EXPECT_GT (swellAt (output.right, right), 0.002 + 10.0 * swellAt (output.right, right + 0.5)) << name << right;
    }
}

TEST (Modulation, SyncedTremoloFollowsTheSongPositionAndPansInOpposition)
{
    Rig rig ("VintageTremolo", { { "Sync", 1.0f }, { "Rate", 0.6f }, { "Mode", 1.0f }, { "Depth", 1.0f } });
    EXPECT_EQ (rig.text ("Rate"), "4 ");
    rig.context.songPosition = 8.5;
    const auto output = rig.run (constant (1.0f, second));
    const int lateInTheBeat = int (0.24 * second);
    EXPECT_LT (output.left[lateInTheBeat], 0.01f);
    EXPECT_GT (output.right[lateInTheBeat], 0.99f);
}

TEST (Modulation, StoppedRotorsParkAtTheSameAnglesFromAnySpeed)
{
    const auto tone = sine (2000.0, second, 0.1f);
    Rig braked ("RotarySpeaker", { { "Model", 1.0f } }),
        standing ("RotarySpeaker", { { "Model", 1.0f }, { "Speed", 0.5f } });
    braked.run (tone);
    braked.set ("Speed", 0.5f);
    EXPECT_GT (peakOf (getSwell (braked.run (tone).left)), 0.01f);
    braked.run (silence (20 * second));
    EXPECT_NEAR (braked.responseAt (2000.0), standing.responseAt (2000.0), 0.1);
}

TEST (Modulation, MultiChorusLeavesTheBassDryInEveryLayout)
{
    for (const float voices : { 0.0f, 0.5f, 1.0f })
    {
        for (const float wave : { 0.0f, 1.0f })
        {
            Rig rig ("MultiChorus", { { "Mode", voices }, { "LfoWave", wave }, { "LowCut", 1.0f }, { "Mix", 1.0f } });
            EXPECT_NEAR (rig.responseAt (40.0), 0.0, 0.1);

            const auto output = rig.run (sine (8130.0, 2 * second, 0.1f));
            EXPECT_NEAR (toDecibels (rmsOf (output.left) / 0.0707), -3.0, 4.0) << voices << wave;
            EXPECT_LT (correlation (output.left, output.right), 0.7) << voices << wave;
        }
    }
}

TEST (Controls, ArriveWithinTwoControlTicks)
{
    const std::tuple<const char*, const char*, double> cases[] {
        { "DiodeClip", "Cutoff", 2000.0 },
        { "DiodeClip", "Threshold", 500.0 },
        { "Dyn3Compressor", "Mid", 1000.0 },
    };

    for (const auto& [name, id, tone] : cases)
    {
        Rig moved (name, { { id, 1.0f } }), resting (name, { { id, 0.3f } });
        const auto input = sine (tone, second / 2, 0.5f), after = slice (input, 0, 6 * blockSize);
        moved.run (input);
        resting.run (input);
        moved.set (id, 0.3f);

        const auto levelOf = [&] (Rig& rig) { return rmsOf (slice (rig.run (after).left, 2 * blockSize)); };
        EXPECT_NEAR (toDecibels (levelOf (moved) / levelOf (resting)), 0.0, 0.5) << name << " " << id;
    }
}

TEST (Controls, OpenALowCutWithoutAThump)
{
    for (const auto* name : { "Flanger", "GrainCloud" })
    {
        Rig rig (name, { { "LowCut", 1.0f } });
        rig.run (sine (50.0, second, 0.5f));
        rig.set ("LowCut", 0.0f);
        const auto period = slice (rig.run (sine (50.0, second, 0.5f)).left, second / 50, second / 25);
        EXPECT_NEAR (std::accumulate (period.begin(), period.end(), 0.0) * 50.0 / second, 0.0, 0.02) << name;
    }
}

TEST (Controls, ThatChooseLeaveTheDrySoundAlone)
{
    const auto input = noise (second, 0.9f);

    for (const auto& [name, id] : { std::pair { "Phaser", "Poles" },
                                    { "VintagePhaser", "Model" },
                                    { "MultiChorus", "Mode" },
                                    { "RotarySpeaker", "Model" },
                                    { "Distortion", "Mode" },
                                    { "FuzzWah", "WahFirst" } })
    {
        Rig rig (name, { { "Mix", 0.0f } });

        for (const float choice : { 0.0f, 1.0f, 0.0f })
        {
            rig.set (id, choice);
            EXPECT_LE (peakOf (difference (rig.run (input).left, input)), 1.0e-6f) << name;
        }
    }
}

TEST (Controls, GoFromEndToEndWithoutAClickAlsoWhereTheSidesDiffer)
{
    const std::tuple<const char*, const char*, Rig::Settings> cases[] {
        { "Chorus", "LfoWave", { { "Depth", 1.0f }, { "Feedback", 1.0f } } },
        { "DimensionChorus", "MonoMode", {} },
        { "Flanger", "LowCut", {} },
        { "Flanger", "Trigger", {} },
        { "JunoChorus", "Mode1Param", {} },
        { "MultiChorus", "Mode", { { "LfoWave", 0.0f } } },
        { "MultiChorus", "LfoWave", { { "Mode", 1.0f }, { "Depth", 1.0f }, { "PreDelay", 1.0f } } },
        { "Phaser", "Poles", { { "Feedback", 1.0f } } },
        { "RotarySpeaker", "Model", {} },
        { "VintagePhaser", "Model", { { "Feedback", 1.0f } } },
        { "VintageTremolo", "Shape", {} },
        { "DJDelay", "Mode", { { "Depth", 0.8f }, { "Param1", 0.2f } } },
        { "Delay", "Mode", {} },
        { "FilterTapDelay", "ModMode", { { "ModDepth", 0.9f } } },
        { "FilterTapDelay", "CutoffDepth", {} },
        { "FilterTapDelay", "MasterCutoff", {} },
        { "FinalDelay", "LowCut", {} },
        { "GrainCloud", "Feedback", {} },
        { "Stutter", "Freeze", { { "NumSteps", 0.0f } } },
        { "TessenDelay", "Mode", { { "Mix", 0.5f } } },
        { "Distortion", "HighCut", {} },
        { "FuzzWah", "WahHigh", {} },
        { "Vinyl", "Freq", { { "Drive", 0.0f }, { "NoiseLevel", 0.0f } } },
        { "FrequencyShifter", "Feedback", {} },
        { "Vocoder", "Mode", {} },
        { "Vocoder", "Modulator", {} },
    };

    for (const auto& [name, id, settings] : cases)
    {
        Rig rig (name, settings);
        Sound sound (sine (55.0, 4 * second, 0.5f), sine (82.5, 4 * second, 0.5f));
        const int blocksPerMove = 61;

        for (int block = 0; block < 4 * second / blockSize; ++block)
        {
            if (block % blocksPerMove == 0)
                rig.set (id, block / blocksPerMove % 2 == 0 ? 0.0f : 1.0f);

            rig.process (sound, block * blockSize, blockSize);
        }

        for (const auto& side : { sound.left, sound.right })
            EXPECT_LT (signals::clickIn (side), 0.02f) << name << " " << id;
    }
}
