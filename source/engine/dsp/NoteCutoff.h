// A cutoff knob that turns in notes.
#pragma once

#include "engine/framework/Tuning.h"

#include <algorithm>
#include <utility>

namespace Vto
{

/** 127 notes of the default tuning scale, never the instrument's: a filter does not follow a microtuning. */
struct NoteCutoff
{
    float offset = 0, factor = 1; // notes, counted from -128 to 128; a ratio of frequencies

    /** In hertz. */
    float at (float v) const { return Ostrak::defaultTuningScale().noteToFrequency (v * 127 + lowestNote()) * factor; }

    float valueOf (float hz) const
    {
        return (Ostrak::defaultTuningScale().frequencyToNote (hz / factor) - lowestNote()) / 127;
    }

    std::pair<float, float> range() const { return { at (0), at (1) }; }
    float lowestNote() const { return std::clamp (offset, -128.0f, 128.0f); }
};

} // namespace Vto
