#include "engine/effects/dynamics/Compressors.h"

#include "engine/effects/EffectCases.h"
#include "tools/support/InstrumentRig.h"

using namespace Vto;

namespace
{
/** The input on both sides that the detector reads as this level. */
float inputFor (float decibels) { return decibelsToRatio (decibels) / std::sqrt (2.0f); }

TEST (Compressor, SettlesOnItsStaticCurve)
{
    struct Case
    {
        std::string parameter;
        float value, level, change; // dB; the threshold is at -18
    };

    for (auto const& c : {
             Case { "Ratio", 1, -6, -9 },
             Case { "Ratio", 1, -20, 0 },
             Case { "Ratio", 0, -6, 0 },
             Case { "Range", 1, 30, -30 },
             Case { "Knee Width", 2.0f / 3, -18, -1.875f },
             Case { "Knee Width", 2.0f / 3, -28, 0 },
             Case { "Upwards", 1, -38, 15 },
             Case { "Upwards", 1, -6, 0 },
             Case { "Autogain", 1, -6, 0 },
             Case { "Dry/Wet", 0, -6, 0 },
         })
    {
        EffectSetup const setup { "@Compressor",
                                  "",
                                  { { "Release", 0 }, { "Ratio", 1 }, { "Autogain", 0 }, { c.parameter, c.value } } };
        float const output = setup.render (constant (inputFor (c.level), 22050)).back();
        EXPECT_NEAR (toDecibels (output / inputFor (c.level)), c.change, 0.01) << setup.describe() << " at " << c.level;
    }
}

TEST (Compressor, TakesItsAttackAndReleaseTimesAndPublishesWhatItDoes)
{
    TypeBench bench;
    EffectSetup const setup { "@Compressor",
                              R"({"legacyRatio":false,"minWindow":0,"minRange":-18,"maxRange":0})",
                              { { "Attack", 1 }, { "Window", 0 }, { "Ratio", 1 }, { "Autogain", 0 } } };
    auto& published = dynamic_cast<VtoQmodSource&> (setup.addTo (bench));
    auto const changeAfter = [&] (float ms, float level)
    { return toDecibels (bench.render (constant (inputFor (level), (int) (ms * 44.1f))).back() / inputFor (level)); };

    changeAfter (3000, -18);
    EXPECT_NEAR (changeAfter (150, -6), -9 * (1 - 1 / M_E), 0.02);
    EXPECT_NEAR (changeAfter (3000, -6), -9, 0.02);
    EXPECT_NEAR (published.values[0], decibelsToRatio (-6), 1e-4);
    EXPECT_NEAR (published.values[1], 0.5, 1e-3);
    EXPECT_NEAR (changeAfter (155, -18), -9 / M_E, 0.02);
}

TEST (Compressor, DoesNotBurstAfterAPauseWhenItWorksUpwards)
{
    int const second = 44100;
    auto const note = generate (second, [=] (int i) { return 0.5 * std::cos (2 * M_PI * 220 * i / second); });

    for (auto const& values :
         std::vector<decltype (EffectSetup::values)> { {}, { { "Attack", 1 } }, { { "Window", 1 } } })
    {
        for (float const noiseInPause : { 0.0f, 1e-4f })
        {
            TypeBench bench;
            EffectSetup setup { "@Compressor", "", values };
            setup.values.push_back ({ "Upwards", 1 });
            setup.addTo (bench);
            bench.render (note);
            float const withoutPause = peakOf (bench.render (note));
            bench.render (noise (2 * second, noiseInPause));
            EXPECT_LT (toDecibels (peakOf (bench.render (note)) / withoutPause), 4) << setup.describe() << noiseInPause;
        }
    }
}

TEST (Compressor, WorksAgainAfterAnInfiniteSample)
{
    auto input = constant (0.5f, 88200);
    input[10] = INFINITY;
    EXPECT_NEAR (EffectSetup { "@Compressor" }.render (input).back(), 0.43945f, 1e-4);
}

TEST (Compressors, ReadBackWhatTheyShow)
{
    std::vector<TextCase> const cases {
        { { "@Compressor" }, "Release", 0.5f, "155 ms" },
        { { "@Compressor" }, "Window", 0.5f, "5.5 ms" },
        { { "@Compressor" }, "Threshold", 0.25f, "-9.0 dB" },
        { { "@Compressor" }, "Threshold", 0, "0.0 dB" },
        { { "@Compressor" }, "Ratio", 0, "1.00:1" },
        { { "@Compressor", "{}" }, "Ratio", 0, "4.00:1" },
        { { "@Compressor", "", { { "Upwards", 1 } } }, "Ratio", 0.5f, "1.60:1" },
        { { "@SidechainCompressor", "", { { "Upwards", 1 } } }, "Ratio", 1, "0.25:1" },
        { { "@Compressor" }, "Autogain", 0, "OFF" },
        { { "@Compressor" }, "Range", 1, "-30.0 dB" },
        { { "@Compressor", R"({"minRange":-30})" }, "Range", 0, "-30.0 dB" },
        { { "@Compressor" }, "Knee Width", 0.5f, "15.0" },
        { { "@SidechainCompressor" }, "Knee Width", 0.5f, "15.0 dB" },
    };
    expectTexts (cases);

    for (auto const& c : cases)
    {
        TypeBench bench;
        auto& effect = c.setup.addTo (bench);
        EXPECT_NEAR (effect.getParameterValueFromText (indexOf (effect, c.parameter), c.text), c.value, 1e-4) << c.text;
    }
}

TEST (Compressor, DrawsLevelOutOverLevelIn)
{
    expectCurves ({
        { { "@Compressor", R"({"uiLowRange":-36,"uiHighRange":0})", { { "Ratio", 0 } } }, { 0, 0.25f, 0.5f, 0.5625f } },
        { { "@Compressor", R"({"uiLowRange":1})" }, { 0, 0 } },
    });
}

TEST (SidechainCompressor, OffersItsGainsAndPassesItsSound)
{
    TypeBench bench;
    auto& compressor = dynamic_cast<SidechainCompressorEffect&> (bench.add ("@SidechainCompressor"));
    auto const gain = [&] { return compressor.gains.at (bench.instrument.frame - 1); };
    EXPECT_EQ (gain(), 1);

    auto const key = constant (0.5f, 88192);
    EXPECT_EQ (bench.render (key), key);
    EXPECT_NEAR (gain(), 0.8789f, 1e-4);

    bench.set (compressor, "Bypass", 0);
    bench.render (key);
    EXPECT_EQ (gain(), 1);
}

TEST (SidechainGain, ComesBackWithTheReleaseWhenTheLayerOfItsKeyStops)
{
    // Two followers hear the input; the key is a note that is not heard itself.
    auto const afterTheNote = [] (std::string const& layerSettings, bool mute)
    {
        InstrumentRig rig (R"({"copyInputsToOutputsBeforeProcessing":true})");
        rig.load (R"("layers":[{"path":"@VtoLayer","uid":"Kick","pluginSettings":{"dontMixIntoOutput":true)"
                  + layerSettings + R"(},"oscs":[{"path":"@4SINE","uid":"Sine"}],
                      "fxs":[{"path":"@SidechainCompressor","uid":"Key","parameters":[1,0,0,1,0,0,0.5,0.5,1,1,0]}]}],
                  "fxs":[{"path":"@SidechainGain","uid":"A","sidechainUid":"Key"},
                         {"path":"@SidechainGain","uid":"B","sidechainUid":"Key"}])");
        rig.press (69);
        EXPECT_LT (rig.settled (1), 0.1f);

        mute ? rig.find ("Kick")->setParameter (VtoPlugin::bypass, 0) : rig.release (69);
        return rig.render (InstrumentRig::rate / 2, 1);
    };

    auto const released = afterTheNote (R"(,"alwaysPlaying":true)", false);
    EXPECT_EQ (released.back(), 1);
    EXPECT_LT (peakOf (difference (afterTheNote ("", false), released)), 0.25f); // it begins two pieces later
    EXPECT_EQ (afterTheNote ("", true).back(), 1);
}
} // namespace
