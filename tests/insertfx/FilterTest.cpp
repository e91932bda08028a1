// The filter record with all its kernels, and the filters of the vintage samplers.
#include "insertfx/EffectHost.h"

#include <gtest/gtest.h>

namespace
{
using Samples = std::vector<float>;

// Builds single filter records and runs them directly, without an effect around them, and at the
// end measures two sampler effects through an EffectHost. Tests get a filter from make and send
// whole blocks through run, which keeps the state in the record, so a second run on the same
// filter goes on from the first. Results are compared with known responses, with other forms of
// the same filter or with the untouched input. The constructor sets the sample rate before each
// test, whatever an earlier one left behind.
struct Filters : testing::Test
{
    Filters() { Y47SetSampleRate (44100.0f); }

    static Y47Filter make (int type, int order, float cutoff, float resonance = 0.5f, bool stereo = false)
    {
        Y47Filter filter;
        // Any value that the initialization leaves out stays NaN and spoils the output.
        std::fill (std::begin (filter.values), std::end (filter.values), NAN);
        Y47FilterInitialize (&filter, type, order, stereo, cutoff, resonance, 0.7f);
        return filter;
    }

    static Samples run (Y47Filter& filter, Samples samples)
    {
        // One batch call covers 64 frames, so the samples must fill whole blocks: 64 values in
        // mono, 128 in stereo.
        for (size_t i = 0; i < samples.size(); i += filter.stereo ? 128 : 64)
            Y47FilterAudioBatch (&filter, &samples[i]);
        return samples;
    }

    // Takes temporaries, for tests that need the output but not the state after it.
    static Samples run (Y47Filter&& filter, Samples samples) { return run (filter, std::move (samples)); }

    static Samples impulse (int numBlocks = 1)
    {
        Samples samples (64 * numBlocks);
        samples[0] = 1.0f;
        return samples;
    }

    static Samples channelOf (const Samples& stereo, size_t channel)
    {
        Samples mono;
        for (size_t i = channel; i < stereo.size(); i += 2)
            mono.push_back (stereo[i]);
        return mono;
    }

    static float peakOf (const Samples& samples)
    {
        // Borrows Audio::peak, so that a NaN counts as infinite here too.
        Audio audio (0);
        audio.samples = samples;
        return audio.peak();
    }

    template <typename Check>
    static void forEveryKind (Check check)
    {
        // Goes through all pairs, also those that name no filter, such as type 0 with order 1. A
        // check has to hold for them as well.
        for (int type = 0; type < Y47_FILTER_TYPE_COUNT; ++type)
        {
            for (int order = 0; order <= 4; ++order)
            {
                SCOPED_TRACE (testing::Message() << "type " << type << ", order " << order);
                check (type, order);
            }
        }
    }

