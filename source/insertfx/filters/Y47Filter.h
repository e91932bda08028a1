/* A filter of one of fifteen types, mono or interleaved stereo, as a plain record that its owner embeds.
   Most kernels have no denormal guard: run them with flush-to-zero, as the effects do. */
#pragma once

#include "insertfx/dsp/CLinkage.h"

#include <stdint.h>

Y47_BEGIN_C

/* Order 0 is a single pole, orders 1 to 4 are that many two-pole stages. */
enum
{
    Y47_ALLPASS, /* order 0 */
    Y47_LOWPASS, /* these four: orders 0 to 4 */
    Y47_LOW_SHELF,
    Y47_HIGHPASS,
    Y47_HIGH_SHELF,
    Y47_BANDPASS, /* these four: orders 1 to 4 */
    Y47_PEAK,
    Y47_NOTCH,
    Y47_BAND_BOOST,
    Y47_LADDER_4_POLE, /* from here on the order is ignored */
    Y47_STATE_VARIABLE_NONLINEAR,
    Y47_LADDER_3_POLE,
    Y47_BANDPASS_BANK_3A,
    Y47_BANDPASS_BANK_3B,
    Y47_BANDPASS_BANK_4,
    Y47_FILTER_TYPE_COUNT
};

typedef struct Y47Filter Y47Filter;

typedef void (*Y47FilterAudioFunction) (Y47Filter* f, float* samples);
typedef void (*Y47FilterAudioDualFunction) (Y47Filter* a, float* samplesA, Y47Filter* b, float* samplesB);
typedef void (*Y47FilterCoefficientFunction) (Y47Filter* f);

/* The audio functions work in place on one frame or on 64; the dual ones on two filters of the same kind. */
struct Y47Filter
{
    Y47FilterAudioFunction sampleFunction;
    Y47FilterAudioDualFunction dualSampleFunction;
    Y47FilterAudioFunction batchFunction;
    Y47FilterAudioDualFunction dualBatchFunction;
    Y47FilterCoefficientFunction coefficientFunction;
    float values[36]; /* three coefficients, then the state of each channel */
    uint8_t stereo;
    float cutoff;    /* 0..1, see filter_freq_hz_from_fractionFX */
    float resonance; /* 0..1 */
    float shelfGain; /* the linear gain minus one */
    uint8_t dirty;   /* the coefficients are out of date */
};

/* Clears the state. A type and order that do not exist give a filter that passes its input. */
void Y47FilterInitialize (Y47Filter* f, int type, int order, int stereo, float cutoff, float resonance,
                          float shelfGain);

void Y47FilterChangeCutoff (Y47Filter* f, float cutoff);
void Y47FilterChangeResonance (Y47Filter* f, float resonance);
void Y47FilterChangeShelfGain (Y47Filter* f, float gain);

/* Updates the coefficients if they are dirty, clears the mark and filters 64 frames. */
void Y47FilterAudioBatch (Y47Filter* f, float* block);

/* The same for two filters of any kinds, except that their dirty marks stay set. */
void Y47FilterAudioDualBatch (Y47Filter* a, float* blockA, Y47Filter* b, float* blockB);

/* These two filter with the coefficients as they are. In the dual form either filter may be null. */
void Y47FilterAudioBatchStatic (Y47Filter* f, float* block);
void Y47FilterAudioDualBatchStatic (Y47Filter* a, float* blockA, Y47Filter* b, float* blockB);

/* Hands out the functions of a kind of filter and returns how many values its state takes; nulls and 0 if there is no
   such kind. */
int Y47FilterAutogenGetFunctionsFX (unsigned type, int order, uint8_t stereo, Y47FilterAudioFunction* sampleFunction,
                                    Y47FilterAudioDualFunction* dualSampleFunction,
                                    Y47FilterAudioFunction* batchFunction,
                                    Y47FilterAudioDualFunction* dualBatchFunction,
                                    Y47FilterCoefficientFunction* coefficientFunction);

/* The functions of the filter that passes its input. */
void DummyFilterAudioFunction (Y47Filter* f, float* samples);
void DummyFilterAudioDualFunction (Y47Filter* a, float* samplesA, Y47Filter* b, float* samplesB);
void DummyFilterCoefficientFunction (Y47Filter* f);

/* Hooks for hosts that start and stop their libraries; there is nothing to do in them. */
void Y47FiltersInitialize (void);
void Y47FiltersDone (void);

Y47_END_C
