/*
 * Turns a control from 0 to 1 into envelope curves, increments and filter coefficients by way of
 * tables computed for the current sample rate. Y47SetSampleRate publishes the rate and refills the
 * tables only if they were made for another one. The two conversions between cutoff fraction and
 * hertz read the same global rate, so a fraction worked out earlier may mean another frequency
 * after a change.
 */
#include "insertfx/dsp/Tables.h"

#include "insertfx/dsp/Block.h"
#include "insertfx/dsp/FxParam.h"
#include "insertfx/dsp/Maths.h"

using namespace InsertFx;

float Y47SampleRate = 44100.0f;

float gY47FunctionFXEnvelopeExponential[Y47_TABLE_STORAGE];
float gY47FunctionFXEnvelopeLogarithmic[Y47_TABLE_STORAGE];
float gY47FunctionFXEnvelopeTimeToIncrement[Y47_TABLE_STORAGE];
float gY47FunctionFXFilterAllpass[Y47_TABLE_STORAGE];
float gY47FunctionFXFilterKeshOversample2x[Y47_TABLE_STORAGE];
float gY47FunctionFXFilterOnePoleHighpass[Y47_TABLE_STORAGE];
float gY47FunctionFXFilterOnePoleLowpass[Y47_TABLE_STORAGE];
float gY47FunctionFXFilterStateVariableOversample2x[Y47_TABLE_STORAGE];
float gY47FunctionFXLfoRateToIncrement[Y47_TABLE_STORAGE];
float gY47FunctionFXNoteOffsetToRateMultiplier[Y47_TABLE_STORAGE];

namespace
{
constexpr double lowestCutoff = 0.02f;

// The rate the tables were last filled for. It starts at 0, so the first real rate fills them.
float rateOfTables = 0.0f;

// Ratio of the highest cutoff to the lowest, about 1.1 million from 44100 Hz upwards.
double cutoffSpan() { return std::min (22050.0f, 0.5f * Y47SampleRate) / lowestCutoff; }

void fillControlTables (int i, double x)
{
    const double blocksPerSecond = double (Y47SampleRate) / blockSize;

    gY47FunctionFXEnvelopeExponential[i] = float ((std::exp2 (4.0 * x) - 1.0) / 15.0);
    // The first entry is set by hand because the logarithm of 0 is minus infinity.
    gY47FunctionFXEnvelopeLogarithmic[i] = i == 0 ? 0.0f : float (std::log (15.0 * x) / std::log (16.0));
    gY47FunctionFXEnvelopeTimeToIncrement[i] = float (1000.0 / blocksPerSecond / std::pow (30000.0, x));
    gY47FunctionFXLfoRateToIncrement[i] = float (std::pow (10000.0, x) * 0.02 / blocksPerSecond);
    // The middle entry, x = 0.5, gives an exponent of 0 and so a multiplier of 1.
    gY47FunctionFXNoteOffsetToRateMultiplier[i] = float (std::exp2 ((240.0 * x - 120.0) / 12.0));
}

void fillFilterTables (int i, double x)
{
    const double angle = 2.0 * pi * filter_freq_hz_from_fractionFX (x) / Y47SampleRate;
    const double cosine = std::cos (angle);
    // Where the cosine is 0 the quotient cannot be formed; 0 is the value it tends to at a quarter
    // of the sample rate.
    const float pole = cosine == 0.0 ? 0.0f : float ((1.0 - std::sin (angle)) / cosine);

    gY47FunctionFXFilterAllpass[i] = pole;
    gY47FunctionFXFilterOnePoleHighpass[i] = pole;

    // Fully open at the top, so that the highest cutoff leaves the signal untouched.
    gY47FunctionFXFilterOnePoleLowpass[i] = i == Y47_TABLE_STEPS ? 1.0f : float (1.0 - onePoleCoefficient (cosine));

    // These filters run at twice the sample rate, where the same frequency covers half the angle.
    const double oversampled = 0.5 * angle;
    gY47FunctionFXFilterKeshOversample2x[i] = float (1.0 - std::exp (-oversampled));
    gY47FunctionFXFilterStateVariableOversample2x[i] = float (2.0 * std::tan (0.5 * oversampled));
}
} // namespace

void Y47SetSampleRate (float rate)
{
    // Has to come before the tables are filled, since they are computed from the global and not
    // from the argument.
    publish (Y47SampleRate, rate);

    if (rate != rateOfTables)
        Y47FunctionGenerateFX();

    FxParamSmoothInit (rate);
}

void Y47FunctionGenerateFX (void)
{
    for (int i = 0; i <= Y47_TABLE_STEPS; ++i)
    {
        const double x = double (i) / Y47_TABLE_STEPS;
        fillControlTables (i, x);
        fillFilterTables (i, x);
    }

    rateOfTables = Y47SampleRate;
}

double filter_freq_hz_from_fractionFX (double fraction) { return lowestCutoff * std::pow (cutoffSpan(), fraction); }

float InsertFx::cutoffFraction (double hz) { return float (std::log (hz / lowestCutoff) / std::log (cutoffSpan())); }
