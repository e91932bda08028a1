// The settings that several filters have in common, and the choice of a voice by them.
#pragma once

#include "engine/plugins/Filter.h"

namespace Vto
{

/** Patches from before these existed have no settings at all, and a cutoff that is off the notes by a factor. */
struct CutoffTuningSettings : Settings
{
    bool midiTuning = true;
    float cutoffOffset = 12; // notes

    CutoffTuningSettings()
    {
        add ("midiTuning", midiTuning).afterReset = 0;
        add ("cutoffOffset", cutoffOffset).afterReset = 0;
    }

    NoteCutoff law (float oldFactor = 1.75f) const { return { cutoffOffset, midiTuning ? 1 : oldFactor }; }
};

/** For kernels that hold each sample for several steps. The last step is the output: nothing is interpolated. */
struct SteppedKernelSettings : Settings
{
    int64_t oversample;       // 0, 1 and 2 give 1, 2 and 4 steps
    bool cutoffApproximation; // polynomials in place of library functions, which tells while the cutoff moves
    float cutoffSmoothingTimeMs = 50, rezSmoothingTimeMs = 20;

    SteppedKernelSettings (int64_t defaultOversample, bool approximates)
        : oversample (defaultOversample), cutoffApproximation (approximates)
    {
        add ("oversample", oversample);
        add ("cutoffApproximation", cutoffApproximation);
        add ("cutoffSmoothingTimeMs", cutoffSmoothingTimeMs);
        add ("rezSmoothingTimeMs", rezSmoothingTimeMs);
    }
};

/** Null for an unknown "oversample": the sound then passes unfiltered. */
template <template <int steps, bool approximate> class Voice, class Filter>
Ostrak::IVoiceManager* makeSteppedVoices (Filter* filter)
{
    Ostrak::IVoiceManager* made = nullptr;

    withConstant<3> (filter->settings.oversample,
                     [&] (auto doublings)
                     {
                         constexpr int steps = 1 << doublings;
                         made = filter->settings.cutoffApproximation ? makeVoices<Voice<steps, true>> (filter)
                                                                     : makeVoices<Voice<steps, false>> (filter);
                     });
    return made;
}

} // namespace Vto
