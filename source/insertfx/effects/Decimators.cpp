// The effects that lower the sample rate by holding frames: one then drops bits, the other filters first.
#include "insertfx/effects/kit/LoFi.h"
#include "insertfx/effects/kit/Shell.h"

using namespace InsertFx;

namespace
{
// Shared by the table and by convert, so that the shown range and the conversion cannot drift
// apart.
constexpr int fewestBits = 4, mostBits = 32;

// The share of frames that are taken afresh. The fourth power spreads the low rates over more of
// the control: 0 gives 1, and full control gives 0.0016 at a depth of 0.8 but only 0.1296 at 0.4.
float holdStep (float control, float depth)
{
    const float root = 1.0f - depth * control;
    return (root * root) * (root * root);
}

/** Nothing glides here, not even the mix. */
struct BitCrusher : Effect
{
    enum
    {
        dryWet,
        step,
        bits,
        numParams
    };

    void convert (int index, float& value)
    {
        if (index == step)
            value = holdStep (value, 0.8f);

        // Converted afresh: the way back from hundredths would lose a bit at some settings.
        if (index == bits)
            value =
                FxParamConverter (FXPARAM_PLAIN, params.raw[bits], fewestBits, mostBits, 1.0f, params.modulation[bits]);
    }

    void reset() { hold.reset(); }

    void process (StereoBlock& block)
    {
        StereoBlock wet = block;
        hold.process (wet, params.converted[step]);
        // The cast drops any fraction that modulation leaves, so 8.7 bits count as 8.
        truncateToBits (wet, int (params.converted[bits]));
        mix (block, wet, params.converted[dryWet]);
    }

    SampleAndHold hold;
    Parameters<numParams> params;
};

struct FilteredHold : Effect
{
    enum
    {
        dryWet,
        tuning,
        step,
        numParams
    };

    /** Two poles, run four times for each frame. It inverts, which an even number of stages undoes. */
    struct Stage
    {
        Frame process (Frame input, float gain)
        {
            // The band update uses the low value just computed, not the old one; this order helps
            // the loop stay stable. A steady input of 1 settles at band 0 and low -1, hence the
            // inversion.
            for (int round = 0; round < 4; ++round)
            {
                low -= gain * band;
                band += gain * (input + low - band);
            }

            return low;
        }

        Frame band {}, low {};
    };

    void convert (int index, float& value)
    {
        switch (index)
        {
            // The gain per round runs from 0.05 to 0.5, so the filter is darkest at 0 and never
            // closes completely.
            case tuning: value = 0.45f * value + 0.05f; break;
            case step: value = holdStep (value, 0.4f); break;
        }
    }

    void reset()
    {
        lowpass = {};
        hold.reset();
    }

    void process (StereoBlock& block)
    {
        StereoBlock wet = block;

        // Filtering has to precede the hold, since highs that fold back when frames are dropped
        // cannot be taken out afterwards.
        for (auto& frame : wet)
            for (auto& stage : lowpass)
                frame = stage.process (frame, params.converted[tuning]);

        hold.process (wet, params.converted[step]);
        mix (block, wet, params.smoothed[dryWet]);
    }

    // Keep the number even, or the wet signal would cancel against the dry one in the mix.
    std::array<Stage, 4> lowpass;
    SampleAndHold hold;
    Parameters<numParams> params;
};

// A function, because the two crushers differ in nothing but their defaults.
constexpr std::array<FXPARAM, 3> crusherTable (int dryWet, int decimation, int bits)
{
    return { Row::dryWet (dryWet, 1), Row::percent ("Decim", decimation, 2),
             Row::ranged ("BitReduc", bits, fewestBits, mostBits, 2) };
}

// By default it changes next to nothing: a step of 1 takes each frame and all 32 bits are kept.
constexpr auto decimatorTable = crusherTable (100, 0, mostBits);
// A decimation of 6 gives 0.952 to the fourth power, a step of about 0.82.
constexpr auto ringTable = crusherTable (92, 6, 8);

constexpr FXPARAM resamplerTable[] = { Row::dryWet (100, 1), Row::percent ("Rate", 0, 2),
                                       Row::percent ("Decim", 0, 3) };
} // namespace

constexpr FXBASE Decimator = describe<BitCrusher, decimatorTable> ("Decimator");
constexpr FXBASE SP120045Emulator = describe<BitCrusher, ringTable> ("SP1200 ring");
constexpr FXBASE Resampler = describe<FilteredHold, resamplerTable> ("Resampler");
