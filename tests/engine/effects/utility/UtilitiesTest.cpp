#include "engine/effects/EffectCases.h"

#include <cstring>

namespace
{
using Frame = std::pair<float, float>;

Frame outputFor (TypeBench& bench, Frame input)
{
    Signal left { input.first }, right { input.second };
    bench.render (left, right);
    return { left[0], right[0] };
}

auto isNear (Frame expected)
{
    return testing::Pair (testing::FloatNear (expected.first, 1e-6f), testing::FloatNear (expected.second, 1e-6f));
}

TEST (Mono, FoldsTheChannelsAsTheModeSays)
{
    std::tuple<float, float, char const*, Frame> const cases[] {
        { 0.083f, 1, "L", { 0.75f, 0.75f } },
        { 0.084f, 1, "R", { 0.25f, 0.25f } },
        { 2 / 6.0f, 1, "L+R (-3dB)", { 0.707f, 0.707f } },
        { 3 / 6.0f, 1, "L+R (-6dB)", { 0.5f, 0.5f } },
        { 4 / 6.0f, 1, "L-R (+3dB)", { 0.707f, 0.707f } },
        { 5 / 6.0f, 1, "L-R (+6dB)", { 1, 1 } },
        { 1, 1, "Swapped", { 0.25f, 0.75f } },
        { 1, 0.5f, "Swapped", { 0.5f, 0.5f } },
    };

    for (auto const& [mode, dryWet, text, expected] : cases)
    {
        TypeBench bench;
        auto& mono = bench.add ("@Mono");
        bench.set (mono, "Mode", mode);
        bench.set (mono, "Dry/Wet", dryWet);
        mono.clearAllVoices(); // without the fade from the mode before

        EXPECT_EQ (textOf (mono, "Mode", mode), text);
        EXPECT_THAT (outputFor (bench, { 0.75f, 0.25f }), isNear (expected)) << text;
    }
}

TEST (Pan, FollowsItsFourLaws)
{
    std::tuple<char const*, float, float, Frame> const cases[] {
        { "", 0.5f, 1, { 0.7074115f, 0.7074115f } },
        { "", 1, 1, { 0, 1 } },
        { "", 0, 0.5f, { 1, 0.5f } },
        { R"({"linearFade":true})", 0.25f, 1, { 0.75f, 0.25f } },
        { R"({"unityCenterGain":true})", 0.5f, 1, { 1, 1 } },
        { R"({"unityCenterGain":true})", 0, 1, { 1.4136044f, 0 } },
        { R"({"unityCenterGain":true,"linearFade":true})", 0, 1, { 2, 0 } },
    };

    for (auto const& [settings, position, dryWet, expected] : cases)
    {
        TypeBench bench (48000);
        EffectSetup { "@Pan", settings, { { "Pan", position }, { "Dry/Wet", dryWet } } }.addTo (bench);
        EXPECT_THAT (outputFor (bench, { 1, 1 }), isNear (expected)) << settings << " at " << position;
    }
}

TEST (Pan, GlidesForItsTime)
{
    TypeBench bench (48000);
    auto& pan = bench.add ("@Pan", R"({"unityCenterGain":true,"linearFade":true,"dezipperTime":50})");
    bench.render (constant (1, 1));
    bench.set (pan, "Pan", 0);
    EXPECT_THAT (outputFor (bench, { 1, 1 }), isNear (Frame { 1.0026146f, 0.9973854f }));
}

TEST (Sanitize, SilencesWhatIsUnusableOrTooLoudWhateverTheDryWet)
{
    using Limits = std::numeric_limits<float>;

    TypeBench bench;
    auto& sanitize = bench.add ("@Sanitize");
    bench.set (sanitize, "Dry/Wet", 0);

    Signal left { 10, -10, Limits::quiet_NaN(), -Limits::infinity(), 1e-40f };
    Signal const usable { 9.99f, -9.99f, Limits::min(), -0.0f, 0.1f };
    auto right = usable;
    bench.render (left, right);

    // By their bits, which tell the zeros and subnormal numbers apart.
    EXPECT_EQ (std::memcmp (left.data(), silence (5).data(), 5 * sizeof (float)), 0);
    EXPECT_EQ (std::memcmp (right.data(), usable.data(), 5 * sizeof (float)), 0);

    bench.set (sanitize, "Threshold", 0.1f);
    EXPECT_EQ (outputFor (bench, { 0.99f, 1.01f }), Frame (0.99f, 0));
    EXPECT_EQ (textOf (sanitize, "Threshold", 1), "10.00 x");
}
} // namespace
