// The waves of low-frequency oscillators, and the bends of ramps.
#pragma once

#include <cmath>

namespace Vto
{

namespace LfoShape
{
enum
{
    rampDown,
    rampUp,
    triangle,
    sine,
    square,
    count
};
}

/** 0 to 1 over a phase of -1 to 1; 0 for an unknown shape. The sine is two parabolas. */
inline float lfoWave (int shape, float phase)
{
    switch (shape)
    {
        case LfoShape::rampDown: return (1 - phase) / 2;
        case LfoShape::rampUp: return (1 + phase) / 2;
        case LfoShape::triangle: return std::abs (phase);
        case LfoShape::sine: return 0.5f + 2 * phase * (1 - std::abs (phase));
        case LfoShape::square: return phase < 0 ? 0.0f : 1.0f;
        default: return 0;
    }
}

struct SimpleLfo
{
    float increment = 0, phase = 0, rateScale = 1; // a cycle is 2 long
    int shape = LfoShape::rampUp;

    /** The wave at the phase before the step. */
    float tick()
    {
        float const value = lfoWave (shape, phase);
        phase += increment * rateScale;

        if (phase >= 1)
            phase -= 2;

        return value;
    }
};

/** 0 to 1, bent by -1 to 1: at 1 it is 1 - (1 - x)^9, at -1 x^9. */
inline float curveShape (float x, float bend)
{
    float const amount = std::abs (bend), slope = 1 + 2 * amount;
    auto const cubic = [slope] (float t) { return t * (slope + t * (3 - 2 * slope + t * (slope - 2))); };
    float const bent = bend < 0 ? 1 - cubic (cubic (1 - x)) : cubic (cubic (x));
    return x + amount * (bent - x);
}

/** The line blended with 1 - (1 - x)^9. It meets curveShape at a bend of 0 and 1 only: between them it is steeper
    at the start. */
inline float segmentShape (float x, float curve)
{
    float const rest = 1 - x, cube = rest * rest * rest;
    return (1 - curve) * x + curve * (1 - cube * cube * cube);
}

} // namespace Vto
