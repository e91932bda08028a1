// A second-order section, and its design by the bilinear transform.
#pragma once

#include "common/SecondOrder.h"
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
using BiquadResponse = SecondOrder::Response<F>;

template <class F>
using BiquadCoefficients = SecondOrder::Coefficients<F>;

template <class F>
void approach (BiquadCoefficients<F>& c, BiquadCoefficients<F> const& target, float share)
{
    c = share < 1 ? c.towards (target, share) : target;
}

/** The caller keeps cycles below one half. Only shelves and the peak have a gain; an unknown type passes the signal. */
template <class F>
BiquadResponse<F> designBiquad (int type, F cycles, F q, F gainDb, bool approximate = false)
{
    bool const hasGain = type == lowShelf || type == peak || type == highShelf;
    F const gain = hasGain ? std::exp (std::abs (gainDb) * F (0.115129255f)) : 1; // ln 10 / 20
    F const k = tangent (cycles, approximate), kk = k * k, w = k / std::max (q, F (0.001));

    SecondOrder::Polynomial<F> a { 1, w, kk }, b;

    switch (type)
    {
        case lowShelf: b = { 1, std::sqrt (gain) * w, gain * kk }; break;
        case lowPass: b = { 0, 0, kk }; break;
        case highPass: b = { 1, 0, 0 }; break;
        case bandPass: b = { 0, w, 0 }; break;
        case notch: b = { 1, 0, kk }; break;
        case peak: b = { 1, gain * w, kk }; break;
        case highShelf: b = { gain, std::sqrt (gain) * w, kk }; break;
        default: b = a;
    }

    // A cut is the boost upside down, so it undoes it exactly.
    if (hasGain && gainDb < 0)
        std::swap (a, b);

    return { b, a };
}

template <class F, class T = F>
struct Biquad
{
    BiquadCoefficients<F> c;
    SecondOrder::State<T> state;

    T process (T x) { return state.process (c, x); }

    /** The same for a band whose Q may fall far at once. A narrow one holds a resonance that would burst out of a wide
        one, so it loses that with its Q, but no more than is heard louder: a shelf holds the bass as well. */
    void approach (BiquadCoefficients<F> const& target, float share)
    {
        F const dampingBefore = damping(), loudnessBefore = loudness();
        Vto::approach (c, target, share);

        if (F const kept = std::max (dampingBefore / damping(), loudnessBefore / loudness()); kept < 1)
        {
            state.band *= kept;
            state.low *= kept;
        }
    }

private:
    /** The inverse of the Q. */
    F damping() const { return (1 - c.keep - c.follow) / std::max (c.turn, F (1e-6)); }

    /** Of what it holds. */
    F loudness() const { return std::abs (c.fromBand) + std::abs (c.fromLow); }
};

} // namespace Vto
