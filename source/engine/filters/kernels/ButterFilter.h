// Resonant Butterworth sections in series, whose coefficients glide as a whole.
#pragma once

#include "engine/dsp/Frames.h"
#include "engine/dsp/Values.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace Vto
{

/** In double precision: at a low cutoff the poles lie closer to 1 than a gliding float can place them. */
template <int numSections>
class ButterFilter
{
public:
    using Frame = double __attribute__ ((vector_size (2 * sizeof (double))));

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

        target = { n, sign * n, (1 - k * k) * sign * n, (1 - damping + k * k) * n };
        targetResonance = newResonance;
    }

    void snap()
    {
        current = target;
        resonance = targetResonance;
    }

    /** Before each piece. Once a step changes nothing any more, the ticks do without. */
    void chooseMode()
    {
        auto next = *this;
        next.move();
        mode = next.current == current && next.resonance == resonance ? settled : gliding;
    }

    template <int mode>
    Stereo tick (Stereo input)
    {
        if constexpr (mode == gliding)
            move();

        Frame const x = Frame { input[0], input[1] } * inputGain(), y = filter (x);

        // The cubic folds back beyond 1, and would overtake the signal beyond 2.
        Frame const below = y < 2 ? y : Frame { 2, 2 }, limited = below > -2 ? below : Frame { -2, -2 };
        Frame const bent = limited * (3 - limited * limited) * 0.5;
        Frame const output = x + (y + (bent - y) * resonance - x) * wet;
        return { (float) output[0], (float) output[1] };
    }

    float inputGain() const { return 1 - 0.2f * (resonance * resonance) * (resonance * resonance); }

    /** The sections alone. */
    Frame filter (Frame x)
    {
        for (auto& section : sections)
            x = section.process (x, current);

        return x;
    }

private:
    enum
    {
        b0, // and b2
        b1,
        a1,
        a2
    };

    using Coefficients = std::array<double, 4>;

    struct Section
    {
        Frame s1 {}, s2 {};

        Frame process (Frame x, Coefficients const& c)
        {
            Frame const fed = x * c[b0], y = fed + s1;
            s1 = x * c[b1] - y * c[a1] + s2;
            s2 = fed - y * c[a2];
            return y;
        }
    };

    void move()
    {
        resonance = targetResonance + (resonance - targetResonance) * resonanceKeep;

        for (size_t i = 0; i < current.size(); ++i)
            current[i] += (target[i] - current[i]) * glide;
    }

    static double sine (double x, bool approximate)
    {
        return approximate ? x - (1 - x * x / 20) * x * x * x / 6 : std::sin (x);
    }

    std::array<Section, numSections> sections;
    Coefficients target {}, current {}; // a voice that has never played fades in
    double glide = 1;
    float targetResonance = 0, resonance = 0, resonanceKeep = 0;
};

} // namespace Vto
