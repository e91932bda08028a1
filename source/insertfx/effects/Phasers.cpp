// The phasers: fourteen swept allpass sections, added to the input.
#include "insertfx/effects/kit/AllpassChain.h"
#include "insertfx/effects/kit/Shell.h"
#include "insertfx/effects/kit/Sweep.h"
#include "insertfx/filters/Filter.h"

using namespace InsertFx;

namespace
{
// One block runs through a chain of allpass sections whose coefficient follows a sweep, is
// optionally coloured by swept bandpasses, and is then summed with the input so that phase shifts
// turn into notches. The sweep advances once per block and gives one position per channel, which
// drives both the chain and the colour. Sweep and colour are template arguments, so free and
// note-based rates share the same processing.
struct Uncoloured
{
    void reset() {}
    void process (StereoBlock&, Frame) {}
};

/** Three resonances on the shifted signal, which move against the allpass coefficient. */
struct Formants
{
    void reset()
    {
        for (auto& bank : banks)
            bank.reset (Y47_BANDPASS_BANK_3A, 1, 0.0f, 0.3f);
    }

    void process (StereoBlock& block, Frame sweep)
    {
        // The sign flip lets the peaks fall while the allpass coefficient rises: with unipolar
        // spanning 0 to 1, a sweep of 1 gives a cutoff of 0.19 and a coefficient of 0.99, and a
        // sweep of -1 gives 0.534 and 0.19.
        const Frame cutoffs = 0.19f + 0.3440998f * unipolar (-sweep);
        MonoBlock channels[] = { channelOf (block, 0), channelOf (block, 1) };

        for (int c = 0; c < 2; ++c)
        {
            banks[c].setCutoff (cutoffs[c]);
            banks[c].process (channels[c]);
        }

        block = interleave (channels[0], channels[1]);
    }

    MonoFilter banks[2];
};

template <typename Sweep, typename Colour = Uncoloured>
struct Phaser : Effect
{
    enum
    {
        dryWet,
        rate,
        numParams
    };

    void convert (int index, float& value)
    {
        if (index == rate)
            sweep.setRate (value);
    }

    void reset()
    {
        sweep.reset (quadrature);
        chain.reset();
        colour.reset();
    }

    void sync() { sweep.sync(); }

    void process (StereoBlock& block)
    {
        const Frame position = sweep.next();
        const Frame coefficient = unipolar (position) * 0.8f + 0.19f;

        StereoBlock wet = chain.process (block, [coefficient] (int) { return coefficient; });
        colour.process (wet, position);

        // Without colouring, the two copies add to 1.414 times the input where the chain keeps the
        // phase, and cancel where it turns it by half a cycle.
        for (int n = 0; n < blockSize; ++n)
            wet[n] = 0.707f * (block[n] + wet[n]);

        mix (block, wet, params.smoothed[dryWet]);
    }

    Metronome* clock() { return sweep.clock(); }

    Sweep sweep;
    AllpassChain<14> chain;
    Parameters<numParams> params;
    // Lets the empty Uncoloured take no room in the object.
    [[no_unique_address]] Colour colour;
};

constexpr FXPARAM freeTable[] = { Row::dryWet (100), Row::percent ("Rate", 10, 6) };
constexpr FXPARAM syncedTable[] = { Row::dryWet (100), Row::note ("Rate", 6, 14, 4) };

using Sines = FreeSweep<RateRange::medium>;
} // namespace

constexpr FXBASE Phaser1 = describe<Phaser<Sines, Formants>, freeTable, 632> ("Phaser 1");
constexpr FXBASE Phaser2 = describe<Phaser<Sines>, freeTable, 1064> ("Phaser 2");
constexpr FXBASE PhaserBeatSync1 = describe<Phaser<NoteSweep<LFO_SHAPE_TRIANGLE>>, syncedTable, 448> ("Phaser Sync");
