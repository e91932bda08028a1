#include "engine/effects/EffectCases.h"

namespace
{
TEST (Limiters, SettleBelowTheirCeilings)
{
    expectSteadyOutputs (
        {
            { { "@Limiter", "", { { "Hardness", 0 } } }, 0.75f, 0.75f },
            { { "@Limiter", "", { { "Hardness", 0 }, { "PreGain", 1 }, { "Oversample", 1 } } }, -0.5f, -0.95833f },
            { { "@NLLimiter" }, 1, 0.85185f },
            { { "@NLLimiter", "", { { "PreGain", 1 }, { "PostGain", 0 } } }, 0.4f, 0.25f },
            { { "@PeakLimiter" }, 0.1f, 0.1f },
            { { "@PeakLimiter" }, -2, -0.12589f },
        },
        88200);

    expectTexts ({
        { { "@Limiter" }, "PostGain", 1, "12.0 dB" },
        { { "@Limiter" }, "Oversample", 0.125f, "x2" },
        { { "@PeakLimiter" }, "Attack", 0, "1.0 ms" },
        { { "@QRLMT" }, "Release", 1, "100 ms" },
        { { "@QRLMT" }, "Threshold", 0.9375f, "-1.5 dB" },
    });

    expectCurves ({
        { { "@Limiter", "", { { "Hardness", 0 } } }, { 0, 0.25f, 0.5f, 0.75f, 0.875f } },
        { { "@NLLimiter", "", { { "PreGain", 0.75f } } }, { 0, 0.85185f, 1 } },
    });
}

TEST (Limiter, StartsEachOversamplingFromSilence)
{
    constexpr int crossfade = 4 * 128;

    TypeBench bench;
    auto& limiter = bench.add ("@Limiter");

    for (auto [value, delay] : { std::pair (0.25f, 5.0), { 0.5f, 5.5 }, { 0.75f, 5.75 }, { 1, 5.875 }, { 0.25f, 5 } })
    {
        bench.set (limiter, "Oversample", value);
        bench.render (silence (crossfade));
        EXPECT_NEAR (dot (bench.render (impulse (32, 0, 0.5f)), frameNumbers (0, 32)), 0.5 * delay, 1e-4);
        bench.render (constant (1, 32));
    }
}

TEST (PeakLimiter, CatchesAPeakBeforeItComesOut)
{
    auto const output = EffectSetup { "@PeakLimiter" }.render (impulse (88300, 88200));
    EXPECT_THAT (slice (output, 88200), isNear (impulse (100, 44, 0.128f)));
}

TEST (PeakLimiter, LetsNoPeakPassAtAnyAttack)
{
    // Peaks stand alone, so most come while an earlier one is still on its way out.
    std::mt19937 random (1);
    auto const input = generate (3 * 44100, [&] (int) { return random() % 1000 == 0 ? 1 : 0.01f; });

    for (float const attack : { 0.0f, 0.3f, 1.0f })
    {
        EffectSetup const limiter { "@PeakLimiter", "", { { "Attack", attack }, { "Release", 0 } } };
        EXPECT_LT (toDecibels (peakOf (limiter.render (input))), -17.85) << attack;
    }

    TypeBench bench;
    auto& limiter = bench.add ("@PeakLimiter");

    for (int at = 0; at < 3 * 44100; at += 441)
    {
        limiter.setParameter (indexOf (limiter, "Attack"), (float) (random() % 101) / 100);
        EXPECT_LT (toDecibels (peakOf (bench.render (slice (input, at, at + 441)))), -17.85) << "turned at " << at;
    }
}

TEST (PeakLimiter, NeverBoostsWhenItsThresholdRises)
{
    TypeBench bench;
    auto& limiter = bench.add ("@PeakLimiter");
    bench.render (constant (0.05f, 44100));
    bench.set (limiter, "Threshold", 0);
    EXPECT_LE (peakOf (bench.render (constant (0.05f, 1000))), 0.05f);
}

TEST (QuorvelLimiter, FollowsTheMeanOfBothSides)
{
    auto const output = EffectSetup { "@QRLMT" }.render (constant (1, 8000));
    EXPECT_EQ (slice (output, 0, 181), constant (1, 181));
    EXPECT_LT (output[181], 1);
    EXPECT_NEAR (output.back(), 0.8403f, 2e-3);

    TypeBench bench;
    bench.add ("@QRLMT");
    Signal left = constant (1, 1000), right = constant (-1, 1000);
    bench.render (left, right);
    EXPECT_EQ (left.back(), 1);
}
} // namespace
