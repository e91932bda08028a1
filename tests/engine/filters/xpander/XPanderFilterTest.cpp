#include "tests/engine/filters/FilterBench.h"

namespace
{
constexpr float lp4 = 3 / 11.0f, hp1 = 6 / 11.0f;

TEST (XPander, SaturatesByItsModelAndMode)
{
    struct
    {
        char const* settings;
        float mode, in, out;
    } const cases[] {
        { "{}", 0, 1, 0.663617f },
        { "{}", 0, 0.25f, 0.246955f },
        { R"({"distortionModel":2})", 0, 1, 0.666444f },
        { R"({"distortionModel":-7})", 0, 0.25f, 0.247981f },
        { R"({"distortionModel":1,"oversample":2})", lp4, 0.1f, 0.099813f },
        { "{}", hp1, 0.1f, 0 },
        { "{}", 10 / 11.0f, 0.1f, 0.066605f },
        { "{}", 1, 0.1f, 0.066605f },
    };

    for (auto const& [settings, mode, in, out] : cases)
        EXPECT_NEAR (FilterBench ("@XPANDF", { { "Mode", mode } }, settings).settledAt (in), out, 1e-5) << settings;
}

TEST (XPander, DrawsThroughAKernelAtThePlainRate)
{
    Signal response (4);
    FilterBench ("@XPANDF").drawn().computeImpulseResponse (response);
    EXPECT_THAT (response, testing::Pointwise (testing::FloatNear (1e-4f), { 0.0181f, 0.0353f, 0.0333f, 0.0315f }));
}

TEST (XPander, GlidesToDry)
{
    FilterBench bench ("@XPANDF", { { "Mode", hp1 } });
    bench.settledAt (0.5f);
    bench.set (bench.filter, "Dry/Wet", 0);

    auto const output = bench.render (constant (0.5f, 1024));
    EXPECT_NEAR (output[440], 0.47839f, 1e-4);
    EXPECT_EQ (output[896], 0.5f);
}

TEST (XPander, MorphsToTheSecondModeAllTheWay)
{
    FilterBench bench ("@XPANDF", { { "#8", hp1 } });
    float const lowPassed = bench.settledAt (0.1f);
    turn (bench, bench.filter, "#9", 1);

    auto const output = bench.render (constant (0.1f, 8192));
    EXPECT_NEAR (output[0], lowPassed, 1e-3);
    EXPECT_NEAR (output[200], 0.02f, 0.01f);
    EXPECT_NEAR (output.back(), 0, 1e-5);
}

TEST (XPander, ALongGlideEndsInTune)
{
    FilterBench bench ("@XPANDF", { { "Mode", lp4 }, { "Cutoff", 1 } });
    bench.set (bench.filter, "Cutoff", 0.3f);
    EXPECT_NEAR (bench.gainAt (100), FilterBench ("@XPANDF", { { "Mode", lp4 }, { "Cutoff", 0.3f } }).gainAt (100),
                 1e-3);
}

TEST (XPander, TheFoldingModelTakesAnyLevel)
{
    FilterBench bench ("@XPANDF", { { "Mode", lp4 }, { "Cutoff", 0.7f }, { "Rez", 1 } }, R"({"distortionModel":2})");

    for (float level : { 3.0f, 10.0f, 100.0f })
        EXPECT_LT (peakOf (bench.render (sine (220 / 44100.0, 4096, level))), 2) << level;
}

TEST (XPander, ReadsOldAndOddSettings)
{
    std::tuple<char const*, char const*, int64_t> const cases[] {
        { R"({"cutoffApproximation":false,"cutoffApproximationMode":1})", "cutoffApproximationMode", 2 },
        { R"({"cutoffApproximation":true,"cutoffApproximationMode":1})", "cutoffApproximationMode", 0 },
        { R"({"oversample":7})", "oversample", 2 },
        { R"({"oversample":-1})", "oversample", 0 },
    };

    for (auto const& [settings, key, expected] : cases)
        EXPECT_EQ (stateOf (TypeBench().add ("@XPANDF", settings)).get ("pluginSettings").get (key),
                   picojson::value (expected))
            << settings;
}
} // namespace
