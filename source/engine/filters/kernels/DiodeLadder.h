// A diode ladder: four stages that load each other, with a saturated input and no delay in the feedback.
#pragma once

#include "engine/dsp/Frames.h"
#include "engine/dsp/Values.h"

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
        lastInput = Pair {};
    }

    void set (float cycles, float resonance)
    {
        constexpr double leak = 0.9990192152009003; // of the feedback

        double const g = std::clamp (cycles, 1e-6f, 0.999f) * piAs<double> / numSteps, k = 20.0 * resonance;
        double const a = g * g, d = 2 * g + 1, q = d * d, determinant = q * q - 4 * a * q + 2 * a * a;

        // The stages' trapezoidal equations make a tridiagonal matrix, with d on the diagonal and -g beside it, but
        // -2g in the first row. Its inverse gives all four outputs at once, so that none waits for another.
        double const inverse[][numStages] { { d * (q - 2 * a), 2 * g * (q - a), 2 * a * d, 2 * a * g },
                                            { g * (q - a), d * (q - a), g * q, a * d },
                                            { a * d, g * q, d * (q - 2 * a), g * (q - 2 * a) },
                                            { a * g, a * d, g * (q - 2 * a), d * (q - 3 * a) } };

        // A stage's next state is twice its output less its state.
        for (size_t i = 0; i < numStages; ++i)
        {
            for (size_t j = 0; j < numStages; ++j)
                fromStates[i][j] = both (2 * inverse[i][j] / determinant - (i == j ? 1 : 0));

            fromInput[i] = both (4 * g * inverse[i][0] / determinant);
            toFeedback[i] = both (k * leak * inverse[3][i] / determinant);
        }

        loopGain = 1 + k * leak * fromInput[3][0] / 2;
        outputGain = k + 2;
    }

    Stereo tick (Stereo input)
    {
        constexpr double seed = 1e-24; // from which full resonance starts to sing in silence

        Pair const x { input[0] + seed, input[1] - seed }, rise = (x - lastInput) * (1.0 / numSteps);
        Pair y {};

        for (int i = 1; i <= numSteps; ++i)
            y = step (lastInput + rise * (double) i);

        lastInput = x;
        return { (float) (y[0] * outputGain), (float) (y[1] * outputGain) };
    }

private:
    using Pair = double __attribute__ ((vector_size (2 * sizeof (double)))); // left and right in one register
    using Stages = std::array<Pair, 4>;

    static constexpr int numSteps = 4;
    static constexpr size_t numStages = std::tuple_size_v<Stages>;

    static Pair both (double x) { return Pair { x, x }; }

    Pair weighted (Stages const& weights) const
    {
        return (weights[0] * states[0] + weights[1] * states[1]) + (weights[2] * states[2] + weights[3] * states[3]);
    }

    Pair step (Pair x)
    {
        // u / (|u| + 1) of the linear loop's solution u = open / loopGain, in one division.
        Pair const open = x - weighted (toFeedback), driven = open / ((open > -open ? open : -open) + loopGain);
        auto const next = [&] (size_t i) { return weighted (fromStates[i]) + fromInput[i] * driven; };
        Pair const before = states[3];

        states = { next (0), next (1), next (2), next (3) };
        return (before + states[3]) * 0.5;
    }

    std::array<Stages, numStages> fromStates {};
    Stages fromInput {}, toFeedback {}, states {};
    Pair lastInput {};
    double loopGain = 1, outputGain = 2;
};

} // namespace Vto
