/* The low-pass on both sides of an oversampled distortion. One design serves the whole library. */
#pragma once

#include "insertfx/dsp/CLinkage.h"

Y47_BEGIN_C

extern float COEFUPSAMPLE_KW;
extern float COEFUPSAMPLE_hKW;
extern float COEFUPSAMPLE_KWKR;
extern float COEFUPSAMPLE_hKWKR;
extern float COEFUPSAMPLE_nKWKR;
extern float COEFUPSAMPLE_POLY;

/* Designs it for a stream at factor times Y47SampleRate. The cutoff is in Hz, and at most half of Y47SampleRate. */
void DistortionUtilInitEx (unsigned factor, float cutoff);

/* The design that the effects use: 16 kHz at factor 4. */
void DistortionUtilInit (void);

void OversampleFilterInit (float state[4]);

/* The block holds four lanes of 64 samples; the stream takes one sample from each lane in turn. */
void OversampleFilterProcess (float state[4], float block[256]);

Y47_END_C
