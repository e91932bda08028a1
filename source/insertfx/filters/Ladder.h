// The resonant ladder low-passes of three and four poles, run twice for every sample.
#pragma once

#include "insertfx/dsp/Maths.h"
#include "insertfx/filters/KernelSet.h"

namespace InsertFx
{
/** Works on a signal scaled to 2^30 and keeps the last stage as a 32-bit whole number: tails end in exact silence, and
    saturation at twice full scale is what bounds self-oscillation. Stage i before the last is stored divided by the
    i-th power of the stage gain, which saves a multiplication in each. */
template <int poles>
class Ladder
{
public:
    static constexpr int stateCount = poles;

    static void updateCoefficients (Y47Filter* filter)
    {
        const float tuning = lookup (gY47FunctionFXFilterKeshOversample2x, filter->cutoff);
        const float stageGain = tuning * (poles == 4 ? 0.9702825f : 0.5537245f);

        rescaleStages (*filter, stageGain);
        filter->values[0] = stageGain;
        filter->values[1] = poles == 4 ? (tuning * 0.75f + 1.0f) * (filter->resonance * -4.5f)
                                       : (filter->resonance * -9.0999994f) * (stageGain + 1.0f) * (stageGain + 1.0f);
    }

    explicit Ladder (const Y47Filter& filter)
        : pole (1.0f - filter.values[0]), feedback (filter.values[1]), inputToLast (filter.values[0])
    {
        for (int i = 1; i < poles; ++i)
            inputToLast *= filter.values[0];

        stageToLast = pole * inputToLast;
        lastToLast = inputToLast * feedback + pole;
    }

    template <typename Sample>
    Sample step (Sample* state, Sample input) const
    {
        subStep (state, input * fullScale);
        return subStep (state, input * fullScale) * (1.0f / fullScale);
    }

private:
    static constexpr int last = poles - 1;
    static constexpr float fullScale = 1 << 30;

    /** Keeps the signal that the stored stages stand for; otherwise a cutoff that jumps up makes the filter burst. */
    static void rescaleStages (Y47Filter& filter, float newStageGain)
    {
        for (int channel = 0; channel < (filter.stereo ? 2 : 1); ++channel)
        {
            float* stages = filter.values + firstStateEntry + channel * poles;

            // A fresh record has no old gain yet, and there is no new one before the sample rate is set.
            if (newStageGain == 0.0f || std::all_of (stages, stages + last, [] (float stage) { return stage == 0.0f; }))
                continue;

            const float ratio = filter.values[0] / newStageGain;
            float factor = 1.0f;

            for (int i = 0; i < last; ++i)
            {
                factor *= ratio;
                stages[i] *= factor;
            }
        }
    }

    /** The last stage is expanded into the old states, so that it does not have to wait for the new ones. */
    template <typename Sample>
    Sample subStep (Sample* state, Sample input) const
    {
        Sample output = inputToLast * input;

        for (int i = 0; i < last; ++i)
            output = stageToLast * state[i] + output;

        output = lastToLast * state[last] + output;

        const Sample fedBack = feedback * state[last];
        const Sample first = pole * state[0] + input;

        if constexpr (poles == 4)
        {
            state[2] = (pole * state[2] + (pole * state[1] + first)) + fedBack;
            state[1] = pole * state[1] + (fedBack + first);
        }
        else
        {
            state[1] = (pole * state[1] + first) + fedBack;
        }

        state[0] = fedBack + first;
        state[last] = truncate (saturate (output));
        return output;
    }

    /** Into the 32-bit range; NaN becomes the lowest number. */
    template <typename Sample>
    static Sample saturate (Sample value)
    {
        constexpr float lowest = -2.0f * fullScale, highest = 2147483520.0f; // the last float below 2^31
        return value > highest ? Sample {} + highest : value > lowest ? value : Sample {} + lowest;
    }

    static float truncate (float value) { return float (int32_t (value)); }

    static Frame truncate (Frame value)
    {
        using Whole = int32_t __attribute__ ((vector_size (sizeof (Frame))));
        return __builtin_convertvector(__builtin_convertvector(value, Whole), Frame);
    }

    float pole, feedback, inputToLast, stageToLast, lastToLast;
};
} // namespace InsertFx
