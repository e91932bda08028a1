// A diode ladder: four stages that load each other, with a saturated input and no delay in the feedback.
#pragma once

#include "engine/plugins/Frames.h"

#include <array>

namespace Vto
{

/** Four steps a sample, in double precision: up by straight lines, and the last step is the output. */
class DiodeLadder
{
public:
    void clear()
    {
        states = {};
        lastInput = 0;
    }

    void set (float cycles, float resonance)
    {
        constexpr double leak = 0.9990192152009003; // of the feedback

        double const g = std::clamp (cycles, 1e-6f, 0.999f) * M_PI / numSteps, a = g * g, d = 2 * g + 1, q = d * d;
        double const determinant = q * q - 4 * a * q + 2 * a * a, k = 20.0 * resonance;

        // The stages' trapezoidal equations make a tridiagonal matrix, with d on the diagonal and -g beside it, but
        // -2g in the first row. Its inverse gives all four outputs at once, so that none waits for another.
        fromStates = { { { d * (q - 2 * a), 2 * g * (q - a), 2 * a * d, 2 * a * g },
                         { g * (q - a), d * (q - a), g * q, a * d },
                         { a * d, g * q, d * (q - 2 * a), g * (q - 2 * a) },
                         { a * g, a * d, g * (q - 2 * a), d * (q - 3 * a) } } };

        for (size_t i = 0; i < numStages; ++i)
        {
            for (auto& weight : fromStates[i])
                weight /= determinant;

            fromInput[i] = fromStates[i][0] * (2 * g);
        }

        feedback = k * leak;
        loopGain = 1 + k * leak * fromInput[3][0];
        outputGain = k + 2;
    }

    Stereo tick (Stereo input)
    {
        Pair const x (input[0], input[1]), rise = (x - lastInput) * (1.0 / numSteps);
        Pair y;

        for (int i = 1; i <= numSteps; ++i)
            y = step (lastInput + rise * i);

        lastInput = x;
        return { (float) (y[0] * outputGain), (float) (y[1] * outputGain) };
    }

private:
    using Pair = VSimd<double, 2>;
    using Stages = std::array<Pair, 4>;

    static constexpr int numSteps = 4;
    static constexpr size_t numStages = std::tuple_size_v<Stages>;

    Pair step (Pair x)
    {
        Stages y;

        for (size_t i = 0; i < numStages; ++i)
        {
            auto const& row = fromStates[i];
            y[i] = (row[0] * states[0] + row[1] * states[1]) + (row[2] * states[2] + row[3] * states[3]);
        }

        // u / (|u| + 1) of the linear loop's solution u = open / loopGain, in one division.
        Pair const open = x - y[3] * feedback, driven = open / (abs (open) + loopGain);

        // Twice the stage's output less its state, with what waits for the division last.
        for (size_t i = 0; i < numStages; ++i)
            states[i] = (y[i] + y[i] - states[i]) + fromInput[i] * (driven + driven);

        return y[3] + fromInput[3] * driven;
    }

    std::array<Stages, numStages> fromStates;
    Stages fromInput, states;
    Pair lastInput;
    double feedback = 0, loopGain = 1, outputGain = 2;
};

} // namespace Vto
