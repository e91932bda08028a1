// Resonant Butterworth sections in series, whose coefficients glide as a whole.
#pragma once

#include "common/SecondOrder.h"
#include "engine/dsp/Frames.h"
#include "engine/dsp/Quad.h"
#include "engine/dsp/Values.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace Vto
{

template <int numSections>
class ButterFilter
{
public:
    enum
    {
        settled,
        gliding,
        numModes
    };

    int mode = gliding;
    float wet = 1; // mixed in here, because the dry signal loses level with the resonance too

    void clear() { sections = {}; }

    void setSampleRate (float rate)
    {
        glide = (float) (1 - std::exp (-2 * piAs<double> / (0.02 * rate)));
        resonanceKeep = (float) std::exp (-2 * piAs<double> / (0.01 * rate));
        lowest = 4.8 / std::max (rate, 48000.0f);
    }

    /** Sets what it glides to. */
    void set (float cycles, float newResonance, bool isHighPass, bool approximate)
    {
        // From 1 / sqrt 2 the Q rises to 20 for one section, to 5 for each of two.
        constexpr double flat = M_SQRT2, ringing = numSections == 1 ? 0.05 : 0.2;

        double const f = std::clamp ((double) cycles, lowest, 0.49);
        double const tangent = sine (piAs<double> * f, approximate) / sine (piAs<double> * (0.5 - f), approximate);
        auto const damping = (float) (flat + (ringing - flat) * newResonance), t = (float) tangent;

        SecondOrder::Polynomial<float> const highPass { 1, 0, 0 }, lowPass { 0, 0, t * t };
        target = SecondOrder::Response<float> { isHighPass ? highPass : lowPass, { 1, damping * t, t * t } };
        targetResonance = newResonance;
        mode = gliding;
    }

    void snap()
    {
        current = target;
        resonance = targetResonance;
        mode = settled;
    }

    /** At each control tick, so that it is the same however blocks are cut: once a step changes nothing any more, the
        glide has ended. */
    void settleIfArrived()
    {
        auto next = *this;
        next.move();

        if (next.current == current && next.resonance == resonance)
        {
            current = target; // next to 1 such steps end early
            mode = settled;
        }
    }

    template <int mode>
    Stereo tick (Stereo input)
    {
        if constexpr (mode == gliding)
            move();

        Quad const x = Quad { input[0], input[1] } * inputGain(), y = filter (x);

        // The cubic folds back beyond 1, and would overtake the signal beyond 2.
        Quad const limited = atLeast (-2, atMost (2, y)), bent = limited * (3 - limited * limited) * 0.5f;
        Quad const output = x + (y + (bent - y) * resonance - x) * wet;
        return { output[0], output[1] };
    }

    float inputGain() const { return 1 - 0.2f * (resonance * resonance) * (resonance * resonance); }

    /** The sections alone. */
    Quad filter (Quad x)
    {
        for (auto& section : sections)
            x = section.process (current, x);

        return x;
    }

private:
    void move()
    {
        resonance = targetResonance + (resonance - targetResonance) * resonanceKeep;
        current = current.towards (target, glide);
    }

    static double sine (double x, bool approximate)
    {
        return approximate ? x - (1 - x * x / 20) * x * x * x / 6 : std::sin (x);
    }

    std::array<SecondOrder::State<Quad>, numSections> sections;
    SecondOrder::Coefficients<float> target, current;
    double lowest = 1e-4; // cycles per sample
    float glide = 1;
    float targetResonance = 0, resonance = 0, resonanceKeep = 0;
};

} // namespace Vto
