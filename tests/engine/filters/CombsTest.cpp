#include "tests/engine/filters/FilterBench.h"

namespace
{
TEST (Combs, EchoAfterOnePeriod)
{
    std::pair<char const*, std::vector<std::pair<size_t, float>>> const cases[] {
        { "@COMB", { { 0, 1 }, { 136, 0 }, { 137, 0.17489f }, { 138, 0.32511f } } },
        { "@Allpass", { { 0, 0.5f }, { 137, 0.34979f }, { 138, 0.56277f }, { 139, -0.16255f } } },
    };

    for (auto const& [id, samples] : cases)
    {
        auto const response = FilterBench (id, { { "Feedback", 0.75f } }).render (impulse (200));

        for (auto const& [frame, expected] : samples)
            EXPECT_NEAR (response[frame], expected, 1e-4) << id << " at " << frame;
    }
}

TEST (Combs, TheCombIsInTune)
{
    for (float const key : { 64.0f, 102.0f })
    {
        FilterBench bench ("@COMB", { { "Feedback", 0.99f }, { "Cutoff", key / 127 } });
        double const hz = 440 * std::exp2 ((key - 69) / 12), rate = 44100;
        auto const ringing = slice (bench.render (impulse (44100)), 4410);
        auto const cents = [&] (double offset) { return levelAt (ringing, hz * std::exp2 (offset / 1200) / rate); };

        EXPECT_GT (cents (0), cents (-4)) << hz;
        EXPECT_GT (cents (0), cents (4)) << hz;
    }
}

TEST (Combs, HaveRoomForTheSpreadAtTheLowestCutoff)
{
    std::tuple<char const*, char const*, int> const cases[] {
        { "@COMB", "{}", 100 },
        { "@Allpass", R"({"maxStereoSpread":441})", 1920 },
        { "@Allpass", R"({"maxStereoSpread":-50})", 0 },
    };

    for (auto const& [id, settings, later] : cases)
    {
        FilterBench bench (id, { { "Cutoff", 0 }, { "Feedback", 0.75f }, { "Stereo Spread", 1 } }, settings, 192000);
        Signal left = impulse (30000), right = left;
        bench.render (left, right);
        EXPECT_NEAR (loudestFrame (slice (left, 1)), 23484, 2) << id;
        EXPECT_NEAR (loudestFrame (slice (right, 1)) - loudestFrame (slice (left, 1)), later, 1) << id;
    }
}

TEST (Combs, TheDelayGlidesForItsTime)
{
    // Without feedback the allpass is a plain delay, from 137.65 samples to 22.
    auto const delayAfter = [] (char const* settings, int frames)
    {
        constexpr float unit = 1024; // no loop keeps a sound as loud as a frame's plain number
        auto const numbers = [] (int first, int count)
        { return generate (count, [=] (int i) { return (float) (first + i) / unit; }); };

        FilterBench bench ("@Allpass", {}, settings);
        bench.render (numbers (-200, 200));
        bench.set (bench.filter, "Cutoff", 0.75f);
        return (float) frames - bench.render (numbers (0, frames + 1)).back() * unit;
    };

    EXPECT_NEAR (delayAfter ("{}", 701), 22 + 115.65 / M_E, 0.1);
    EXPECT_NEAR (delayAfter (R"({"delayTimeDezipper":0})", 0), 22, 0.1);
}

TEST (Combs, TheAllpassKeepsWhatItHidesWhenItsFeedbackFalls)
{
    for (double period = 137; period < 139; period += 0.2) // somewhere there it is in tune
    {
        FilterBench bench ("@Allpass", { { "Feedback", 0.99f } });
        auto const tone = sine (0.5 / period, 88200, 0.5f);
        bench.render (slice (tone, 0, 44100));
        bench.set (bench.filter, "Feedback", 0.5f);
        EXPECT_LT (peakOf (bench.render (slice (tone, 44100))), 1.5f) << period;
    }
}

TEST (Combs, TheAllpassFallsSilentAfterAllOfItWasFedBack)
{
    for (float const feedback : { 0.0f, 1.0f })
    {
        FilterBench bench ("@Allpass");
        bench.render (sine (0.0025, 22050));
        bench.set (bench.filter, "Feedback", feedback);
        bench.render (sine (0.0025, 22050));
        bench.render (silence (5 * 44100));
        EXPECT_LT (peakOf (bench.render (silence (4410))), 1e-3) << feedback;
    }
}

TEST (Combs, HostAnEffectInTheirLoop)
{
    for (auto const& [id, direct, at, echo] :
         { std::tuple ("@COMB", 1.0f, 138, -0.32511f), { "@Allpass", 0.5f, 139, 0.16255f } })
    {
        FilterBench bench (id, { { "Feedback", 0.75f } });
        auto* inverter = bench.filter.addEffect ("@Gain", "inverter");
        ASSERT_NE (inverter, nullptr);
        inverter->setProgramState (json (R"({"pluginSettings":{"invert":true,"centerGain":0}})"), false);
        bench.set (*inverter, "Gain", 0.50001f); // its settings count from the next change on
        bench.render (silence (8192));

        auto const response = bench.render (impulse (200));
        EXPECT_NEAR (response[0], direct, 1e-4) << id;
        EXPECT_NEAR (response[(size_t) at], echo, 1e-4) << id;
    }
}

TEST (Combs, TheAllpassFeedsAHostedEffectOnlyTheEcho)
{
    FilterBench bench ("@Allpass", { { "Feedback", 0.75f } });
    bench.filter.addEffect ("@Rectifier", {}); // would take away what is fed back inverted
    EXPECT_NEAR (bench.render (impulse (200))[139], -0.16255f, 1e-4);
}

TEST (Combs, TheAllpassForgetsWhatItHidWithAHostedEffectWhenThatGoes)
{
    FilterBench bench ("@Allpass", { { "Feedback", 0.99f } });
    bench.filter.addEffect ("@Gain", {});
    auto const tone = sine (0.5 / 138.65, 88200, 0.5f);
    bench.render (slice (tone, 0, 44100));
    bench.filter.setFeedbackPlugin (nullptr);
    EXPECT_LT (peakOf (bench.render (slice (tone, 44100))), 1.5f);
}
} // namespace
