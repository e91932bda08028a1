// Tremolo and autopan: a sine on the gain of both channels, in step or in opposition.
#include "insertfx/effects/kit/Shell.h"
#include "insertfx/effects/kit/Sweep.h"

using namespace InsertFx;

namespace
{
// A sweep gives one position per channel for each block, and the gain glides towards it sample by
// sample before it multiplies the input. Autopan starts the two channels half a cycle apart;
// tremolo takes the first channel's position for both and can sharpen it towards a square. The
// rate goes straight to the sweep when parameters are converted, and sync and clock are handed on
// to it.
enum class Motion
{
    pan,
    tremolo
};

template <Motion motion, typename Sweep>
struct GainSweep : Effect
{
    enum
    {
        dryWet,
        rate,
        squareness,
        // Autopan has no squareness row, so index 2 lies outside its parameters.
        numParams = motion == Motion::tremolo ? 3 : 2
    };

    void convert (int index, float& value)
    {
        switch (index)
        {
            case rate: sweep.setRate (value); break;
            // Runs from 1, which leaves the sine alone, to 11, where a position of 0.05 becomes
            // 0.55 and anything beyond 1/11 is clipped flat.
            case squareness: value = 1.0f + 10.0f * value; break;
        }
    }

    void reset()
    {
        sweep.reset (motion == Motion::pan ? 0.5f : 0.0f);
        gain = Frame {};
    }

    void sync() { sweep.sync(); }

    void process (StereoBlock& block)
    {
        constexpr float inertia = 0.95f;
        Frame position = sweep.next();

        if constexpr (motion == Motion::tremolo)
            position = bothChannels (std::clamp (position[0] * params.converted[squareness], -1.0f, 1.0f));

        StereoBlock wet;

        for (int n = 0; n < blockSize; ++n)
        {
            // The position stands still within a block, so gliding softens the steps between
            // blocks. After a reset the gain starts at 0 and fades in.
            gain = approach (gain, unipolar (position), inertia);
            wet[n] = block[n] * gain;
        }

        mix (block, wet, params.smoothed[dryWet]);
    }

    Metronome* clock() { return sweep.clock(); }

    Sweep sweep;
    Frame gain {};
    Parameters<numParams> params;
};

constexpr FXPARAM panTable[] = { Row::dryWet (100), Row::percent ("Rate", 10, 6) };
constexpr FXPARAM syncedPanTable[] = { Row::dryWet (100), Row::note ("Rate", 1, 15, 1) };
constexpr FXPARAM tremoloTable[] = { Row::dryWet (100), Row::percent ("Rate", 10, 6), Row::percent ("Sin->Sqr", 0, 2) };
constexpr FXPARAM syncedTremoloTable[] = { Row::dryWet (100), Row::note ("Rate", 6, 14, 1),
                                           Row::percent ("Sin->Sqr", 0, 3) };

using Free = FreeSweep<RateRange::fast>;
using Synced = NoteSweep<LFO_SHAPE_SINE>;
} // namespace

constexpr FXBASE Autopan = describe<GainSweep<Motion::pan, Free>, panTable> ("Autopan");
constexpr FXBASE AutopanBeatSync = describe<GainSweep<Motion::pan, Synced>, syncedPanTable> ("Autopan Sync");
constexpr FXBASE Tremolo = describe<GainSweep<Motion::tremolo, Free>, tremoloTable> ("Tremolo");
constexpr FXBASE TremoloBeatSync = describe<GainSweep<Motion::tremolo, Synced>, syncedTremoloTable> ("Tremolo Sync");
