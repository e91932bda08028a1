#pragma once

#include <juce_core/juce_core.h>

#include <algorithm>
#include <cmath>

/** The travel of a knob, in degrees. */
constexpr double knobArc = 312;

/** Radians, clockwise, with 2 pi at the top. */
struct Arc
{
    float start, end;
};

/** The arc that shows a value from 0 to 1: it grows from the left end or, when bipolar, from the top. */
inline Arc GetRotaryArcAngles (bool bipolar, double value, double arcDegrees)
{
    constexpr auto top = juce::MathConstants<double>::twoPi;
    const auto half = juce::degreesToRadians (arcDegrees) / 2;
    const auto reach = half * (2 * value - 1);

    if (bipolar)
        return { float (top + std::min (reach, 0.0)), float (top + std::max (reach, 0.0)) };
    return { float (top - half), float (top + reach) };
}

/** The value under a finger. The angle counts anticlockwise from the top; the gap at the bottom gives the ends. */
inline double RotaryAngleToValue (double angleDegrees, double arcDegrees, double minimum, double maximum)
{
    const auto half = arcDegrees / 2;
    if (angleDegrees > half)
        return minimum;
    if (angleDegrees < -half)
        return maximum;
    return minimum + (half - angleDegrees) * (maximum - minimum) / arcDegrees;
}

/** The rate that a control from 0 to 1 stands for: four decades, from 0.02 to 200 Hz. */
inline float NormalisedToFrequencyHz (float x) { return 200.0f * std::pow (10.0f, 4.0f * (x - 1.0f)); }
