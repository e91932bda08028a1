/*
 * Turns corner frequencies into one-pole coefficients for attack and release, and prepares a
 * compressor's envelope state and knee curve. The coefficients are library-wide and depend on
 * Y47SampleRate, which must therefore be set before they are computed.
 */
#include "insertfx/dsp/CompressorUtil.h"

#include "insertfx/dsp/Maths.h"

#include <initializer_list>

using namespace InsertFx;

float AtkRelFilterEPType1[4];
float AtkRelFilterEPType2[4];
float AtkRelFilterEPType4[4];
float AtkRelFilterEPTypeAF[4];
float AtkRelFilterEPTypeAutoWah[4];
float AtkRelFilterEPTypeSucky[4];

namespace
{
void setCorners (float* coefficients, std::initializer_list<float> cornersInHz)
{
    for (const float hz : cornersInHz)
        publish (*coefficients++, float (onePoleCoefficient (std::cos (2.0 * pi * hz / Y47SampleRate))));
}
} // namespace

void AtkRelKfInit (void)
{
    setCorners (AtkRelFilterEPType1, { 5.617f, 1001.764f, 0.35f, 3.51f });
    setCorners (AtkRelFilterEPType2, { 5.0f, 1001.695f, 0.049f, 0.701f });
    setCorners (AtkRelFilterEPType4, { 360.092f, 0.421f });
    setCorners (AtkRelFilterEPTypeAF, { 2.105f, 740.182f, 0.07f, 3.51f });
    setCorners (AtkRelFilterEPTypeAutoWah, { 0.099f, 4.0f, 0.01f, 4.0f });
    setCorners (AtkRelFilterEPTypeSucky, { 3.51f, 1003.392f, 0.35f, 4.914f });
}

void CompressorUtilEnvelopeInit (CompressorUtil* c)
{
    AtkRelKfInit();
    c->env = 0.01f;
    c->lastGain = c->peakPrev = c->peakMax = c->peakHold = 0.0f;
    c->peakFell = 0;
}

void CompressorUtilSoftKneeCoefs (CompressorUtil* c, float threshold, float slope, float knee)
{
    const float start = threshold - knee;
    const float end = threshold + knee;
    const float levelAtEnd = end < threshold ? end : (1.0f - slope) * threshold + slope * end;

    c->kneeStart = start;
    c->kneeEnd = end;
    // B and A make the slope 1 at the start and the given slope at the end; C then fixes the
    // height. Threshold 0.5, slope 0.25 and knee 0.1 give B 2.5, A -1.875 and C -0.3, so 0.4 maps
    // to 0.4 and 0.6 to 0.525.
    c->kneeB = (end - slope * start) / (2.0f * knee);
    c->kneeA = (1.0f - c->kneeB) / (2.0f * start);
    c->kneeC = levelAtEnd - (c->kneeB * end + c->kneeA * (end * end));
}
