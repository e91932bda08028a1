// The six lo-fi effects and their chain.

#include "tools/support/ModuleBench.h"

#include <gtest/gtest.h>

using namespace Belvik::Qz4M;
using namespace bench;

namespace
{
/** What is left beside a tone, in dB below the whole. */
double getImpurity (const Channel& samples, double hertz)
{
    return 10.0 * std::log10 (std::abs (1.0 - 0.5 * square (levelAt (samples, hertz) / rmsOf (samples))) + 1.0e-12);
}

float getLargestStep (const Channel& samples) { return peakOf (difference (slice (samples, 1), samples)); }
} // namespace

TEST (LoFi, DepthZeroPassesTheInput)
{
    const Sound input { noise (8192, 0.9f, 1), noise (8192, 0.9f, 2) };

    for (const char* name : { "DoubleVibrato", "VolumeMods", "ProfiledDistortion", "DigitalDistortion", "VinylNoise" })
        EXPECT_EQ (Rig (name).run (input).right, input.right) << name;
}

TEST (LoFi, VibratoSwingsTheDelayOverTwentyMilliseconds)
{
    Rig rig ("DoubleVibrato", { { "VibDepth", 1.0f },
                                { "VibDrift", 0.0f },
                                { "VibWowFluttBal", 1.0f },
                                { "VibWowRate", 0.9f / 3.9f },
                                { "VibStereo", 1.0f } });
    Channel clock (second);
    std::iota (clock.begin(), clock.end(), 0.0f);
    const auto output = rig.run (clock);

    for (const auto& [frame, left, right] :
         { std::tuple { second / 4, 0, 959 }, { second / 2, 480, 480 }, { 3 * second / 4, 959, 0 } })
    {
        EXPECT_NEAR (frame - double (output.left[size_t (frame)]), left, 2.0);
        EXPECT_NEAR (frame - double (output.right[size_t (frame)]), right, 2.0);
    }
}

TEST (LoFi, VibratoTakesAnotherRateLawOnRequest)
{
    for (const auto& [code, isKnown, hertz] :
         { std::tuple { fourCC ("exfr"), true, 1.0 }, { fourCC ("none"), false, 4.4 } })
    {
        Rig rig ("DoubleVibrato", { { "VibDepth", 1.0f }, { "VibDrift", 0.0f }, { "VibFlutterRate", 0.2f } });
        EXPECT_EQ (rig.module->handleMessage (code, nullptr, 0), isKnown);
        rig.module->prepare (nullptr);

        Channel clock (5 * second);
        std::iota (clock.begin(), clock.end(), 0.0f);
        EXPECT_NEAR (levelAt (difference (clock, rig.run (clock).left), hertz), 480.0, 5.0) << hertz;
    }
}

TEST (LoFi, VolumeDipsWithTheSquareOfItsDepthAndDropsOut)
{
    const auto getLowest = [] (float dropouts)
    {
        Rig rig ("VolumeMods",
                 { { "VolDepth", 0.8f }, { "VolVary", 0.0f }, { "VolBalance", 0.0f }, { "VolDropOuts", dropouts } });
        const auto gain = rig.run (constant (1.0f, 5 * second)).left;
        EXPECT_NEAR (peakOf (gain), 1.0f, 0.01f);
        return *std::min_element (gain.begin(), gain.end());
    };

    EXPECT_NEAR (getLowest (0.0f), 1.0f - 0.8f * 0.8f * 0.8f, 0.002f);
    EXPECT_LT (getLowest (1.0f), 0.01f);
}

TEST (LoFi, VinylNoiseComesWithTheInputAndFadesAfterIt)
{
    Rig rig ("VinylNoise", { { "NoiseDepth", 1.0f },
                             { "NoiseStereo", 0.0f },
                             { "NoiseRelease", 0.3f },
                             { "NoiseEnvFollow", 0.5f },
                             { "NoiseRumbleVol", 0.0f } });
    const auto tone = sine (1000.0, 2 * second, 0.3f);
    const auto output = rig.run (tone);
    const auto added = difference (output.left, tone);
    EXPECT_EQ (output.left, output.right);
    EXPECT_GT (levelAt (added, 60.0), 0.01);
    EXPECT_GT (peakOf (added), 3.0 * rmsOf (added)); // clicks
    EXPECT_LT (levelAt (slice (rig.run (silence (2 * second)).left, second), 60.0), 1.0e-4);
}

