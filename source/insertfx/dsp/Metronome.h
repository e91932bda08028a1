/* The tempo clock: a running phase and a length for each of sixteen note durations. The host drives it. */
#pragma once

#include "insertfx/dsp/CLinkage.h"

#include <stdint.h>

Y47_BEGIN_C

enum
{
    METRONOME_NOTE_COUNT = 16
};

typedef struct Metronome
{
    float bpm;
    float phase[METRONOME_NOTE_COUNT];
    float incrementPerBlock[METRONOME_NOTE_COUNT];
    float incrementPerSample[METRONOME_NOTE_COUNT];
    float durationSamples[METRONOME_NOTE_COUNT];
    int32_t resetTimecode;
    int16_t resetPending;
} Metronome;

/* Starts at 120 BPM with all phases at 0. */
void MetronomeInitialize (Metronome* m, float sampleRate);
void MetronomeSetBPM (Metronome* m, int bpmTimesTen, float sampleRate);

/* Once per block: advances the phases, or puts them back to 0 if a reset is due. */
void MetronomeUpdate (Metronome* m, unsigned timecode);

/* Timecode 0 means at the next update. */
void MetronomeResetAtTimecode (Metronome* m, int timecode);

/* The index is 0 to 15 and is not checked. Index 0 is "None" and leaves phase and increment as they are. */
void MetronomeGetPhase (Metronome* m, int index, float* phase);
void MetronomeGetPhaseAndIncrement (Metronome* m, int index, float* phase, float* increment);
float MetronomeGetIncrementPerBuffer (Metronome* m, int index);
float MetronomeGetBeatDuration (Metronome* m, int index);

/* "-" for an index that is no note duration. */
const char* MetronomeNoteDurationToText (int index);

Y47_END_C
