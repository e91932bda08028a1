/* What the dynamics effects share: an envelope with a soft knee, and the ranges of attack and release. */
#pragma once

#include "insertfx/dsp/CLinkage.h"

#include <stdint.h>

Y47_BEGIN_C

/* One-pole feedback coefficients, all 0 until AtkRelKfInit has run. */
enum
{
    ATKREL_SLOWEST_ATTACK,
    ATKREL_FASTEST_ATTACK,
    ATKREL_SLOWEST_RELEASE,
    ATKREL_FASTEST_RELEASE
};

extern float AtkRelFilterEPType1[4];
extern float AtkRelFilterEPType2[4];
extern float AtkRelFilterEPTypeAF[4];
extern float AtkRelFilterEPTypeAutoWah[4];
extern float AtkRelFilterEPTypeSucky[4];

/* Not a range: only one attack and one release, in this order. */
extern float AtkRelFilterEPType4[4];

/* Computes all six for Y47SampleRate. */
void AtkRelKfInit (void);

typedef struct CompressorUtilEnvelope
{
    float env;
    float lastGain;

    float peakPrev;
    float peakMax;
    float peakHold;
    uint8_t peakFell;

    /* Between start and end the curve is kneeA x^2 + kneeB x + kneeC. */
    float kneeStart;
    float kneeEnd;
    float kneeA;
    float kneeB;
    float kneeC;
} CompressorUtilEnvelope;

typedef CompressorUtilEnvelope CompressorUtil;

/* Restarts the follower and the peak detector, leaves the knee alone, and calls AtkRelKfInit. */
void CompressorUtilEnvelopeInit (CompressorUtil* c);

/* Fits the parabola that joins the identity to a line of the given slope through the threshold. The knee is half the
   width; it must not be 0 or equal to the threshold. */
void CompressorUtilSoftKneeCoefs (CompressorUtil* c, float threshold, float slope, float knee);

Y47_END_C
