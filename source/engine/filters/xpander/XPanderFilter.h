// Four trapezoidal one-poles in a saturated feedback loop. A weighted sum of their outputs makes the response.
#pragma once

#include "engine/dsp/HalfBand.h"
#include "engine/dsp/OnePole.h"
#include "engine/dsp/Shapers.h"

#include <array>

namespace Vto
{

struct PoleMix
{
    std::array<float, 5> weights; // of what enters the first stage, and of what leaves each of the four
    float level;                  // into the loop

    PoleMix towards (PoleMix other, float amount) const
    {
        for (size_t i = 0; i < weights.size(); ++i)
            other.weights[i] = weights[i] + (other.weights[i] - weights[i]) * amount;

        other.level = level + (other.level - level) * amount;
        return other;
    }
};

/** Patches store the numbers of these two. */
enum class Tangent
{
    pade32,
    pade34,
    exact
};

enum class Saturator
{
    padeTanh,
    fallingTanh,
    foldedQuartic
};

template <int doublings, Tangent tangent, Saturator saturator>
class XPanderFilter
{
public:
    PoleMix poles {};

    void clear()
    {
        states = {};
        oversampler = {};
    }

    /** There is feedback even without resonance. */
    void set (float cycles, float resonance)
    {
        k = resonance * 4.1f + 1;
        g = stageGain (cycles * (pi / (1 << doublings)));
        closure = 1 / (k * g * g * g * g + 1);
    }

    Stereo tick (Stereo x)
    {
        constexpr float drive = 1.5f;

        // k + 1 makes up for what the feedback takes from the pass-band. The input is held, not interpolated.
        Stereo const held = x * ((k + 1) * drive * poles.level);
        return oversampler.process ({}, [&] (Stereo) { return step (held); }) * (1 / drive);
    }

private:
    /** t / (1 + t) for the tangent t of the angle. */
    static float stageGain (float x)
    {
        if constexpr (tangent == Tangent::pade32)
            return (x * x - 15) * x / ((x + 1) * -15 + (x + 6) * (x * x));
        else if constexpr (tangent == Tangent::pade34)
            return 5 * x * (21 - 2 * x * x) / ((((x - 10) * x - 45) * x + 105) * x + 105);
        else
            return std::tan (x) / (std::tan (x) + 1);
    }

    static Stereo saturate (Stereo v)
    {
        v = limitedTo (1e5f, v); // its seventh power is still finite

        if constexpr (saturator == Saturator::padeTanh)
        {
            Stereo const q = v * v;
            return (((q + 378) * q + 17325) * q + 135135) * v / (((q * 28 + 3150) * q + 62370) * q + 135135);
        }
        else if constexpr (saturator == Saturator::fallingTanh)
        {
            return rationalTanh (v);
        }
        else
        {
            // 1 at 3.5 and back at 0 at 7. Beyond that it would grow until the loop overflows.
            Stereo const p = limitedTo (7, v) * (2.0f / 7), t = (abs (p) - 2) * p;
            return (abs (t) - 2) * t;
        }
    }

    // The loop is solved as if it were linear, around a saturator that sees only what the states already fix.
    Stereo step (Stereo x)
    {
        Stereo const fromStates = (((states[0] * g + states[1]) * g + states[2]) * g + states[3]) * (1 - g);
        Stereo y = saturate (x - fromStates * k) * closure, sum = y * poles.weights[0];

        for (size_t i = 0; i < states.size(); ++i)
        {
            Stereo const rise = (y - states[i]) * g;
            y = states[i] + rise;
            states[i] = y + rise;
            sum += y * poles.weights[i + 1];
        }
        return sum;
    }

    float k = 1, g = 0, closure = 1;
    std::array<Stereo, 4> states;
    Oversampler<Stereo, doublings> oversampler;
};

} // namespace Vto
