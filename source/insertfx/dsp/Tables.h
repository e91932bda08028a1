/* The library-wide sample rate and the lookup tables that follow it. */
#pragma once

#include "insertfx/dsp/CLinkage.h"

Y47_BEGIN_C

enum
{
    Y47_TABLE_STEPS = 1024,

    /* Interpolating at the last point reads one entry beyond it, which holds 0. */
    Y47_TABLE_STORAGE = Y47_TABLE_STEPS + 2
};

extern float Y47SampleRate;

/* All zero until the sample rate is first set. The filter tables run over the cutoff fraction, which is logarithmic
   from 0.02 Hz to 22050 Hz or half the sample rate, whichever is lower. */
extern float gY47FunctionFXEnvelopeExponential[Y47_TABLE_STORAGE];
extern float gY47FunctionFXEnvelopeLogarithmic[Y47_TABLE_STORAGE];
extern float gY47FunctionFXEnvelopeTimeToIncrement[Y47_TABLE_STORAGE]; /* per block, 1 ms to 30 s */
extern float gY47FunctionFXFilterAllpass[Y47_TABLE_STORAGE];
extern float gY47FunctionFXFilterKeshOversample2x[Y47_TABLE_STORAGE];
extern float gY47FunctionFXFilterOnePoleHighpass[Y47_TABLE_STORAGE];
extern float gY47FunctionFXFilterOnePoleLowpass[Y47_TABLE_STORAGE];
extern float gY47FunctionFXFilterStateVariableOversample2x[Y47_TABLE_STORAGE];
extern float gY47FunctionFXLfoRateToIncrement[Y47_TABLE_STORAGE];         /* per block, 0.02 Hz to 200 Hz */
extern float gY47FunctionFXNoteOffsetToRateMultiplier[Y47_TABLE_STORAGE]; /* -120 to +120 semitones */

/* Sets the rate for every instance in the process, with the tables and the smoothing coefficients. A new rate must not
   be set while an effect is processing; setting the rate already in force writes nothing. */
void Y47SetSampleRate (float rate);

/* Fills the tables for Y47SampleRate. */
void Y47FunctionGenerateFX (void);

double filter_freq_hz_from_fractionFX (double fraction);

Y47_END_C
