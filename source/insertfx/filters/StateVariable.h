// The state-variable kernel: one to four two-pole stages in series, each run twice for every sample.
#pragma once

#include "insertfx/dsp/Maths.h"
#include "insertfx/filters/Y47Filter.h"

namespace InsertFx
{
/** The tuning of one stage. */
struct StateVariableStage
{
    static float quality (float resonance) { return resonance * 7.5f + 0.5f; }

    static float gainAt (float cutoff) { return lookup (gY47FunctionFXFilterStateVariableOversample2x, cutoff); }

    static float normaliserFor (float gain, float damping)
    {
        return 1.0f / ((damping + gain * 0.5f) * (gain * 0.5f) + 1.0f);
    }

    StateVariableStage() = default;

    StateVariableStage (float integratorGain, float damping, float normaliser)
        : gain (integratorGain), inputGain (normaliser * gain), bandFeedback (1.0f - (gain + damping) * inputGain)
    {
    }

    float gain, inputGain, bandFeedback;
};

/** Shares the resonance out among the stages, so that their quality factors multiply to the whole. */
template <int order>
void updateStateVariableCoefficients (Y47Filter* filter)
{
    const float whole = StateVariableStage::quality (filter->resonance);
    const float quality = order == 1 ? whole : (order == 2 ? std::sqrt (whole) : std::pow (whole, 1.0f / order));
    const float gain = StateVariableStage::gainAt (filter->cutoff);
    const float damping = 1.0f / quality;

    filter->values[0] = gain;
    filter->values[1] = damping;
    filter->values[2] = StateVariableStage::normaliserFor (gain, damping);
}

/** What a stage hands on. */
enum class Tap
{
    low,
    high,
    band,
    notch,
    bandBoost,
    shapedLow ///< the low output, bent by a cubic on its way to the next stage
};

template <Tap tap, int order>
class StateVariable
{
    // Steep low-passes remove the images of a held input themselves; all others smooth it for the first sub-step.
    static constexpr bool halfStep = order == 1 || (tap != Tap::low && tap != Tap::shapedLow);

public:
    /** All band states, all low states, and the half-step input if there is one. */
    static constexpr int stateCount = 2 * order + (halfStep ? 1 : 0);
    static constexpr auto updateCoefficients = updateStateVariableCoefficients<order>;

    explicit StateVariable (const Y47Filter& filter)
        : stage (filter.values[0], filter.values[1], filter.values[2]), damping (filter.values[1])
    {
    }

    template <typename Sample>
    Sample step (Sample* state, Sample input) const
    {
        if constexpr (halfStep)
        {
            Sample& mean = state[2 * order];
            mean = (mean + input) * 0.5f;
            subStep (state, mean);
        }
        else
        {
            subStep (state, input);
        }

        return subStep (state, input);
    }

private:
    /** Each stage's output is taken before its update, so all stages see the state as the sub-step found it. */
    template <typename Sample>
    Sample subStep (Sample* state, Sample signal) const
    {
        for (int i = 0; i < order; ++i)
        {
            const Sample input = tap == Tap::shapedLow && i > 0 ? shape (signal) : signal;
            const Sample band = state[i];
            const Sample low = state[order + i];

            signal = output (input, band, low);
            state[i] = stage.bandFeedback * band + (input - low) * stage.inputGain;
            state[order + i] = stage.gain * band + low;
        }

        return signal;
    }

    template <typename Sample>
    Sample output (Sample input, Sample band, Sample low) const
    {
        switch (tap)
        {
            case Tap::high: return (input - damping * band) - low;
            case Tap::band: return band;
            case Tap::notch: return input - damping * band;
            case Tap::bandBoost: return input + band;
            default: return low;
        }
    }

    template <typename Sample>
    static Sample shape (Sample v)
    {
        return (v * 0.08672371f * v * v) + ((v * 0.36067376f * v) + v);
    }

    StateVariableStage stage;
    float damping;
};
} // namespace InsertFx
