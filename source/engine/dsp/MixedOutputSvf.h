// A trapezoidal state-variable stage with one output, whose response is set by how the input enters it.
#pragma once

#include "engine/dsp/Values.h"
#include "engine/framework/Simd.h"

namespace Vto
{

/** The coefficients, for any number of stages and channels. The states are the owner's, who may limit them. */
struct MixedOutputSvf
{
    /** Of the low, the band and the high path. (1, 0, 0) is a low-pass, (0, 0, 1) a high-pass, (1, 0, 1) a notch. */
    using Weights = VSimd<float, 3>;

    float c0 = 0, c1 = 0, c2 = 0, c3 = 0;

    /** The level is that of sineOfQuarters. At a resonance of 0.5 the centre lies at half of cycles; with more it
        sinks, because the normaliser takes 2 - damping where the textbook has the damping. Patches are tuned to it,
        and how far it sinks depends on the rate: beyond 48 kHz it is as there. */
    template <int level>
    void set (float cycles, float resonance, float rate)
    {
        constexpr float highestOwn = 48000;

        if (rate > highestOwn)
            cycles *= rate / highestOwn;

        cycles = cycles > 0 ? std::min (cycles, 0.499f) : 0; // nor is it a NaN

        float const damping = 2 - 2 * resonance;
        float const halfSine = sineInFirstQuarter<level> (cycles), sine = sineInFirstQuarter<level> (2 * cycles);
        float const n = 1 / ((2 - damping) * sine + 2);
        float const g0 = n * sine, g2 = 2 * halfSine * halfSine * n;

        c0 = damping * g2 + g0;
        c1 = -g2;
        c2 = -g0;
        c3 = -g2 - g0 * damping;

        if (rate > highestOwn)
            slowDown (highestOwn / rate, damping);
    }

    template <class T>
    T step (T x, Weights const& weights, T& s1, T& s2) const
    {
        T const low = x * weights[0], band = x * weights[1] + s1, high = x * weights[2] + s2;
        T const rise1 = band * c1 + (low * c0 + high * c2), rise2 = high * c3 - low * c1 - band * c2;

        s1 += rise1 + rise1;
        s2 += rise2 + rise2;
        return high + rise2;
    }

private:
    /** Keeps the response in hertz while each frame takes only this share of the time. */
    void slowDown (float share, float damping)
    {
        // The centre is at twice the arc tangent of t. This is tan (share * atan (t)) / t as a continued fraction.
        float const trace = c1 + c3, product = c1 * c3 + c2 * c2, tt = product / (1 + trace + product);
        float const s = share * share;
        float const ratio = share / (1 + (1 - s) * tt / (3 + (4 - s) * tt / (5 + (9 - s) * tt / 7)));

        float const rest = 1 - ratio, n = ratio / (1 + rest * (trace + rest * product)), shift = rest * product;

        c1 = (c1 + shift) * n;
        c2 *= n;
        c3 = (c3 + shift) * n;
        c0 = -c2 - c1 * damping;
    }
};

} // namespace Vto
