#include "support/RealtimeProbe.h"
#include "synthfx/dsp/Filters.h"
#include "synthfx/dsp/Generators.h"
#include "synthfx/dsp/Ring.h"
#include "synthfx/dsp/Spectral.h"
#include "tools/support/ModuleBench.h"

#include <gtest/gtest.h>

using namespace Belvik::Qz4M;
using namespace bench;

namespace
{
template <typename Function>
Channel map (Channel samples, Function&& function)
{
    for (float& x : samples)
        x = float (function (x));

    return samples;
}

template <typename Function>
double responseAt (double hertz, Function&& function)
{
    return toDecibels (levelAt (slice (map (sine (hertz, second), function), second / 2), hertz));
}
} // namespace

TEST (AllpassCrossover, SplitsAtItsFrequency)
{
    AllpassCrossover crossover;
    crossover.setFrequency (0.1);
    float high = 0.0f;
    EXPECT_NEAR (responseAt (2400.0, [&] (float x) { return crossover.process (x); }), -3.01, 0.01);
    EXPECT_NEAR (responseAt (2400.0, [&] (float x) { return crossover.process (x, &high), high; }), -3.01, 0.01);
    EXPECT_LT (responseAt (4800.0, [&] (float x) { return crossover.process (x); }), -46.0);
}

TEST (SmoothedBiquad, StaysStableAtLowFrequenciesAndSweepsWithoutAThump)
{
    SmoothedBiquad biquad;
    const auto filter = [&] (float x) { return biquad.process (both (x))[0]; };
    biquad.setLowPass (true, 20.0f, 0.7f, 1.0f, 44100.0f);
    biquad.setLowPass (false, 30.0f, 0.7f, 1.0f, 44100.0f);
    map (noise (2000), filter);
    EXPECT_LT (peakOf (slice (map (silence (second), filter), second / 2)), 1.0e-9f);

    biquad.setHighPass (true, 20.0f, 0.7f, 1.0f, rate);
    map (sine (30.0, second), filter);
    biquad.setHighPass (false, 1000.0f, 0.7f, 1.0f, rate);
    EXPECT_LT (peakOf (map (sine (30.0, second), filter)), 1.1f);
}

TEST (Filters, StayCalmWhenTheirFrequencyFallsAtOnce)
{
    const Channel input = map (noise (second / 2, 0.5f), [frame = 0] (float x) mutable
                               { return x + 0.5f - float (frame++ % 441) / 441.0f; }); // and a saw

    const auto expectCalm = [&] (const char* filter, auto tune, auto process)
    {
        tune (0.5f);
        map (input, process);
        tune (0.0008f);
        EXPECT_LT (peakOf (map (input, process)), 2.0f) << filter;
    };

    SmoothedBiquad biquad;
    const auto run = [&] (float x) { return biquad.process (both (x))[0]; };
    expectCalm (
        "low-pass", [&] (float v) { biquad.setLowPass (false, v * rate / 2.0f, 8.0f, 1.0f, rate); }, run);
    expectCalm (
        "high-pass", [&] (float v) { biquad.setHighPass (false, v * rate / 2.0f, 8.0f, 1.0f, rate); }, run);

    BiquadUnit unit;
    unit.prepare (rate);
    expectCalm (
        "unit", [&] (float v) { unit.setParameters (BiquadUnit::lowPass, 1, v, 1.414f, 0.0f); },
        [&] (float x) { return unit.process (both (x))[0]; });

    AllpassCrossover crossover;
    float high = 0.0f;
    const auto tune = [&] (float v) { crossover.setFrequency (v); };
    expectCalm ("low band", tune, [&] (float x) { return crossover.process (x); });
    expectCalm ("high band", tune, [&] (float x) { return crossover.process (x, &high), high; });
}

TEST (SmoothedBiquad, SoundsInASeriesAsItDoesFrameByFrame)
{
    SmoothedBiquad together[5], oneByOne[5];
    const Channel input = noise (second);
    Channel left = input, right = silence (second);

    for (auto* biquads : { together, oneByOne })
    {
        biquads[0].setHighPass (true, 40.0f, 0.7f, 1.0f, rate);
        biquads[4].setHighShelf (true, 3000.0f, 0.8f, 0.7f, 1.0f, rate);
    }

    for (int start = 0, part = 0; start < second; ++part)
    {
        const int frames = std::min (part % 3 == 0 ? 1 : 200, second - start);
        const float amplitude = part > 50 && part < 150 ? 2.0f : 1.0f; // at 1 it passes the signal

        for (auto* biquads : { together, oneByOne })
        {
            biquads[1].setPeaking (false, 60.0f, amplitude, 5.0f, 1.0f, rate);
            biquads[3].setLowPass (false, 5000.0f, 0.7f, 1.0f, rate);
        }

        const Block block { &left[size_t (start)], &right[size_t (start)], &left[size_t (start)],
                            &right[size_t (start)], frames };
        processSeries (together, block, [] (Stereo x) { return x; });

        for (int frame = 0; frame < frames; ++frame, ++start)
            ASSERT_NEAR (block.outLeft[frame], processSeries (oneByOne, Stereo { input[size_t (start)] })[0], 1.0e-6f)
                << start;
    }
}

