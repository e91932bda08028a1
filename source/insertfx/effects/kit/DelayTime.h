// Where a delay's time comes from, and how much memory that needs.
#pragma once

#include "insertfx/dsp/Metronome.h"

namespace InsertFx
{
/** The parameter already is a number of samples. */
struct FreeTime
{
    static constexpr int memorySize = 1 << 19;

    float samples (float parameter) const { return parameter; }
    Metronome* clock() { return nullptr; }
};

/** The parameter is a note duration. */
struct NoteTime
{
    static constexpr int memorySize = 1 << 21;

    float samples (float parameter) { return MetronomeGetBeatDuration (&metronome, int (parameter)); }
    Metronome* clock() { return &metronome; }

    Metronome metronome;
};
} // namespace InsertFx
