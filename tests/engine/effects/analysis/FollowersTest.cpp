// The effects that publish a measure of their input.
#include "engine/effects/EffectCases.h"
#include "engine/framework/Displays.h"
#include "engine/plugins/Links.h"

using namespace Vto;

namespace
{
Signal publishedBy (VtoEffect& effect)
{
    auto const& values = dynamic_cast<VtoQmodSource&> (effect).values;
    return { values.begin(), values.end() };
}

void play (TypeBench& bench, Signal left, Signal right) { bench.render (left, right); }

std::string source (int selection) { return R"({"sourceSelection":)" + std::to_string (selection) + "}"; }
} // namespace

TEST (Analysis, LeavesTheSoundAsItIs)
{
    auto const input = noise (10000, 2);

    for (auto const* id :
         { "@FXCAPTURE", "@ENVFL", "@RMSEST", "@FXVU", "@XTRHPS", "@ZCEXT", "@2dvs", "@SVIS", "@SPVIS" })
        EXPECT_TRUE (EffectSetup ({ id, {}, { { "Dry/Wet", 0.5f } } }).render (input) == input) << id;
}

TEST (Followers, PublishTheMeasureOfTheirSource)
{
    struct Case
    {
        EffectSetup setup;
        float left, right;
        int frames;
        float published;
    };

    for (auto const& c : std::vector<Case> {
             { { "@ENVFL" }, 1, 0, 4, 0.98022f },
             { { "@ENVFL" }, 0, 1, 100, 0 },
             { { "@ENVFL", source (1) }, 1, -0.25f, 100, 0.25f },
             { { "@ENVFL", source (2) }, 0.75f, -0.25f, 100, 0.5f },
             { { "@ENVFL", source (3) }, 1, 1, 100, 0 },
             { { "@ENVFL", {}, { { "Attack", 1 } } }, 1, 0, 6615, 0.63212f },
             { { "@ENVFL", {}, { { "Pre-Gain", 0.5f } } }, 0.1f, 0, 100, 0.39811f },
             { { "@ENVFL", {}, { { "Pre-Gain", 1 } } }, 0.1f, 0, 100, 1 },
             { { "@RMSEST" }, 0.5f, 0, 44, 0.56219f },
             { { "@RMSEST", {}, { { "Window", 1 } } }, 0.5f, 0, 441, 0.56219f },
             { { "@RMSEST", source (1) }, 0.5f, 0, 1000, 0 },
             { { "@RMSEST", source (2) }, 0.3f, -0.4f, 1000, 0.5f },
             { { "@RMSEST", source (2) }, 1, 1, 1000, 1 },
             { { "@RMSEST", source (-1) }, 1, 1, 1000, 0 },
             { { "@ZCEXT" }, 0.1f, -1, 1, 1 },
             { { "@ZCEXT" }, 0, 1, 1, 0 },
             { { "@ZCEXT", source (1) }, -1, 0.1f, 1, 1 },
             { { "@ZCEXT", source (2) }, 1, -1, 1, 0 },
             { { "@ZCEXT", source (7) }, 1, 1, 1, 0 },
         })
    {
        TypeBench bench;
        auto& effect = c.setup.addTo (bench);
        play (bench, constant (c.left, c.frames), constant (c.right, c.frames));
        EXPECT_NEAR (publishedBy (effect)[0], c.published, 2e-4) << c.setup.describe();
    }
}

TEST (Followers, FallByTheirTimeAndOutliveASampleThatIsNoNumber)
{
    for (auto const& [id, afterTenMs] : { std::pair ("@ENVFL", 0.5f * 0.36788f), { "@RMSEST", 0.70711f * 0.00666f } })
    {
        TypeBench bench;
        auto& effect = bench.add (id);
        bench.render ({ NAN, INFINITY });
        bench.render (constant (0.5f, 1000));
        bench.render (silence (441));
        EXPECT_NEAR (publishedBy (effect)[0], afterTenMs, 5e-4) << id;
    }
}

TEST (Followers, PublishSilenceOnceTheyAreBypassed)
{
    for (char const* id : { "@FXVU", "@Compressor", "@ENVFL", "@RMSEST", "@ZCEXT", "@XTRHPS" })
    {
        TypeBench bench;
        auto& effect = bench.add (id);
        bench.render (silence (44100));
        auto const atRest = publishedBy (effect);

        bench.render (sine (0.01, 44100));
        bench.render (constant (0.5f, 100));
        EXPECT_NE (publishedBy (effect), atRest) << id;

        effect.setBypassed (true);
        bench.render (sine (0.01, 44100));
        EXPECT_THAT (publishedBy (effect), isNear (atRest)) << id;
    }
}

TEST (Followers, ShowTheirTimes)
{
    expectTexts ({ { { "@ENVFL" }, "Attack", 0, "0.0 ms" },
                   { { "@ENVFL" }, "Attack", 1, "150 ms" },
                   { { "@ENVFL", R"({"maxRelease":2000})" }, "Release", 1, "2.00 s" },
                   { { "@ENVFL" }, "Pre-Gain", 1, "24.00 dB" },
                   { { "@RMSEST" }, "Window", 1, "10.0 ms" } });
}

TEST (ZeroCrossingExtractor, JudgesAPieceByItsOwnFirstSample)
{
    TypeBench bench;
    auto& effect = bench.add ("@ZCEXT");
    float samples[] { -1, 1, -1 }, *channels[] { samples, samples };
    effect.processRange (channels, channels, 1, 2);
    EXPECT_EQ (publishedBy (effect)[0], 1);
}

TEST (VuMeter, PublishesTheSameWhetherOrNotItIsShown)
{
    TypeBench bench;
    auto& effect = bench.add ("@FXVU", R"({"dbMode":true,"dbMin":-40})");
    auto& meter = *dynamic_cast<Ostrak::VuMeterProviderInterface&> (effect).getVuMeterProvider();

    auto const publishedFor = [&] (float left, float right)
    {
        play (bench, constant (left, 128), constant (right, 128));
        return publishedBy (effect);
    };

    EXPECT_THAT (publishedFor (0.1f, -2), isNear ({ 0.1f, 1, 1 }));
    meter.addUser();
    EXPECT_NEAR (meter.getLevel (0), 0.5f, 1e-4);
    EXPECT_THAT (publishedFor (0, 0), isNear ({ 0.099f, 1, 1 }));
    meter.removeUser();
    EXPECT_THAT (publishedFor (0, 0), isNear ({ 0.09801f, 1, 1 }));
}

TEST (PitchDetection, PublishesTheNoteOfEachFullBlockAndKeepsItThroughSilence)
{
    struct Case
    {
        float rate;
        std::string settings;
        int blockLength;
    };

    for (auto const& c : std::vector<Case> { { 44100, "", 4096 },
                                             { 48000, "", 4096 },
                                             { 44100, R"({"latency":3000,"sourceSelection":2})", 2048 },
                                             { 44100, R"({"latency":1000000000000})", 65536 } })
    {
        SCOPED_TRACE (c.settings);
        TypeBench bench (c.rate);
        auto& effect = bench.add ("@XTRHPS", c.settings);

        bench.render (sine (440.0 / c.rate, c.blockLength - 1));
        EXPECT_EQ (publishedBy (effect)[0], 0);
        bench.render (silence (1));
        EXPECT_NEAR (publishedBy (effect)[0], 69 / 127.0, 0.003);
        bench.render (silence (c.blockLength));
        EXPECT_NEAR (publishedBy (effect)[0], 69 / 127.0, 0.003);
    }
}