TEST (MultiPoleFilter, BacksOffAtTheStabilityLimit)
{
    const std::tuple<int, float, float, float> cases[] { { 0, 1.0740f, 1.0908f, 1.0020f },
                                                         { 1, 1.0740f, 1.0908f, 1.0505f },
                                                         { 6, 0.8173f, 1.2962f, 1.2962f } };

    for (const auto& [mode, damping, g, g2] : cases)
    {
        MultiPoleFilter filter;
        filter.mode = mode;
        filter.setCutoffAndResonance (0.45f, 0.0f);
        EXPECT_NEAR (filter.e, damping, 2.0e-4f);
        EXPECT_NEAR (filter.g, g, 2.0e-4f);
        EXPECT_NEAR (filter.g2, g2, 2.0e-4f);
    }
}

TEST (DJFilter, SweepsToEitherSideAndBackToBypass)
{
    DJFilter dj;
    dj.prepare (rate);
    const auto filter = [&] (float x) { return dj.process (both (x))[0]; };
    dj.setLowPassPosition (1.0f / 3.0f);
    EXPECT_NEAR (responseAt (200.0, filter), -3.1, 0.1);
    EXPECT_LT (responseAt (2000.0, filter), -39.0);
    dj.setHighPassPosition (2.0f / 3.0f);
    EXPECT_LT (responseAt (200.0, filter), -39.0);
    dj.setCentre();
    EXPECT_NEAR (responseAt (200.0, filter), 0.0, 1.0e-4);
}

TEST (Ring, ReadsAcrossItsSeam)
{
    Ring<float> ring;
    ring.resize (7);

    for (int n = 0; n < 30; ++n)
    {
        ring.write (float (n));

        for (float delay = 0.0f; delay <= 4.75f && n >= 7; delay += 0.25f)
        {
            EXPECT_FLOAT_EQ (ring.read (delay), float (n) - delay);
            EXPECT_FLOAT_EQ (ring.readTwice (delay), 2.0f * (float (n) - delay) - 0.5f);
            EXPECT_EQ (ring.readSidesTwice (Stereo { 0.0f, delay })[1], ring.readTwice (delay));
        }
    }
}

TEST (Generators, NoiseAndSoftLock)
{
    EXPECT_NEAR (NoiseLcg16().nextUnipolar(), 0.342824f, 1.0e-6f);

    auto samples = silence (second);
    fillRandomBipolar (samples.data(), second);
    EXPECT_NEAR (rmsOf (samples), std::sqrt (1.0 / 3.0), 0.01);

    auto others = silence (second);
    RandomNoise().fillBipolar (others.data(), second);
    EXPECT_LT (std::abs (correlation (samples, others)), 0.5) << "two instances hiss alike";

    EXPECT_NEAR (getSoftLockCorrection (0.9f, -0.9f, 2.0f, 1.0f), 4.0f * 0.2f, 1.0e-5f);
}

TEST (Generators, QuadraturePairsShiftAFrequency)
{
    HilbertTransformer splitter;
    QuadratureOscillator oscillator { 0, uint32_t (100.0 / rate * 0x1p32) };
    const auto shifted = map (sine (1000.0, second),
                              [&] (float x)
                              {
                                  splitter.process (x);
                                  return sum (oscillator.next() * Stereo { splitter.Q, splitter.I });
                              });

    EXPECT_NEAR (levelAt (shifted, 1100.0), 1.0, 0.001);
    EXPECT_LT (levelAt (shifted, 900.0), 0.001);
}

TEST (OverlapFFT, RebuildsItsInputOneFrameLateInRealTime)
{
    struct Untouched : OverlapFFT
    {
        void processFrame (float*, int32_t) override {}
    } fft;

    fft.setSize (2048, 4);
    const auto input = noise (8192);
    Sound sound (input);
    float* const channels[] { sound.left.data(), sound.right.data() };

    {
        const RealtimeProbe probe;
        fft.setSize (2048, 4);
        fft.process (channels, channels, 8192, 0);
        EXPECT_EQ (probe.GetAllocations() + probe.GetLocks(), 0);
    }

    EXPECT_LT (peakOf (difference (map (slice (sound.right, 2048), [] (float x) { return x / 3.0f; }), input)),
               1.0e-4f);
}

TEST (LinearPrediction, FindsTheFilterThatMadeASignal)
{
    const float onePole[] { -0.5f }, threePoles[] { -0.7f, 0.4f, 0.2f }, gain = 1.0f;
    float found[3];
    LatticeFilter lattice;

    auto response = impulse (64);
    lattice.configure (onePole, 1, &gain, 1);
    lattice.process (response.data(), 64, 1);
    EXPECT_EQ (slice (response, 0, 3), (Channel { 1.0f, 0.5f, 0.25f }));
    EXPECT_NEAR (computeLpc (found, 1, response.data(), 64), 1.0008f, 1.0e-4f);
    EXPECT_NEAR (found[0], -0.4995f, 1.0e-4f);

    response = impulse (255);
    lattice.configure (threePoles, 3, &gain, 1);
    lattice.process (response.data(), 255, 1);
    computeLpc (found, 3, response.data(), 255);

    for (int i = 0; i < 3; ++i)
        EXPECT_NEAR (found[i], threePoles[i], 0.01f);
}