TEST (LoFi, VinylRumbleVariesWithoutTicks)
{
    Rig rig ("VinylNoise", { { "NoiseDepth", 1.0f },
                             { "NoiseVary", 1.0f },
                             { "NoiseRumbleVol", 1.0f },
                             { "NoiseCrackleVol", 0.0f },
                             { "NoiseClickVol", 0.0f },
                             { "NoisePopsVol", 0.0f },
                             { "NoiseWhiteNoise", 0.0f },
                             { "NoiseHumVol", 0.0f } });
    const auto tone = sine (100.0, 5 * second, 0.3f);
    const auto rumble = difference (rig.run (tone).left, tone);
    EXPECT_GT (peakOf (rumble), 0.1f);
    EXPECT_LT (signals::clickIn (rumble), 1.0e-3f);
}

TEST (LoFi, BitDepthIsShownAndTypedByItsBentScale)
{
    Rig rig ("DigitalDistortion", { { "DigitalBits", 0.05f }, { "DigitalRate", 0.0f } });
    EXPECT_EQ (rig.text ("DigitalBits"), "12.50 bit");
    EXPECT_EQ (rig.text ("DigitalRate"), "50.0 kHz");

    for (const char* text : { "16.00 bit", "10.00 bit", "6.00 bit", "2.50 bit" })
    {
        rig.type ("DigitalBits", text);
        EXPECT_EQ (rig.text ("DigitalBits"), text);
    }
}

TEST (LoFi, DigitalStagesQuantiseAliasAndRepeat)
{
    const auto run = [] (const char* id, float value, const Channel& input)
    {
        return Rig ("DigitalDistortion", { { "DigitalDepth", 1.0f },
                                           { "DigitalEnv", 0.0f },
                                           { "DigitalStereo", 0.0f },
                                           { "DigitalBits", 0.0f },
                                           { "DigitalRate", 0.0f },
                                           { "DigitalStutter", 0.0f },
                                           { id, value } })
            .run (input)
            .left;
    };

    const auto tone = sine (1000.0, second, 0.3f);
    EXPECT_LT (getImpurity (slice (run ("DigitalBits", 0.0f, tone), second / 2), 1000.0), -40.0);
    EXPECT_GT (levelAt (run ("DigitalBits", 1.0f, tone), 3000.0), 0.02);
    EXPECT_GT (getImpurity (slice (run ("DigitalRate", 0.5f, tone), second / 2), 1000.0), -12.0);

    constexpr int segment = 45 * second / 1000;
    const auto repeated = run ("DigitalStutter", 1.0f, impulse (second, 1000));

    for (int repeat = 0; repeat < 4; ++repeat)
        EXPECT_NEAR (loudestFrame (slice (repeated, repeat * segment, (repeat + 1) * segment)), 1000, 4) << repeat;

    EXPECT_LT (peakOf (slice (repeated, 4 * segment)), 0.1f);
}

TEST (LoFi, DigitalRateMirrorsTheInputAtTheRateItShows)
{
    for (const float v : { 0.3f, 0.5f, 0.8f })
    {
        Rig rig ("DigitalDistortion", { { "DigitalDepth", 1.0f },
                                        { "DigitalEnv", 0.0f },
                                        { "DigitalBits", 0.0f },
                                        { "DigitalRate", v },
                                        { "DigitalStutter", 0.0f },
                                        { "DigitalWetLP", 1.0f } });
        const double hertz = 300.0;
        const double shown = rig.module->getDescriptor (rig.slot ("DigitalRate"))->type->toDisplayValue (v);
        const auto output = rig.run (sine (hertz, second, 0.3f));

        // A held sample's spectrum falls as 1 / f, on both sides alike.
        for (const auto* side : { &output.left, &output.right })
            EXPECT_NEAR (levelAt (*side, shown - hertz) * (shown - hertz) / (levelAt (*side, hertz) * hertz), 1.0, 0.2)
                << shown;
    }
}

