#include "engine/effects/EffectCases.h"
#include "engine/effects/analysis/TwoDVisualizer.h"

#include <thread>

using namespace Vto;

namespace
{
Ostrak::ISampleDataProviderInterface& displayOf (VtoEffect& effect)
{
    return dynamic_cast<Ostrak::ISampleDataProviderInterface&> (effect);
}

/** Calls for the UI thread wait until the bench idles. */
void renderOnAnotherThread (TypeBench& bench, Signal const& input)
{
    std::thread ([&] { bench.render (input); }).join();
}

/** At this rate 440 Hz is the middle of a bin. */
constexpr float binRate = 440.0f * 4096 / 40;
} // namespace

TEST (TwoDVisualizer, KeepsTheLatestFramesInterleaved)
{
    TypeBench bench;
    auto& effect = dynamic_cast<TwoDVisualizerEffect&> (bench.add ("@2dvs"));
    auto left = frameNumbers (0, 8192 + 100), right = constant (-1, 8192 + 100);
    bench.render (left, right);

    EXPECT_EQ (effect.getCaptureRange(), std::pair (0, 200));
    EXPECT_THAT ((Signal { effect.ring[198], effect.ring[199], effect.ring[200] }), isNear ({ 8291, -1, 100 }));
}

TEST (SignalVisualizer, ShowsAWaveFromItsRisingCrossingWhileSomebodyLooks)
{
    TypeBench bench;
    auto& effect = bench.add ("@SVIS");
    auto& display = displayOf (effect);

    auto const refreshes = [&]
    {
        int const before = display.changeCounter;
        std::this_thread::sleep_for (std::chrono::milliseconds (110));
        bench.idle();
        return display.changeCounter - before;
    };

    std::unique_ptr<Ostrak::SampleProvider> viewer (display.getWaveformProvider (0, 1, 1));

    // Both sides add up, and 513 points of resolution make half a sample for each.
    for (int const frames : { 2000, 2037 })
    {
        bench.render (generate (frames, [] (int i) { return (i % 200 - 100) * 0.005; }));
        EXPECT_EQ (refreshes(), 1);
        EXPECT_THAT (slice (drawnCurveOf (effect, 513), 0, 150),
                     isNear (generate (150, [] (int i) { return (i - 2) * 0.005; })));
    }

    EXPECT_TRUE (std::isfinite (viewer->getValue (255)));
    viewer = nullptr;
    EXPECT_EQ (refreshes(), 0);
}

TEST (SpectrumVisualizer, ShowsASineAtItsNoteAndLevel)
{
    for (auto const& [settings, height] : std::vector<std::pair<std::string, float>> {
             { R"("window":false,"sourceSelection":0)", 1 - 12.0412f / 96 },
             { R"("window":false,"dbScale":0)", 1 - 6.0206f / 96 },
             { R"("window":false,"dbScale":48,"visuScale":0.5)", 1 - 12.0412f / 48 },
             { R"("window":false,"dbMode":false,"visuScale":0.5,"interpolate":false)", 0.125f },
             { R"("dbMode":false)", 0.5f * (0.75f + 0.25f * 8 / 15) }, // the mean of the window
         })
    {
        SCOPED_TRACE (settings);
        TypeBench bench (binRate);
        auto& effect = bench.add ("@SPVIS", R"({"firstNote":37,"lastNote":101,)" + settings + "}");
        bench.render (sine (440.0 / binRate, 4096, 0.5f));

        auto const curve = drawnCurveOf (effect, 512);
        ASSERT_EQ (curve.size(), 2048u);
        EXPECT_NEAR (curve[1024], height, 1e-3);
        EXPECT_LT (curve[2000], 0.01f);

        bench.render (silence (4096));
        EXPECT_EQ (peakOf (drawnCurveOf (effect, 512)), 0);
    }
}

TEST (SpectrumVisualizer, FollowsTheRateAndLimitsItsSize)
{
    for (auto const& [rate, base, points] :
         std::vector<std::tuple<float, std::string, size_t>> { { 48000, "4096", 2048 },
                                                               { 96000, "4096", 4096 },
                                                               { 32000, "4096", 1024 },
                                                               { 44100, "-1", 16 },
                                                               { 44100, "1000000000000", 32768 } })
    {
        TypeBench bench;
        auto& effect = bench.add ("@SPVIS", R"({"firstNote":-5,"lastNote":200,"baseFFTSize":)" + base + "}");
        bench.setSampleRate (rate);
        bench.render (constant (-0.25f, 65536)); // the lowest bin is negative

        auto const curve = drawnCurveOf (effect, 512);
        EXPECT_EQ (curve.size(), points);
        EXPECT_TRUE (isFinite (curve) && curve[0] > 0) << rate << " " << base;
    }
}

TEST (SpectrumVisualizer, OutlivesALostCallAndIsNotCalledOnceItIsGone)
{
    TypeBench bench;
    auto& display = displayOf (bench.add ("@SPVIS"));
    int const before = display.changeCounter;

    renderOnAnotherThread (bench, noise (4096));
    std::thread (
        [&]
        {
            for (int i = 0; i < 100000; ++i)
                bench.hub.callOnUiThread ([] (void*, void*) {}, nullptr, nullptr);
        })
        .join();
    bench.idle();
    ASSERT_EQ (display.changeCounter, before);

    renderOnAnotherThread (bench, noise (2 * 4096));
    bench.idle();
    EXPECT_EQ (display.changeCounter, before + 1);

    renderOnAnotherThread (bench, noise (4096));
    bench.effects.clear();
    bench.idle();
}

TEST (VisualizerThreads, OneRendersWhileAnotherDrawsAndResizes)
{
    TypeBench bench;
    auto &scope = bench.add ("@SVIS"), &spectrum = bench.add ("@SPVIS");
    std::unique_ptr<Ostrak::SampleProvider> const viewer (displayOf (scope).getWaveformProvider (0, 512, 1));
    std::atomic<bool> done { false };

    std::thread audio (
        [&, input = noise (512)]
        {
            while (! done)
                bench.render (input);
        });

    for (int round = 0; displayOf (scope).changeCounter < 4 || displayOf (spectrum).changeCounter < 20; ++round)
    {
        spectrum.setProgramState (
            json (R"({"pluginSettings":{"baseFFTSize":)" + std::to_string (64 << round % 4) + "}}"), false);
        spectrum.rebuildVoices (true, true);
        std::this_thread::sleep_for (std::chrono::milliseconds (2));
        bench.idle();
        EXPECT_TRUE (isFinite (drawnCurveOf (scope, 512)) && isFinite (drawnCurveOf (spectrum, 512)));
    }

    done = true;
    audio.join();
}
