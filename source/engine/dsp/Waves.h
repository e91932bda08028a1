// The waves of low-frequency oscillators.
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

} // namespace Vto