TEST (LoFi, EveryModelDistortsAtAUsableLevel)
{
    for (int model = 0; model < 9; ++model)
    {
        Rig rig ("ProfiledDistortion", { { "DistMasterDrive", 1.0f }, { "DistModel", float (model) / 8.0f } });
        const double hertz = rig.text ("DistModel") == "Speaker " ? 3000.0 : 200.0; // it limits slopes, not levels
        const auto output = slice (rig.run (sine (hertz, 3 * second, 0.3f)).left, 2 * second);
        EXPECT_GT (getImpurity (output, hertz), -40.0) << rig.text ("DistModel");
        EXPECT_NEAR (toDecibels (rmsOf (output) / 0.21), -3.0, 12.0) << rig.text ("DistModel");
    }
}

TEST (LoFi, ModelChangesBehindAFadeToTheDrySignal)
{
    Rig rig ("ProfiledDistortion", { { "DistMasterDrive", 0.7f } });
    const auto tone = sine (200.0, 2 * second, 0.3f);
    rig.run (tone);
    rig.type ("DistModel", "Digital");
    const auto output = rig.run (tone).left;
    EXPECT_EQ (slice (output, 9650, 9850), slice (tone, 9650, 9850));
    EXPECT_EQ (rig.text ("DistTube3Mode"), "Wrapped ");

    Rig fresh ("ProfiledDistortion", { { "DistMasterDrive", 0.7f }, { "DistModel", 1.0f } });
    fresh.run (tone);
    EXPECT_GT (correlation (slice (output, second), slice (fresh.run (tone).left, second)), 0.99);
}

TEST (LoFi, InnerSlotsOfTheDistortionMoveWithoutABurst)
{
    const auto tone = sine (110.0, second, 0.9f);

    for (const auto& [model, id] : { std::pair { "Amp Classic", "DistTube3PostHiShelfGain" },
                                     { "Digital", "DistTube3PostHiShelfGain" },
                                     { "Transformer", "DistTube3Drive" },
                                     { "Transformer", "DistTube3Mode" } })
    {
        Rig rig ("ProfiledDistortion", { { "DistMasterDrive", 0.8f } });
        rig.type ("DistModel", model);
        rig.run (tone);
        float loudestAtRest = 0.0f;

        for (const float v : { 0.0f, 0.25f, 0.5f, 0.75f, 1.0f })
        {
            rig.set (id, v);
            rig.run (tone);
            loudestAtRest = std::max (loudestAtRest, peakOf (rig.run (tone).left));
        }

        for (int move = 0; move < 20; ++move)
        {
            rig.set (id, move % 2 == 0 ? 0.0f : 0.2f * float (move / 2 % 6));
            EXPECT_LT (peakOf (rig.run (slice (tone, 0, second / 30)).left), 4.0f * loudestAtRest)
                << model << " " << id;
        }
    }
}

TEST (LoFi, ZeroInADivisorSlotLeavesTheDistortionFinite)
{
    constexpr int slots[] { 35, 38, 41, 44, 48, 57 };
    Rig rig ("ProfiledDistortion");

    for (const int slot : slots)
        rig.module->setParameter (slot, 0.0f);

    EXPECT_TRUE (std::isfinite (rmsOf (rig.run (noise (4096)).left)));

    for (const int slot : slots)
        EXPECT_EQ (rig.module->getParameter (slot), 0.0f) << "slot " << slot << " did not keep what was set in silence";
}

TEST (LoFi, TimbreProfileGrowsWithTheDepthAndChangesWithoutAClick)
{
    Rig rig ("ProfiledEQ", { { "EQProfile", 15.0f / 31 } });
    EXPECT_EQ (rig.text ("EQProfile"), "Low & Soft ");
    EXPECT_NEAR (rig.responseAt (3200.0), 0.0, 0.1);

    rig.set ("EQDepth", 1.0f);
    rig.run (silence (4 * second));
    EXPECT_NEAR (rig.responseAt (800.0), 0.3, 0.1);
    EXPECT_NEAR (rig.responseAt (3200.0), -48.1, 0.5);

    const auto tone = sine (400.0, second, 0.1f);
    rig.run (tone);
    rig.type ("EQProfile", "Gramophone 2");
    EXPECT_LT (getLargestStep (rig.run (tone).left), 2.0f * getLargestStep (tone));
    EXPECT_NEAR (rig.responseAt (2000.0), 6.0 + 2.5 + 2.6, 0.2);
}

