// The kernels with a single pole.
#pragma once

#include "insertfx/dsp/Maths.h"
#include "insertfx/filters/Y47Filter.h"

namespace InsertFx
{
/** The one coefficient of such a kernel, read from its table. */
template <const float (&table)[Y47_TABLE_STORAGE]>
struct FirstOrder
{
    static void updateCoefficients (Y47Filter* filter) { filter->values[0] = lookup (table, filter->cutoff); }

    explicit FirstOrder (const Y47Filter& filter) : coefficient (filter.values[0]) {}

    float coefficient;
};

struct Allpass : FirstOrder<gY47FunctionFXFilterAllpass>
{
    using FirstOrder::FirstOrder;

    enum
    {
        lastOutput,
        lastInput,
        stateCount
    };

    template <typename Sample>
    Sample step (Sample* state, Sample input) const
    {
        state[lastOutput] = state[lastInput] - (state[lastOutput] - input) * coefficient;
        state[lastInput] = input;
        return state[lastOutput];
    }
};

/** The recursion is unrolled by one sample, so that an output does not have to wait for the one before it. */
struct OnePoleLowpass : FirstOrder<gY47FunctionFXFilterOnePoleLowpass>
{
    using FirstOrder::FirstOrder;

    enum
    {
        outputBeforeLast,
        lastOutput,
        lastInput,
        stateCount
    };

    template <typename Sample>
    Sample step (Sample* state, Sample input) const
    {
        const float pole = 1.0f - coefficient;
        const Sample output =
            (pole * pole) * state[outputBeforeLast] + ((coefficient * pole) * state[lastInput] + coefficient * input);

        state[outputBeforeLast] = state[lastOutput];
        state[lastOutput] = output;
        state[lastInput] = input;
        return output;
    }
};

struct OnePoleHighpass : FirstOrder<gY47FunctionFXFilterOnePoleHighpass>
{
    using FirstOrder::FirstOrder;

    enum
    {
        memory,
        stateCount
    };

    template <typename Sample>
    Sample step (Sample* state, Sample input) const
    {
        const Sample normalised = ((1.0f + coefficient) * 0.5f) * input;
        const Sample output = (coefficient - 1.0f) * state[memory] + normalised;
        state[memory] = coefficient * state[memory] + normalised;
        return output;
    }
};
} // namespace InsertFx
