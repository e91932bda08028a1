// The filters whose cutoff moves: with an LFO, with the tempo clock, or with the level of the input.
#include "insertfx/effects/kit/Envelope.h"
#include "insertfx/effects/kit/Shell.h"
#include "insertfx/effects/kit/Sweep.h"

using namespace InsertFx;

namespace
{
// Filters the input with a cutoff that keeps moving and mixes the result with the dry sound.
// SweptFilter joins a Voicing, which fixes the filter's type and resonance, to a Sweep that runs
// freely or on the tempo, and sets the cutoff once per block. Wah derives its cutoff from the
// input level instead and sets it for each sample. Both write the filtered sound to a separate
// block, because mix still needs the dry one.
struct Voicing
{
    int type;
    float highestResonance;
    bool resonanceGlides;
};

constexpr Voicing highpass { Y47_HIGHPASS, 1.0f, true };
constexpr Voicing lowpass { Y47_LOWPASS, 0.84f, true };
constexpr Voicing ladder { Y47_LADDER_3_POLE, 0.84f, false };

/** Both channels sweep together, in steps of a block. A low end above the high end reverses the direction. */
template <const Voicing& voicing, typename Sweep>
struct SweptFilter : Effect
{
    enum
    {
        dryWet,
        lowEnd,
        highEnd,
        resonance,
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
        // No offset between the channels, which is why process can use element 0 of the sweep for
        // both.
        sweep.reset (0.0f);
        filter.reset (voicing.type, 1);
    }

    void sync() { sweep.sync(); }

    void process (StereoBlock& block)
    {
        const auto& now = params.smoothed;
        // With the ends at 0.5 and 1.0 and the sweep a quarter of the way, this asks for 0.5 + 0.5
        // * 0.25 = 0.625. With the ends swapped it asks for 1.0 - 0.5 * 0.25 = 0.875.
        filter.setCutoff (audibleCutoff (now[lowEnd] + (now[highEnd] - now[lowEnd]) * unipolar (sweep.next())[0]));
        // Picks the array first, then the entry: the ladder takes a new resonance at once, the
        // other two voicings follow the smoothed value.
        filter.setResonance (voicing.highestResonance * (voicing.resonanceGlides ? now : params.converted)[resonance]);

        StereoBlock wet = block;
        filter.process (wet);
        mix (block, wet, now[dryWet]);
    }

    Metronome* clock() { return sweep.clock(); }

    Sweep sweep;
    StereoFilter filter;
    Parameters<numParams> params;
};

struct Wah : Effect
{
    enum
    {
        dryWet,
        resonance,
        attack,
        release,
        centre,
        sensitivity,
        numParams
    };

    void convert (int index, float& value)
    {
        switch (index)
        {
            case resonance: value *= 0.8f; break;
            case attack: value = attackCoefficient (AtkRelFilterEPTypeAutoWah, value); break;
            case release: value = releaseCoefficient (AtkRelFilterEPTypeAutoWah, value); break;
            // Becomes an offset from -0.5 to 0.5 on the envelope. Below 50 the envelope must first
            // make up the difference before the cutoff leaves its lowest point.
            case centre: value -= 0.5f; break;
            // Runs from 0.25 to 16.25, so the input still has some effect at 0. The default of 50
            // gives 8.25.
            case sensitivity: value = 16.0f * value + 0.25f; break;
        }
    }

    void reset()
    {
        CompressorUtilEnvelopeInit (&record);
        filter.reset (Y47_BANDPASS, 1);
    }

    void process (StereoBlock& block)
    {
        const auto& set = params.converted;
        filter.setResonance (set[resonance]);
        StereoBlock wet;

        for (int n = 0; n < blockSize; ++n)
        {
            // The louder channel drives a single envelope, so both sides get the same cutoff.
            const float envelope =
                follow (record.env, louderChannel (block[n]) * set[sensitivity], set[attack], set[release]);
            const float pedal = limit (set[centre] + envelope, 0.0f, 1.0f);
            // The scale is logarithmic: a pedal at 0.5 gives 0.2130 + 0.5463 = 0.7593, about 775
            // Hz, the geometric middle of the range.
            wet[n] = filter.processAt (pedal * 0.42599636f + 0.54631299f, block[n]); // 40 Hz to 15 kHz
        }

        mix (block, wet, params.smoothed[dryWet]);

        // One bad sample would otherwise stay in the envelope and the filter for good.
        if (! std::isfinite (record.env) || ! std::isfinite (channelSum (wet.back())))
            reset();
    }

    StereoFilter filter;
    CompressorUtilEnvelope record {};
    Parameters<numParams> params;
};

// The two free sweeps differ only in the default of the low end, 50 for the high-pass and 0 for
// the low-pass. It returns a std::array because a function cannot return a plain array.
constexpr std::array<FXPARAM, 5> freeTable (int lowEnd)
{
    return { Row::dryWet (80), Row::percent ("LowFreq", lowEnd, 1), Row::percent ("HiFreq", 100, 1),
             Row::percent ("Res", 33, 2), Row::percent ("Rate", 10, 6) };
}

constexpr auto highpassTable = freeTable (50);
constexpr auto lowpassTable = freeTable (0);

constexpr FXPARAM syncedTable[] = {
    Row::dryWet (100),           Row::percent ("LowFreq", 0, 1), Row::percent ("HiFreq", 100, 2),
    Row::percent ("Res", 50, 3), Row::note ("Rate", 1, 15, 4),
};

constexpr FXPARAM wahTable[] = {
    Row::dryWet (100),
    Row::percent ("Res", 75, 1),
    Row::percent ("Attack", 30, 2),
    Row::percent ("Rels", 30, 3),
    Row::percent ("Center", 50, 4),
    Row::percent ("Sens", 50, 4),
};

using Free = FreeSweep<RateRange::medium>;
using Synced = NoteSweep<LFO_SHAPE_TRIANGLE>;
} // namespace

constexpr FXBASE HPFilterSweep = describe<SweptFilter<highpass, Free>, highpassTable> ("HP Filter Sweep");
constexpr FXBASE LPFilterSweep = describe<SweptFilter<lowpass, Free>, lowpassTable> ("LP Filter Sweep");
constexpr FXBASE HPFilterSweepBeatSync = describe<SweptFilter<highpass, Synced>, syncedTable> ("HP Filter Sync");
constexpr FXBASE LPFilterSweepBeatSync = describe<SweptFilter<ladder, Synced>, syncedTable> ("LP Filter Sync");
constexpr FXBASE AutoWah = describe<Wah, wahTable> ("Auto Wah");
