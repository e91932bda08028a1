// The trapezoidal state-variable section that the OTA and the SH101 filter each use twice.
#pragma once

#include "engine/dsp/Frames.h"
#include "engine/dsp/Values.h"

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

} // namespace Vto
