// What the OTA and the SH101 filter share: a trapezoidal state-variable section, of which each has two, and the way
// from the second back to the first.
#pragma once

#include "engine/dsp/Frames.h"
#include "engine/dsp/Values.h"

#include <iterator>

namespace Vto
{

struct SvfSection
{
    /** Written with sine and cosine in place of the tangent, so nothing is divided by a cosine near 0. */
    struct Coefficients
    {
        float damping = 2, a1MinusOne = 0, a2 = 0, a3 = 0;

        template <bool approximate>
        void set (float cycles, float resonance)
        {
            float const sine = approximate ? sineOfQuarters<1> (2 * cycles) : std::sin (cycles * pi);
            float const cosine = approximate ? cosineOfQuarters (2 * cycles) : std::cos (cycles * pi);
            float const product = 2 * sine * cosine, square = 2 * sine * sine;

            damping = 2 - 2 * resonance;
            float const n = 1 / (damping * product + 2);
            a1MinusOne = (-square - damping * product) * n;
            a2 = product * n;
            a3 = square * n;
        }
    };

    struct Taps
    {
        Stereo low, band;
    };

    Stereo bandState, lowState;

    Taps step (Stereo x, Coefficients const& c)
    {
        Stereo const v = x - lowState;
        Stereo const bandRise = bandState * c.a1MinusOne + v * c.a2, lowRise = bandState * c.a2 + v * c.a3;
        Taps const taps { lowState + lowRise, bandState + bandRise };

        bandState += bandRise + bandRise;
        lowState += lowRise + lowRise;
        return taps;
    }
};

/** What goes round arrives a step later, and that tunes the filter. At a high rate there are half as many steps in a
    frame, and where they are still shorter than at 48 kHz it takes as many as last as long. */
template <int steps>
class LateFeedback
{
public:
    template <bool highRate>
    static constexpr int stepsPerFrame = highRate ? std::max (steps / 2, 1) : steps;

    void clear() { std::fill (std::begin (onTheWay), std::end (onTheWay), 0); }

    void setRate (float rate)
    {
        int const shorter = (int) std::ceil (rate / 48000);
        isHighRate = shorter > 1;
        lateness = std::clamp (shorter * getStepsPerFrame() / steps, 1, latest);
    }

    bool hasHighRate() const { return isHighRate; }
    int getStepsPerFrame() const { return isHighRate ? stepsPerFrame<true> : steps; }
    float shareOfStep() const { return 1.0f / (float) lateness; }

    /** What arrives at this step. What leaves takes its place. */
    template <bool highRate>
    Stereo& next()
    {
        if constexpr (highRate)
            step = step + 1 < lateness ? step + 1 : 0;

        return onTheWay[highRate ? step : 0];
    }

private:
    static constexpr int latest = 8;

    Stereo onTheWay[latest];
    bool isHighRate = false;
    int lateness = 1, step = 0;
};

} // namespace Vto
