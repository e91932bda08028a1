// The unheard master oscillator whose cycles restart a wave.
#pragma once

#include <cmath>

namespace Vto
{

struct SyncMaster
{
    float phase = -1, increment = 0; // a cycle runs from -1 to 1
    bool enabled = false;

    /** One sample. True when a cycle has ended in it. */
    bool advance()
    {
        if (! enabled || (phase += increment) <= 1)
            return false;

        phase -= 2 * (float) (int) ((phase + 1) * 0.5f); // the highest notes pass several cycles at once
        return true;
    }

    /** The part of a sample for which the new cycle has run. */
    float age() const { return (phase + 1) / increment; }
};

/** "Slave Pitch" of the saw and the square: up to three octaves. */
inline float basicSlaveRatio (float v) { return std::exp2 (3 * v); }

} // namespace Vto
