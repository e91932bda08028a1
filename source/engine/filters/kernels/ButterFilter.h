// Resonant Butterworth sections in series, whose coefficients glide as a whole.
#pragma once

#include "engine/dsp/Biquad.h"
#include "engine/dsp/OnePole.h"

#include <array>

namespace Vto
{

/** In double precision: at a low cutoff the poles lie closer to 1 than a gliding float can place them. */
template <int numSections>
class ButterFilter
{
public:
    float wet = 1; // mixed in here, because the dry signal loses level with the resonance too

    void clear() { sections = {}; }

    void setSampleRate (float rate)
    {
        glide = 1 - std::exp (-2 * piAs<double> / (0.02 * rate));
        resonanceKeep = (float) std::exp (-2 * piAs<double> / (0.01 * rate));
    }

    /** Sets what it glides to. */
    void set (float cycles, float newResonance, bool isHighPass, bool approximate)
    {
        // From 1 / sqrt 2 the Q rises to 20 for one section, to 5 for each of two.
        constexpr double flat = M_SQRT2, ringing = numSections == 1 ? 0.05 : 0.2;

        double const f = std::clamp ((double) cycles, 1e-4, 0.49);
        double const tangent = sine (piAs<double> * f, approximate) / sine (piAs<double> * (0.5 - f), approximate);
        double const k = isHighPass ? tangent : 1 / tangent, sign = isHighPass ? -2 : 2;
        double const damping = (flat + (ringing - flat) * newResonance) * k, n = 1 / (1 + damping + k * k);

        target = { n, sign * n, n, (1 - k * k) * sign * n, (1 - damping + k * k) * n };
        targetResonance = newResonance;
    }

    void snap()
    {
        current = target;
        resonance = targetResonance;
    }

    Stereo tick (Stereo input)
    {
        resonance = targetResonance + (resonance - targetResonance) * resonanceKeep;
        current.b0 += (target.b0 - current.b0) * glide;
        current.b1 += (target.b1 - current.b1) * glide;
        current.a1 += (target.a1 - current.a1) * glide;
        current.a2 += (target.a2 - current.a2) * glide;
        current.b2 = current.b0;

        Stereo const x = input * inputGain(), y = filter (x);

        // The cubic folds back beyond 1, and would overtake the signal beyond 2.
        Stereo const limited = limitedTo (2, y), bent = limited * (3 - limited * limited) * 0.5f;
        return x + (y + (bent - y) * resonance - x) * wet;
    }

    float inputGain() const { return 1 - 0.2f * (resonance * resonance) * (resonance * resonance); }

    /** The sections alone. */
    Stereo filter (Stereo x)
    {
        Frame y (x[0], x[1]);

        for (auto& section : sections)
        {
            section.c = current;
            y = section.process (y);
        }
        return { (float) y[0], (float) y[1] };
    }

private:
    using Frame = VSimd<double, 2>;

    static double sine (double x, bool approximate)
    {
        return approximate ? x - (1 - x * x / 20) * x * x * x / 6 : std::sin (x);
    }

    std::array<Biquad<double, Frame>, numSections> sections;
    BiquadCoefficients<double> target, current { 0 }; // a voice that has never played fades in
    double glide = 1;
    float targetResonance = 0, resonance = 0, resonanceKeep = 0;
};

} // namespace Vto
