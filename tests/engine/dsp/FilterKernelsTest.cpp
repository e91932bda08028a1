#include "engine/dsp/Biquad.h"
#include "engine/dsp/Fft.h"
#include "engine/dsp/FilterModels.h"
#include "engine/dsp/MixedOutputSvf.h"
#include "engine/dsp/OnePole.h"
#include "tools/support/Signals.h"

#include <gtest/gtest.h>

using namespace signals;

namespace
{
template <class Process>
double gainAt (double cycles, Process process)
{
    auto const input = sine (cycles, 16000, 0.1f);
    auto const output = generate (16000, [&] (int i) { return process (input[(size_t) i]); });
    return levelAt (slice (output, 8000), cycles) / 0.1;
}

TEST (OnePole, TheSmallFiltersHaveTheirCornerAtTheCutoff)
{
    Vto::OnePole<float> onePole;
    onePole.setCutoff (0.2f);
    EXPECT_NEAR (gainAt (0.2, [&] (float x) { return onePole.lowPass (x); }), M_SQRT1_2, 1e-3);

    Vto::DcBlocker<float> blocker;
    blocker.setCutoff (48, 48000);
    EXPECT_NEAR (gainAt (0.001, [&] (float x) { return blocker.process (x); }), M_SQRT1_2, 1e-2);

    Vto::ClampedSvf<float> svf;
    svf.set (0.1f, 0.25f);
    EXPECT_NEAR (gainAt (0.1, [&] (float x) { return svf.process (x), svf.low; }), 4, 1e-2);

    svf.process (100);
    EXPECT_EQ (svf.low, 1);
}

TEST (Biquad, EachTypeHasItsGainsBelowAtAndAboveItsFrequency)
{
    struct
    {
        int type;
        float gainDb, below, at, above;
    } const cases[] {
        { Vto::lowPass, 0, 1, 0.707f, 0 },      { Vto::highPass, 0, 0, 0.707f, 1 },
        { Vto::bandPass, -9, 0.03f, 1, 0 },     { Vto::notch, 0, 1, 0, 1 },
        { Vto::peak, 6.02f, 1, 2, 1 },          { Vto::peak, -6.02f, 1, 0.5f, 1 },
        { Vto::lowShelf, 6.02f, 2, 1.581f, 1 }, { Vto::highShelf, -6.02f, 1, 0.632f, 0.5f },
        { Vto::noBiquad, 6, 1, 1, 1 },
    };

    for (auto const& [type, gainDb, below, at, above] : cases)
    {
        for (bool approximate : { false, true })
        {
            // The approximate tangent starts with a slope of 3.
            double const centre = approximate ? 0.05 * 3 / Vto::piAs<double> * 1.004 : 0.05;
            Vto::Biquad<float> biquad { Vto::designBiquad (type, 0.05f, 0.7071f, gainDb, approximate), {} };
            auto const process = [&] (float x) { return biquad.process (x); };

            EXPECT_NEAR (gainAt (0.001, process), below, 0.02) << type;
            EXPECT_NEAR (gainAt (centre, process), at, 0.02) << type;
            EXPECT_NEAR (gainAt (0.49, process), above, 0.02) << type;
        }
    }
}

TEST (Biquad, FallsSilentHoweverLowItsFrequencyIs)
{
    for (int type = Vto::lowShelf; type < Vto::noBiquad; ++type)
    {
        for (float const gainDb : { -48.0f, -24.0f, 0.0f, 36.0f })
        {
            for (float cycles = 2e-5f; cycles < 0.01f; cycles *= 1.1f)
            {
                Vto::Biquad<float> biquad { Vto::designBiquad (type, cycles, 0.7071f, gainDb), { 0, 1 } };

                for (int i = 0; i < 20000; ++i)
                    biquad.process (0);

                EXPECT_LT (std::hypot (biquad.state.band, biquad.state.low), 1)
                    << type << " at " << cycles << ", " << gainDb << " dB";
            }
        }
    }
}

TEST (Biquad, PlaysNothingLouderForBeingRetuned)
{
    struct
    {
        int type;
        float q, gainDb, nextQ, nextGainDb;
    } const cases[] {
        { Vto::bandPass, 10, 0, 0.1f, 0 },
        { Vto::notch, 10, 0, 0.1f, 0 },
        { Vto::peak, 10, 12, 0.1f, 12 },
        { Vto::peak, 10, 0, 10, 12 },
    };

    for (auto const& [type, q, gainDb, nextQ, nextGainDb] : cases)
    {
        for (int const before : { 8000, 8060, 8125, 8190 }) // wherever the tone is in its period of 500 frames
        {
            constexpr float cycles = 0.002f;
            constexpr int after = 1000;
            Vto::GlidingBiquad<float> biquad;
            auto tone = sine (cycles, before + after);
            auto const play = [&] (auto process, int offset, int frames)
            { std::transform (&tone[offset], &tone[offset] + frames, &tone[offset], process); };

            biquad.setTarget (Vto::designBiquad (type, cycles, q, gainDb));
            biquad.settle();
            biquad.duringPiece (0, before, play);
            biquad.setTarget (Vto::designBiquad (type, cycles, nextQ, nextGainDb));
            biquad.duringPiece (before, after, play);

            float const loudness = type == Vto::notch ? 0 : Vto::decibelsToRatio (nextGainDb);
            EXPECT_NEAR (peakOf (slice (tone, before)), loudness, 0.05f) << type << " after " << before;
        }
    }
}

TEST (RealFft, FindsAToneAndGivesTheSamplesBackFromAnyAddress)
{
    for (int n : { 4, 512, 8192 })
    {
        for (int skew : { 0, 1 })
        {
            Vto::RealFft fft (n);
            auto const tone = sine (1.0 / n, n);
            Signal time = silence (skew), back = silence (n + skew);
            time.insert (time.end(), tone.begin(), tone.end());

            std::vector<std::complex<float>> bins ((size_t) n / 2 + 1);
            fft.forward (time.data() + skew, bins.data());
            fft.inverse (bins.data(), back.data() + skew);

            EXPECT_NEAR (bins[1].imag(), -n / 2, 1e-2);
            EXPECT_LT (peakOf (difference (back, time)), 1e-5);
        }
    }
}

TEST (MixedOutputSvf, ItsWeightsChooseTheResponse)
{
    Vto::MixedOutputSvf svf;
    svf.set<4> (0.1f, 0.5f, 48000);

    std::pair<Vto::MixedOutputSvf::Weights, double> const cases[] {
        { { 1, 0, 0 }, 1 }, { { 0, 1, 0 }, 1 }, { { 1, 0, 1 }, 0 }, { { -1, 0, 1 }, 2 }
    };

    for (auto const& response : cases)
    {
        float s1 = 0, s2 = 0;
        EXPECT_NEAR (gainAt (0.05, [&] (float x) { return svf.step (x, response.first, s1, s2); }), response.second,
                     1e-3);
    }

    svf.set<4> (0.1f, 0.9f, 48000);
    EXPECT_NEAR (svf.c0, 0.124717, 1e-6);
    EXPECT_NEAR (svf.c3, -0.043324, 1e-6);
}

TEST (FilterModels, AnswerAnImpulseAlsoAfterAChangeOfRate)
{
    using namespace Quorvel;

    auto const first = [] (auto model, double q)
    {
        VAFilterParameters const parameters { 0, 1000, q };

        for (double rate : { 22050, 48000 })
        {
            model.reset (rate);
            model.setFilterParams (parameters);
        }
        return *model.process (1);
    };

    EXPECT_NEAR (first (VA1Filter(), 1)[LPF1], 0.06151177, 1e-8);
    EXPECT_NEAR (first (VA1Filter(), 1)[APF1], -0.87697646, 1e-8);
    EXPECT_NEAR (first (VASVFilter(), 1)[HPF2], 0.91157504, 1e-8);
    EXPECT_NEAR (first (VASVFilter(), 1)[LPF2], 0.00391608, 1e-8);
    EXPECT_NEAR (first (VAKeshFilter(), 10)[LPF1], 0.06150825, 1e-8);
    EXPECT_NEAR (first (VAKeshFilter(), 10)[LPF4], 1.431555e-5, 1e-11);
}

TEST (FilterModels, TheCompositePlaysEachCircuitWithItsGainAtTheCutoff)
{
    // By filterType. The diode ladder's stages load each other, so it is far down by then.
    double const gains[] { 0.707, 0.707, 1, 0.707, 0.707, 0.707, 0, 0.77, 1.094, 0.707, 0.5, 0.354, 0.25, 0.032, 1 };

    for (int type = 0; type < (int) std::size (gains); ++type)
    {
        Quorvel::VAFilterParameters parameters { type, 480 };
        parameters.anmOutputs = false;

        Quorvel::ZerozeFilter tuned, copy;
        tuned.reset (48000);
        tuned.setFilterParams (parameters);
        copy.reset (48000);
        tuned.copyCoeffs (copy);

        EXPECT_NEAR (gainAt (0.01, [&] (float x) { return copy.process (x); }), gains[type], 0.005) << type;
    }
}
} // namespace
