/*
 * Converts integer settings, with modulation added, into the units the DSP works in, and computes
 * the smoothing coefficients. Milliseconds depend on Y47SampleRate, so they must be converted
 * again after it changes.
 */
#include "insertfx/dsp/FxParam.h"

#include "insertfx/dsp/Maths.h"

#include <bitset>

using namespace InsertFx;

float gFxParamSmoothCoeff = 0.0f;
float gFxParamSmoothFastCoeff = 0.0f;
float gFxParamSmoothHardCoeff = 0.0f;

void FxParamSmoothInit (float rate)
{
    const auto coefficientFor = [rate] (double hz)
    { return float (onePoleCoefficient (float (std::cos (2.0 * pi * hz / rate)))); };

    publish (gFxParamSmoothCoeff, coefficientFor (100.0));
    publish (gFxParamSmoothHardCoeff, coefficientFor (10.0));
    publish (gFxParamSmoothFastCoeff, coefficientFor (1000.0));
}

float FxParamConverter (unsigned type, int value, float min, float max, float scale, float modulation)
{
    // The limits are in raw units, so clamping comes before scaling. A value of 40 in 0 to 100
    // with modulation 0.5 becomes 65, which a percent type at scale 1 turns into 0.65.
    const float amount = limit (float (value) + (max - min) * modulation * 0.5f, min, max) * scale;

    switch (type & ~0x8000u)
    {
        case FXPARAM_UNUSED: return 0.0f;
        case FXPARAM_PERCENT:
        case FXPARAM_MIX:
        case FXPARAM_OTHER_PERCENT: return amount * 0.01f;
        case FXPARAM_MILLISECONDS: return amount * Y47SampleRate * 0.001f;
        case FXPARAM_SHELF_DB: return Y47DbToGain (amount) - 1.0f;
        case FXPARAM_CUTOFF: return amount * (1.0f / 65535.0f);
        case FXPARAM_GAIN_DB: return Y47DbToGain (amount);
        default: return amount;
    }
}

// The floor keeps zero and negative gains out of the logarithm; Y47DbToGain turns -1000 back into
// 0.
float Y47GainToDb (float gain) { return gain > 0.0001f ? 20.0f * std::log10 (gain) : -1000.0f; }

float Y47DbToGain (float dB) { return float (std::pow (10.0, double (dB / 20.0f))); }

float Y47LowpassDelay (float a) { return a > 0.0f ? (1.0f - a) / a : 0.0f; }

int Y47BitsSet (unsigned word) { return int (std::bitset<32> (word).count()); }