TEST (LoFi, ChainShowsAllParametersInOneRow)
{
    Rig rig ("CadrelMKII");
    EXPECT_EQ (rig.module->getCount (0), 64);
    EXPECT_EQ (rig.module->getCount (1), 64);
    EXPECT_STREQ (rig.module->getDescriptor (9)->id, "GloablLP");
    EXPECT_EQ (rig.text ("GloablLP"), "Off ");

    for (const auto& [id, slot] : { std::pair { "VibDepth", 11 },
                                    { "DistMasterDrive", 21 },
                                    { "DigitalDepth", 28 },
                                    { "NoiseDepth", 39 },
                                    { "VolDepth", 52 },
                                    { "EQProfile", 63 } })
        EXPECT_EQ (rig.slot (id), slot);

    const auto input = noise (4096);
    EXPECT_NEAR (rig.run (input).left[4000], 0.9997f * input[4000], 1.0e-5f);

    int64_t size = 0;
    const auto readMeter = [&] { return *static_cast<const float*> (rig.module->getData (fourCC ("omtr"), &size)); };
    EXPECT_NEAR (readMeter(), 1.0f, 0.001f);
    EXPECT_NEAR (readMeter(), 0.94f, 0.001f);
}

TEST (LoFi, ChainFadesAnEffectInAndScalesItByTheIntensity)
{
    Rig rig ("CadrelMKII", { { "EQDepth", 1.0f }, { "EQProfile", 15.0f / 31 } });
    rig.run (constant (1.0f, blockSize));
    rig.set ("EQOn", 1.0f);
    const auto fading = rig.run (constant (1.0f, second)).left;
    EXPECT_GT (fading[0], 0.99f);
    EXPECT_LT (getLargestStep (fading), 0.005f);
    EXPECT_LT (rig.responseAt (3200.0), -40.0);

    rig.set ("GlobalDepth", 0.0f);
    rig.run (silence (3 * second));
    EXPECT_NEAR (rig.responseAt (3200.0), 0.0, 0.1);
}

TEST (LoFi, ChainShutsTheNoiseGateWhileTheDistortionIsChanged)
{
    const auto quietTone = sine (1000.0, 2 * second, 0.03f);

    for (const auto& [id, secondsShut] :
         { std::pair { "DistMix", 0.0 }, { "GlobalDepth", 0.5 }, { "DistMasterDrive", 0.5 }, { "DistModel", 0.8 } })
    {
        Rig rig ("CadrelMKII", { { "NoiseOn", 1.0f },
                                 { "NoiseDepth", 1.0f },
                                 { "NoiseCrackleRate", 0.0f },
                                 { "NoiseRumbleVol", 0.0f },
                                 { "NoiseRelease", 0.0f } });
        rig.run (quietTone);
        rig.set (id, 1.0f);
        const auto output = rig.run (quietTone).left;

        constexpr int window = second / 10;
        int silentWindows = 0;

        for (int start = 0; start < int (output.size()); start += window)
            silentWindows += levelAt (slice (output, start, start + window), 60.0) < 0.004 ? 1 : 0; // the hum

        EXPECT_NEAR (0.1 * silentWindows, secondsShut, 0.11) << id;
    }
}

TEST (LoFi, ChainHighPassIsCleanOnceItStandsStill)
{
    Rig rig ("CadrelMKII");
    rig.type ("GlobalHP", "100");
    EXPECT_NEAR (rig.responseAt (25.0), -24.1, 0.2);
    EXPECT_LT (getImpurity (slice (rig.run (sine (70.0, second)).left, second / 2), 70.0), -40.0);
}
