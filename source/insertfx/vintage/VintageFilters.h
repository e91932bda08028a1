/* The output filters of two vintage samplers. Create allocates; Setup designs for a rate and keeps the filter's memory;
   Process takes 64 interleaved stereo frames in place; Destroy accepts null. */
#pragma once

#include "insertfx/dsp/CLinkage.h"

Y47_BEGIN_C

/* A brick wall just above the audible range. */
typedef struct TovaskFilter TovaskFilter;

TovaskFilter* TovaskFilterCreate (void);
void TovaskFilterSetup (TovaskFilter* f, float sampleRate);
void TovaskFilterProcess (TovaskFilter* f, float* block);
void TovaskFilterDestroy (TovaskFilter* f);

/* A lift in the bass and a resonant top. */
typedef struct FerlinFilter FerlinFilter;

FerlinFilter* FerlinFilterCreate (void);
void FerlinFilterSetup (FerlinFilter* f, float sampleRate);
void FerlinFilterProcess (FerlinFilter* f, float* block);
void FerlinFilterDestroy (FerlinFilter* f);

Y47_END_C
