#include "engine/effects/EffectCases.h"

namespace
{
auto const oversampled = R"({"oversample":true})";

TEST (Distortions, FollowTheirCurves)
{
    auto const compensated = R"({"dynamicGainCompensationDB":-6})";

    expectSteadyOutputs (
        {
            { { "@Bitcrush" }, 0.3f, 0.268133f },
            { { "@Bitcrush" }, -0.3f, -0.268133f },
            { { "@Bitcrush", "", { { "Bits", 0 }, { "Gain", 1 } } }, 0.3f, 2 / 7.94328f },
            { { "@Bitcrush", oversampled, { { "Bits", 0 }, { "Gain", 1 } } }, 0.3f, 2 },
            { { "@Rectifier" }, -0.8f, 0 },
            { { "@Rectifier", "", { { "Type", 0.5f } } }, -0.8f, 0.4f },
            { { "@Clipper", "", { { "Clip", 0.5f } } }, -0.8f, -0.5f },
            { { "@Clipper", oversampled, { { "Clip", 0.5f }, { "Dry/Wet", 0.5f } } }, 0.9f, 0.7f },
            { { "@DiodeClipper" }, 0.1f, 0.276756f },
            { { "@DiodeClipper", oversampled, { { "Drive", 0 }, { "Shape+", 1 }, { "Shape-", 0 } } }, 0.9f, 0.9f },
            { { "@DiodeClipper", "", { { "Drive", 0 }, { "Shape+", 1 }, { "Shape-", 0 } } }, -1, -0.75f },
            { { "@SoftClipper" }, 0.5f, 0.48148f },
            { { "@SoftClipper", "", { { "Drive", 1 } } }, -0.23f, -1 },
            { { "@DriveShaper", "", { { "Drive", 0 } } }, 0.5f, 2.0f / 3 },
            { { "@DriveShaper", "", { { "Drive", 0 }, { "Bias", 1 } } }, -1, -1 },
            { { "@DriveShaper", "", { { "Drive", 0 }, { "Bias", 1 } } }, 1, 0.4f },
            { { "@QRDRV" }, 1, 0.42499f },
            { { "@QRDRV", R"({"oversample":3})" }, 1, 0.42499f },
            { { "@QRDRV", R"({"oversample":7})" }, 1, 0.42499f },
            { { "@QRDRV", "", { { "Drive", 0 } } }, 3, 3 },
            { { "@SineShaper" }, 0.1f, 0.97278f },
            { { "@SineShaper", "", { { "Scale", 0 } } }, 3, -1 },
            { { "@SineShaper", oversampled, { { "Scale", 0 }, { "Offset", 0.5f } } }, 3 - 1.570796f, -1.627053f },
            { { "@SineShaper", compensated, { { "Scale", 1 } } }, 1.0f / 16, 0.501187f },
            { { "@WaveFolder" }, 0.2f, 0.3f },
            { { "@WaveFolder", oversampled, { { "Scale", 0 }, { "Smooth", 1 } } }, -1.5f, -0.6875f },
            { { "@WaveFolder", compensated, { { "Scale", 1 } } }, 3.0f / 16, -0.501187f },
        },
        64);
}

TEST (Distortions, ShowTheirValues)
{
    expectTexts ({
        { { "@Bitcrush" }, "Bits", 0.5f, "4.90" },
        { { "@Bitcrush", R"({"lowresScaling":true})" }, "Bits", 0.5f, "2.21" },
        { { "@Bitcrush" }, "Gain", 1, "18.0 dB" },
        { { "@Decimator" }, "Amount", 1, "32.000000" },
        { { "@Clipper" }, "Clip", 0, "-oo" },
        { { "@DiodeClipper" }, "Drive", 1, "16.6 dB" },
        { { "@SoftClipper" }, "Drive", 0.5f, "8.8 dB" },
        { { "@DriveShaper" }, "Bias", 0, "-100 %" },
        { { "@WaveFolder" }, "Smooth", 0.5f, "OFF" },
        { { "@Tube" }, "Input Gain", 1, "18.1 dB" },
    });
}

TEST (Distortions, DrawTheirCurves)
{
    expectCurves ({
        { { "@SoftClipper" }, { -0.85185f, -0.48148f, 0, 0.48148f } },
        { { "@DiodeClipper", "", { { "Drive", 0 }, { "Shape-", 0 } } }, { -0.75f, -0.5f, 0, 0.5f } },
        { { "@DriveShaper", "", { { "Drive", 0 }, { "Bias", 1 } } }, { 0, 0.4f, 0, -1 } },
        { { "@QRDRV", "", { { "Drive", 0 } } }, { -1, -0.5f, 0, 0.5f } },
        { { "@QRDRV" }, { -0.42499f, 0 } },
        { { "@WaveFolder" }, { 0, 0.5f, 0, -0.5f } },
    });
}

TEST (Distortions, AliasLessWhenOversampled)
{
    // The ninth harmonic of this tone is mirrored to where no harmonic is.
    auto const tone = sine (0.103, 8192, 0.9f);
    auto const aliasOf = [&] (EffectSetup const& setup)
    { return toDecibels (levelAt (setup.render (tone), 1 - 9 * 0.103)); };

    for (EffectSetup setup : std::vector<EffectSetup> { { "@Clipper", "", { { "Clip", 0.2f } } },
                                                        { "@Bitcrush", "", { { "Bits", 0 } } },
                                                        { "@DiodeClipper", "", { { "Drive", 1 } } },
                                                        { "@SineShaper" },
                                                        { "@WaveFolder" },
                                                        { "@QRDRV" } })
    {
        double const plain = aliasOf (setup);
        setup.settings = setup.type == "@QRDRV" ? R"({"oversample":3})" : oversampled;
        EXPECT_LT (aliasOf (setup), plain - 15) << setup.type;
    }
}

TEST (Distortions, GlideWhereTheirSettingsSaySo)
{
    struct Case
    {
        EffectSetup setup;
        std::string parameter;
        float input, from, to;
    };

    for (auto const& c : {
             Case { { "@Rectifier" }, "Type", -1, 0, 1 },
             Case { { "@Bitcrush", "", { { "Bits", 0 }, { "Dry/Wet", 0 } } }, "Dry/Wet", 0.4f, 0.4f, 0 },
             Case { { "@SoftClipper", R"({"driveSmoothingTimeMs":50})" }, "Drive", 0.001f, 0.001f, 0.00674f },
             Case { { "@WaveFolder", "", { { "Scale", 0 } } }, "Scale", 0.05f, 0.05f, 0.8f },
         })
    {
        TypeBench bench (48000);
        auto& effect = c.setup.addTo (bench);
        bench.render (constant (c.input, 1));
        bench.set (effect, c.parameter, 1);
        auto const output = bench.render (constant (c.input, 4096));

        EXPECT_NEAR ((output[63] - c.to) / (c.from - c.to), 0.846, 1e-3) << c.setup.type;
        EXPECT_NEAR (output.back(), c.to, 1e-5) << c.setup.type;
    }
}

TEST (BitCrush, TakesNewSettingsThoughNoParameterMoves)
{
    TypeBench bench;
    bench.add ("@Bitcrush").setProgramState (json (R"({"pluginSettings":{"lowresScaling":true}})"), false);
    EXPECT_NEAR (bench.render ({ 0.3f }).back(), 0.21563f, 1e-4);
}

TEST (Decimator, HoldsValuesFromBetweenTheSamples)
{
    auto const ramp = frameNumbers (1, 6);
    auto const holding = [&] (float amount)
    {
        return EffectSetup {
            "@Decimator", R"({"maxDownsamplingAmount":5})", { { "Amount", (amount - 1) / 4 } }
        }.render (ramp);
    };

    EXPECT_EQ (holding (1), ramp);
    EXPECT_EQ (holding (2), (Signal { 1, 1, 2, 3, 4, 5 }));
    EXPECT_EQ (holding (2.5f), (Signal { 1, 1, 2.5f, 2.5f, 4.5f, 4.5f }));
    EXPECT_THAT ((EffectSetup { "@Decimator", oversampled }.render (impulse (8))),
                 isNear ({ 0, 0.000071f, 0.002583f, -0.002381f, 0.01263f, 0.694755f, 0.32952f, -0.048107f }));
}

TEST (SineShaper, OversamplesTheArgumentAndStartsSilent)
{
    EXPECT_THAT ((EffectSetup { "@SineShaper", oversampled }.render (impulse (8, 0, 0.1f))),
                 isNear ({ 0, 0.00009f, 0.00354f, -0.00606f, 0.02911f, 0.77824f, 0.38469f, -0.05295f }));
    EXPECT_EQ (peakOf (EffectSetup { "@SineShaper", oversampled, { { "Offset", 0.5f } } }.render (silence (16))), 0);
}

TEST (Tube, BendsItsHalvesApartAndLeavesNoOffset)
{
    EffectSetup const tube { "@Tube" };
    float const gain = 3, highPasses = 44100 / 44110.0f * 0.997159f;

    for (auto [driven, bent] : { std::pair (0.1f, 0.1347968f), { 1, 0.7811751f }, { -1, -1.0484509f } })
        EXPECT_NEAR (tube.render ({ driven / gain }).front(), bent / gain * highPasses, 1e-5);

    EXPECT_NEAR (tube.render (constant (0.3f, 44100)).back(), 0, 1e-4);
}
} // namespace
