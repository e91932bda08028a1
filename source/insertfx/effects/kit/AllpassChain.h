// First-order allpass sections in series, for the phasers and the frequency shifter.
#pragma once

#include "insertfx/dsp/Block.h"

namespace InsertFx
{
template <int numSections>
class AllpassChain
{
public:
    void reset() { memory = {}; }

    /** coefficientOf (section) answers one float for both channels, or a frame. */
    template <typename Coefficients>
    StereoBlock process (StereoBlock block, Coefficients coefficientOf)
    {
        for (auto& signal : block)
        {
            for (int i = 0; i < numSections; ++i)
            {
                const Frame output = memory[i] - coefficientOf (i) * signal;
                memory[i] = signal + coefficientOf (i) * output;
                signal = output;
            }
        }

        return block;
    }

private:
    std::array<Frame, numSections> memory {};
};
} // namespace InsertFx
