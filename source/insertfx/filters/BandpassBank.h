// Three or four state-variable band-passes side by side, which move with the cutoff like formants.
#pragma once

#include "insertfx/filters/KernelSet.h"
#include "insertfx/filters/StateVariable.h"

namespace InsertFx
{
struct BankBand
{
    float cutoffSpan, lowestCutoff, weight;
};

inline constexpr BankBand bank3A[] = {
    { 0.25594932f, 0.5914941f, 1.0f },  // 75 to 2640 Hz
    { 0.24909891f, 0.66634834f, 0.4f }, // 212 to 6800 Hz
    { 0.20553306f, 0.73469955f, 0.2f }, // 550 to 9600 Hz
};

inline constexpr BankBand bank3B[] = {
    { 0.27372262f, 0.49649322f, 0.6f }, // 20 to 900 Hz
    { 0.37958482f, 0.5426263f, 0.3f },  // 38 to 7470 Hz
    { 0.3268074f, 0.61635923f, 0.2f },  // 106 to 10000 Hz
};

inline constexpr BankBand bank4[] = {
    { 0.28874126f, 0.49649322f, 0.6f }, // 20 to 1111 Hz
    { 0.28874126f, 0.5754557f, 0.3f },  // three times that
    { 0.28874126f, 0.6121712f, 0.2f },  // five times
    { 0.28874126f, 0.63635504f, 0.1f }, // seven times
};

template <const auto& bands>
class BandpassBank
{
    static constexpr int numBands = int (std::size (bands));

    // The bands' coefficients do not fit in front of the state, so they take the start of the left channel's.
    enum
    {
        gains = 0,
        normalisers = numBands,
        bandStates = 2 * numBands,
        lowStates = 3 * numBands
    };

public:
    static constexpr int stateCount = 4 * numBands;

    static void updateCoefficients (Y47Filter* filter)
    {
        const float damping = 1.0f / StateVariableStage::quality (filter->resonance);
        float* entries = filter->values + firstStateEntry;

        for (int i = 0; i < numBands; ++i)
        {
            entries[gains + i] =
                StateVariableStage::gainAt (bands[i].cutoffSpan * filter->cutoff + bands[i].lowestCutoff);
            entries[normalisers + i] = StateVariableStage::normaliserFor (entries[gains + i], damping);
        }

        filter->values[0] = entries[gains + numBands - 1];
        filter->values[1] = damping;
        filter->values[2] = entries[normalisers + numBands - 1];
    }

    explicit BandpassBank (const Y47Filter& filter)
    {
        const float* entries = filter.values + firstStateEntry;

        for (int i = 0; i < numBands; ++i)
            stages[i] = { entries[gains + i], filter.values[1], entries[normalisers + i] };
    }

    template <typename Sample>
    Sample step (Sample* state, Sample input) const
    {
        Sample output {};

        for (int i = 0; i < numBands; ++i)
        {
            subStep (stages[i], state[bandStates + i], state[lowStates + i], input);
            output += state[bandStates + i] * bands[i].weight;
            subStep (stages[i], state[bandStates + i], state[lowStates + i], input);
        }

        return output;
    }

private:
    /** The update of StateVariable with a denormal guard on every term, which changes the rounding. */
    template <typename Sample>
    static void subStep (const StateVariableStage& stage, Sample& band, Sample& low, Sample input)
    {
        const Sample nextBand = flushTiny (stage.bandFeedback * band + stage.inputGain * flushTiny (input - low));
        low = flushTiny (low + stage.gain * band);
        band = nextBand;
    }

    StateVariableStage stages[numBands];
};
} // namespace InsertFx
