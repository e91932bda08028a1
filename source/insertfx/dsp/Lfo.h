/* Low-frequency oscillators: one that runs freely and one that reads its phase from the tempo clock. */
#pragma once

#include "insertfx/dsp/Metronome.h"
#include "insertfx/dsp/Tables.h"

Y47_BEGIN_C

enum
{
    LFO_SHAPE_TRIANGLE = 0,
    LFO_SHAPE_SINE = 2
};

/* One cycle each, and a last entry of 0. */
extern const float gY47SineTable[Y47_TABLE_STEPS + 1];
extern const float gY47TriTable[Y47_TABLE_STEPS + 1];

/* Phases count in cycles and wrap. */
typedef float (*LFOLookupFunction) (float phase);

float LFOSineLookup (float phase);
float LFOTriangleLookup (float phase);

/* Shapes 0 and 1 are the triangle, all others the sine. */
LFOLookupFunction LFOGetLookupTableFunction (int shape);

/* Its owner advances the phase. */
typedef struct LFO
{
    float phase;
    float incrementPerBlock;
    float incrementPerSample;
    LFOLookupFunction lookup;
} LFO;

/* Increments are per sample. */
void LFOInitialize (LFO* l);
void LFOReset (LFO* l, float increment, float phase);
void LFOSetRate (LFO* l, float increment);
void LFOSetPhase (LFO* l, float phase);

/* Has no effect: a free LFO is always a sine. */
void LFOSetShape (LFO* l, int shape);

/* Crossfades to a new note duration over 100 blocks. */
typedef struct LFOBeatSync
{
    LFOLookupFunction lookup;
    int32_t current;
    int32_t next;      /* being faded in; equal to current at rest */
    int32_t requested; /* waits until a running crossfade has ended */
    float fade;        /* the weight of current */
    float settled;     /* 1 at rest, 0 during a crossfade */
} LFOBeatSync;

void LFOBeatSyncInit (LFOBeatSync* l, int shape, int index);
void LFOBeatSyncSet (LFOBeatSync* l, int index);

/* Once per block, before reading. */
void LFOBeatSyncUpdate (LFOBeatSync* l);
float LFOBeatSyncRead (Metronome* m, LFOBeatSync* l, float offset);

Y47_END_C