    // One stereo block or two mono blocks, depending on the filter that reads it.
    const Samples noise = Audio::noise (1, 0.5f).samples;
};

TEST_F (Filters, ImpulseResponsesBeginAsExpected)
{
    const struct
    {
        int type, order;
        float cutoff;
        // Only the values listed are compared. The shelves add 0.7 times the plain filter to the
        // input, 0.7 being the gain that make passes on, so the low shelf starts at 1 + 0.7 *
        // 0.092331. The ladders take any order, as 7 and -1 show.
        Samples start;
    } cases[] = {
        { Y47_LOWPASS, 0, 0.75f, { 0.092331f } },
        { Y47_LOWPASS, 1, 0.75f, { 0.0f, 0.004656f, 0.012634f, 0.020895f } },
        { Y47_LOWPASS, 2, 0.75f, { 0.0f, 0.0f, 0.000027f, 0.000156f } },
        { Y47_LOW_SHELF, 0, 0.75f, { 1.0f + 0.7f * 0.092331f } },
        { Y47_HIGHPASS, 0, 0.75f, { 0.953731f } },
        { Y47_HIGHPASS, 1, 0.75f, { 0.994332f, -0.024174f, -0.032888f, -0.040975f } },
        { Y47_HIGHPASS, 4, 0.75f, { 0.933623f, -0.227775f, -0.232827f, -0.224446f } },
        { Y47_HIGH_SHELF, 1, 0.75f, { 1.0f + 0.7f * 0.994332f, 0.7f * -0.024174f } },
        { Y47_ALLPASS, 0, 0.75f, { 0.907462f, 1.0f - 0.907462f * 0.907462f } },
        { Y47_BANDPASS, 2, 0.75f, { 0.0f, 0.004529f, 0.011865f, 0.018855f } },
        { Y47_PEAK, 2, 0.75f, { 1.0f, 0.7f * 0.004529f } },
        { Y47_NOTCH, 3, 0.75f, { 0.955788f, -0.143944f, -0.136509f, -0.122903f } },
        { Y47_BAND_BOOST, 4, 0.75f, { 1.095305f, 0.346918f, 0.390436f, 0.418117f } },
        { Y47_LADDER_4_POLE, 7, 0.75f, { 0.000021f, 0.000118f, 0.000326f, 0.000665f } },
        { Y47_LADDER_3_POLE, -1, 0.75f, { 0.000071f, 0.000268f, 0.000573f, 0.000966f } },
        { Y47_BANDPASS_BANK_3A, 0, 0.5f, { 0.097428f, 0.184210f, 0.164198f, 0.138977f } },
        { Y47_BANDPASS_BANK_3B, 0, 0.5f, { 0.031597f, 0.061739f, 0.059247f, 0.056148f } },
        { Y47_BANDPASS_BANK_4, 0, 0.5f, { 0.033794f, 0.066238f, 0.063964f, 0.061164f } },
    };

    for (const auto& c : cases)
    {
        const Samples response = run (make (c.type, c.order, c.cutoff), impulse());

        for (size_t n = 0; n < c.start.size(); ++n)
            EXPECT_NEAR (response[n], c.start[n], 1e-5f) << "type " << c.type << ", order " << c.order << " at " << n;
    }

    // Fully open, the simplest lowpass must return its input bit for bit.
    EXPECT_EQ (run (make (Y47_LOWPASS, 0, 1.0f), noise), noise);
}

TEST_F (Filters, SettleOnAConstantInput)
{
    const struct
    {
        int type;
        // Without resonance a ladder passes a constant unchanged, and with it the level drops. The
        // nonlinear filter answers 1 and -1 with different sizes, so both signs are listed.
        float resonance, input, output;
    } cases[] = {
        { Y47_LADDER_4_POLE, 0.5f, 0.25f, 0.07508f },
        { Y47_LADDER_4_POLE, 0.0f, 0.25f, 0.25f },
        { Y47_LADDER_3_POLE, 0.5f, 0.25f, 0.04317f },
        { Y47_LADDER_3_POLE, 0.0f, 0.25f, 0.25f },
        { Y47_STATE_VARIABLE_NONLINEAR, 0.5f, 1.0f, 1.447398f },
        { Y47_STATE_VARIABLE_NONLINEAR, 0.5f, -1.0f, -0.72605f },
    };

    for (const auto& c : cases)
        EXPECT_NEAR (run (make (c.type, 0, 0.75f, c.resonance), Samples (6400, c.input)).back(), c.output, 1e-5f)
            << c.type;
}

TEST_F (Filters, SelectionCountsTheStateAndKnowsWhatDoesNotExist)
{
    // Each row holds type, order and the number of state values for one channel, where 0 means
    // that there is no such filter. The type -1 turns into a huge unsigned number and must be
    // refused as well.
    const int cases[][3] = { { 3, 2, 5 }, { 1, 4, 8 },  { 0, 0, 2 }, { 9, -1, 4 }, { 14, 7, 16 }, { 5, 0, 0 },
                             { 1, 5, 0 }, { 1, -1, 0 }, { 0, 1, 0 }, { 15, 0, 0 }, { -1, 0, 0 } };

    for (const auto& [type, order, count] : cases)
    {
        for (const bool stereo : { false, true })
        {
            // Starts with the functions of a valid filter, so for a missing one the call has to
            // clear all five pointers.
            Y47Filter f = make (Y47_LOWPASS, 1, 0.5f);
            EXPECT_EQ (Y47FilterAutogenGetFunctionsFX (unsigned (type), order, stereo, &f.sampleFunction,
                                                       &f.dualSampleFunction, &f.batchFunction, &f.dualBatchFunction,
                                                       &f.coefficientFunction),
                       stereo ? 2 * count : count);
            EXPECT_EQ (f.sampleFunction || f.dualSampleFunction || f.batchFunction || f.dualBatchFunction
                           || f.coefficientFunction,
                       count > 0);
            // A filter that does not exist must leave the audio alone, and one that does must
            // change it.
            EXPECT_EQ (run (make (type, order, 0.5f, 0.5f, stereo), noise) == noise, count == 0);
        }
    }
}

TEST_F (Filters, AllFormsAgreeBitForBit)
{
    forEveryKind (
        [this] (int type, int order)
        {
            const auto fresh = [=] (float cutoff) { return make (type, order, cutoff, 0.5f, true); };
            // The stereo batch is the reference for all the other forms below.
            const Samples expectedA = run (fresh (0.8f), noise), expectedB = run (fresh (0.6f), noise);

            for (const size_t channel : { 0, 1 })
                EXPECT_EQ (run (make (type, order, 0.8f), channelOf (noise, channel)), channelOf (expectedA, channel));

            Y47Filter a = fresh (0.8f), b = fresh (0.6f);
            Samples blockA = noise, blockB = noise;
            Y47FilterAudioDualBatch (&a, blockA.data(), &b, blockB.data());
            EXPECT_TRUE (blockA == expectedA && blockB == expectedB);

            // The dual batch has moved the state on, so the next form starts with new filters.
            a = fresh (0.8f);
            b = fresh (0.6f);
            blockA = blockB = noise;
            // The sample functions are called directly here, so the coefficients have to be worked
            // out first.
            a.coefficientFunction (&a);
            b.coefficientFunction (&b);

            // Each turn takes two stereo frames, the first through the dual function and the
            // second through the single ones. This only matches the reference if both keep their
            // state in the same way.
            for (size_t i = 0; i < noise.size(); i += 4)
            {
                a.dualSampleFunction (&a, &blockA[i], &b, &blockB[i]);
                a.sampleFunction (&a, &blockA[i + 2]);
                b.sampleFunction (&b, &blockB[i + 2]);
            }

            EXPECT_TRUE (blockA == expectedA && blockB == expectedB);
        });
}

TEST_F (Filters, DualBatchTakesUnlikeOrMissingFiltersAndLeavesThemDirty)
{
    Y47Filter low = make (Y47_LOWPASS, 1, 0.8f, 0.5f, true), shelf = make (Y47_LOW_SHELF, 1, 0.8f, 0.5f, true);
    // Copied before the first block, so that it can go through the same audio alone.
    Y47Filter twin = shelf;
    Samples blockA = noise, blockB = noise;

    Y47FilterAudioDualBatch (&low, blockA.data(), &shelf, blockB.data());
    // This run also clears the dirty flag of twin, which the next line relies on.
    EXPECT_EQ (blockB, run (twin, noise));
    EXPECT_TRUE (low.dirty && shelf.dirty && ! twin.dirty);

    blockB = noise;
    Y47FilterAudioDualBatchStatic (nullptr, nullptr, &shelf, blockB.data());
    // Both shelf and twin are in their second block now, so the state must have carried on
    // equally.
    EXPECT_EQ (blockB, run (twin, noise));
}

TEST_F (Filters, CutoffsOutOfRangeStayInsideTheTables)
{
    forEveryKind (
        [this] (int type, int order)
        {
            for (const float cutoff : { 1.2f, 1e9f, -1.0f, NAN })
                EXPECT_LT (peakOf (run (make (type, order, cutoff), noise)), INFINITY);
        });
}

TEST_F (Filters, LaddersDoNotBurstWhenTheCutoffJumps)
{
    for (const int type : { Y47_LADDER_4_POLE, Y47_LADDER_3_POLE })
    {
        const Samples sine = Audio::sine (20, 440.0, 0.25f).samples;
        Y47Filter ladder = make (type, 0, 0.5f, 0.3f, true);
        // Only the state matters here: the ladder has to be in full swing when the cutoff jumps.
        run (ladder, sine);
        Y47FilterChangeCutoff (&ladder, 0.9f);
        EXPECT_LT (peakOf (run (ladder, sine)), 0.3f);
    }
}

TEST_F (Filters, LadderOscillatesAtTwiceFullScale)
{
    Y47Filter ladder = make (Y47_LADDER_4_POLE, 0, 0.75f, 1.0f);
    // The impulse starts the oscillation, and 1000 blocks let it settle before the level is taken
    // with silence at the input.
    run (ladder, impulse (1000));
    EXPECT_NEAR (peakOf (run (ladder, Samples (64000))), 2.0f, 0.1f);

    // The ladder is still oscillating, so silence after this shows that the initialization clears
    // the state.
    Y47FilterInitialize (&ladder, Y47_LADDER_4_POLE, 0, 0, 0.75f, 1.0f, 0.0f);
    EXPECT_EQ (peakOf (run (ladder, Samples (640))), 0.0f);
}

// Needs no fixture, since each EffectHost sets the rate itself.
TEST (VintageFilters, HaveTheirResponses)
{
    const struct
    {
        const FXBASE& fx;
        double hz, dB;
    } cases[] = {
        { TovaskEmulator, 15000.0, 0.0 },  { TovaskEmulator, 20000.0, -2.0 },  { TovaskEmulator, 20700.0, -60.0 },
        { FerlinEmulator, 98.0, 3.0 },     { FerlinEmulator, 1000.0, 0.04 },   { FerlinEmulator, 15000.0, 2.9 },
        { FerlinEmulator, 19000.0, -7.1 }, { FerlinEmulator, 20000.0, -35.3 },
    };

    for (const auto& c : cases)
    {
        EffectHost host (c.fx);
        // Measures the right channel, while the gains of the other effects are taken on the left.
        // A result of -60 dB is a gain of 0.001.
        const double gain = host.process (Audio::sine (400, c.hz, 0.5f)).levelAt (c.hz, 1) / 0.5;
        EXPECT_NEAR (20.0 * std::log10 (gain), c.dB, 0.06) << c.fx.name << " at " << c.hz;
    }
}
} // namespace
