#include "engine/TypeBench.h"

namespace
{
TEST (Gain, FollowsItsTwoSegments)
{
    struct Case
    {
        char const* settings;
        float gain, dryWet, factor;
        char const* text;
    };

    for (auto const& c : {
             Case { "", 0.5f, 1, 1, "0.0 dB" },
             Case { "", 0, 1, 0, "-oo" },
             Case { "", 0.25f, 1, 0.5f, "-6.0 dB" },
             Case { "", 0.75f, 1, 1.49763f, "3.5 dB" },
             Case { "", 1, 0, 1, "6.0 dB" },
             Case { R"({"centerGain":0,"invert":true})", 0.5f, 1, -1, "0.0 dB" },
             Case { R"({"centerGain":0,"invert":true})", 0.5f, 0.5f, 0, "0.0 dB" },
             Case { R"({"centerGain":0,"linear":false})", 0.75f, 1, 1.41254f, "3.0 dB" },
             Case { R"({"minGain":-1000.0,"maxGain":6.0})", 0.5f, 1, 0.99763f, "-0.0 dB" },
         })
    {
        SCOPED_TRACE (testing::Message() << c.settings << " at " << c.gain);
        TypeBench bench;
        auto& gain = bench.add ("@Gain", c.settings);
        bench.set (gain, "Gain", c.gain);
        bench.set (gain, "Dry/Wet", c.dryWet);

        EXPECT_NEAR (bench.render (constant (1, 4096)).back(), c.factor, 1e-5);
        EXPECT_EQ (textOf (gain, "Gain", c.gain), c.text);
    }
}

TEST (Gain, GlidesAtTheSampleRateAndArrivesExactly)
{
    TypeBench bench;
    auto& gain = bench.add ("@Gain");
    bench.setSampleRate (48000);
    EXPECT_EQ (bench.render (constant (1, 1)).front(), 1);

    bench.set (gain, "Gain", 0);
    auto const output = bench.render (constant (1, 2600));
    EXPECT_NEAR (output[63], 0.846, 1e-3);
    EXPECT_EQ (output.back(), 0);
}
} // namespace
