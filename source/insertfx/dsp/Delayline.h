/* The bookkeeping of a circular delay line, and a tap whose time changes without a click. */
#pragma once

#include "insertfx/dsp/CLinkage.h"

#include <stdint.h>

Y47_BEGIN_C

/* Written downwards from the top, so a sample of age d lies at writeIndex + d. The memory is never cleared: cells that
   the write index has not passed yet count as silence. */
typedef struct Delayline
{
    int32_t writeIndex;
    int32_t size; /* a power of two */
    float* buffer;
    int32_t unwritten; /* follows the write index down to 0 and stays there */
} Delayline;

void DelaylineInitialize (Delayline* d, float* buffer, int size);

/* At rest the three times are equal and both fades are 1. */
typedef struct DelayTap
{
    float time;
    float previousTime;
    float targetTime; /* waits until a running crossfade has ended */
    float fade;       /* the weight of previousTime */
    float fadeTarget;
} DelayTap;

/* Once per block, before reading. */
void DelayTapUpdate (DelayTap* t);

Y47_END_C
