// A second-order section, and its design by the bilinear transform.
#pragma once

#include "engine/dsp/Transitions.h"
#include "engine/dsp/Values.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace Vto
{

/** Patches store these numbers. */
enum BiquadType
{
    lowShelf,
    lowPass,
    highPass,
    bandPass,
    notch,
    peak,
    highShelf,
    noBiquad
};

/** tan (pi * cycles), or a ratio of polynomials that is near it well below half the sample rate. */
template <class F>
F tangent (F cycles, bool approximate)
{
    F const square = cycles * cycles;
    return approximate ? cycles * (3 - 4 * square) / (1 - piAs<F> * square * (F (1.5) - square))
                       : std::tan (cycles * piAs<F>);
}

template <class F>
struct BiquadCoefficients
{
    F b0 = 1, b1 = 0, b2 = 0, a1 = 0, a2 = 0;
};

/** Filters follow a knob in strides, or their memory would leap with the coefficients. */
template <class F>
void approach (BiquadCoefficients<F>& c, BiquadCoefficients<F> const& target, float share)
{
    using C = BiquadCoefficients<F>;

    for (auto member : { &C::b0, &C::b1, &C::b2, &C::a1, &C::a2 })
        approach (c.*member, target.*member, share);
}

/** The caller keeps cycles below one half. Only shelves and the peak have a gain; an unknown type passes the signal. */
template <class F>
BiquadCoefficients<F> designBiquad (int type, F cycles, F q, F gainDb, bool approximate = false)
{
    struct Polynomial
    {
        F z0, z1, z2;
    };

    // The bilinear transform of high * s^2 + band * s + low.
    auto const transform = [] (F high, F band, F low) {
        return Polynomial { high + band + low, 2 * (low - high), high - band + low };
    };

    bool const hasGain = type == lowShelf || type == peak || type == highShelf;
    F const gain = hasGain ? std::exp (std::abs (gainDb) * F (0.115129255f)) : 1; // ln 10 / 20
    F const k = tangent (cycles, approximate), kk = k * k, w = k / std::max (q, F (0.001));

    Polynomial a = transform (1, w, kk), b;

    switch (type)
    {
        case lowShelf: b = transform (1, std::sqrt (gain) * w, gain * kk); break;
        case lowPass: b = transform (0, 0, kk); break;
        case highPass: b = transform (1, 0, 0); break;
        case bandPass: b = transform (0, w, 0); break;
        case notch: b = transform (1, 0, kk); break;
        case peak: b = transform (1, gain * w, kk); break;
        case highShelf: b = transform (gain, std::sqrt (gain) * w, kk); break;
        default: return {};
    }

    // A cut is the boost upside down, so it undoes it exactly.
    if (hasGain && gainDb < 0)
        std::swap (a, b);

    F const n = 1 / a.z0;
    BiquadCoefficients<F> c { b.z0 * n, b.z1 * n, b.z2 * n, a.z1 * n, a.z2 * n };

    // Rounding may carry a pole of a few hertz out of the unit circle, and then the section runs away.
    if (1 + c.a1 + c.a2 <= 0)
        c.a1 = std::nextafter (-1 - c.a2, F (0));

    return c;
}

/** Transposed direct form II. */
template <class F, class T = F>
struct Biquad
{
    BiquadCoefficients<F> c;
    T s1 {}, s2 {};

    T process (T x)
    {
        T const y = x * c.b0 + s1;
        s1 = x * c.b1 - y * c.a1 + s2;
        s2 = x * c.b2 - y * c.a2;
        return y;
    }
};

} // namespace Vto
