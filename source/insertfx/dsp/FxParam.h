/* An effect's integer parameter, its conversion into a DSP value, and the coefficients that smooth such values. */
#pragma once

#include "insertfx/dsp/CLinkage.h"

#include <stdint.h>

Y47_BEGIN_C

/* What a parameter converts into. Any other type is a plain number. */
enum
{
    FXPARAM_UNUSED = 0, /* always 0 */
    FXPARAM_PLAIN = 1,
    FXPARAM_PERCENT = 2,
    FXPARAM_MIX = 3,          /* percent */
    FXPARAM_MILLISECONDS = 4, /* to samples */
    FXPARAM_SHELF_DB = 6,     /* to the linear gain minus one */
    FXPARAM_SWITCH = 7,
    FXPARAM_NOTE = 10,   /* a note duration of the tempo clock */
    FXPARAM_CUTOFF = 11, /* 0..65535 to a cutoff fraction */
    FXPARAM_OTHER_PERCENT = 12,
    FXPARAM_GAIN_DB = 13 /* to the linear gain */
};

typedef struct FXPARAM
{
    const char* name;
    int32_t type;
    int32_t page; /* page and position only guide an editor's layout */
    int32_t position;
    int32_t defaultValue;
    int32_t minValue;
    int32_t maxValue;
    float scale; /* 0.1 for values kept in tenths */
} FXPARAM;

/* One-pole feedback coefficients for 100 Hz, 1000 Hz and 10 Hz; 0 until the sample rate is first set. */
extern float gFxParamSmoothCoeff;
extern float gFxParamSmoothFastCoeff;
extern float gFxParamSmoothHardCoeff;

void FxParamSmoothInit (float rate);

/* Adds the modulation, which counts in half ranges, then clamps, scales and converts. Ignores bit 15 of the type. */
float FxParamConverter (unsigned type, int value, float min, float max, float scale, float modulation);

/* -1000 for a gain of 0.0001 or less. */
float Y47GainToDb (float gain);
float Y47DbToGain (float dB);

/* The delay, in samples, of a one-pole low-pass whose input gain is a. */
float Y47LowpassDelay (float a);

int Y47BitsSet (unsigned word);

Y47_END_C
