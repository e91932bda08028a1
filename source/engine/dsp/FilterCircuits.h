// The equations of analogue filter circuits with their feedback solved without delay. The models run them in double
// precision on one channel, the filter effects in single precision on two.
//
// F is the type of coefficients, T that of signals. Cutoffs are cycles per sample, and q runs from 1 to 10.
#pragma once

#include "engine/dsp/OnePole.h"

#include <array>

namespace Quorvel
{

template <class F>
F integratorGain (F cycles)
{
    return (F) std::tan (Vto::piAs<double> * std::clamp ((double) cycles, 0.0, 0.49));
}

/** A trapezoidal one-pole, whose gain is g / (1 + g). */
template <class T>
struct Stage
{
    struct Taps
    {
        T low, high;

        /** "Analogue-matched" keeps some of the high-pass, as much as the gain: like the circuit, it has no zero at
           half the sample rate. */
        template <class F>
        T matched (F share) const
        {
            return low + high * share;
        }
    };

    T state {};

    /** The integrator sees the input times the scale; the high-pass takes it whole. */
    template <class F>
    Taps process (T x, F gain, F scale = 1)
    {
        // The input comes last in the sum, since each stage of a ladder waits for the one before it.
        T const charge = x * (scale * gain), leak = state * gain;
        T const low = (state - leak) + charge, high = x - low;

        // The supply rails: at full resonance nothing else keeps a loop of stages from growing without end.
        state = Vto::limitedTo (16, low + (charge - leak));
        return { low, high };
    }
};

template <class F>
F stageGain (F g)
{
    return g / (1 + g);
}

/** For Taps::matched. Beyond 48 kHz it is as there, or the sound would lose treble. */
template <class F>
F matchedShare (F cycles, F rate)
{
    return stageGain (integratorGain (cycles * std::max (rate / 48000, F (1))));
}

template <class F>
struct SvfCoefficients
{
    F g = 0, rho = 0, alpha0 = 1, matching = 0;

    void set (F cycles, F q)
    {
        F const quality = F (0.707) + (q - 1) * F (24.8 / 9), damping = 1 / quality;

        g = integratorGain (cycles);
        alpha0 = 1 / (1 + damping * g + g * g);
        rho = quality > F (24.9) ? g : damping + g; // the top of the range oscillates
        matching = g > 0 ? 4 * cycles * cycles / g : 0;
    }
};

template <class T>
struct SvfCircuit
{
    struct Taps
    {
        T low, high, band, stop, matched;
    };

    T s1 {}, s2 {};

    template <class F, class Saturate>
    Taps process (T x, SvfCoefficients<F> const& c, Saturate saturate)
    {
        T const high = (x - s1 * c.rho - s2) * c.alpha0;
        T const band = saturate (s1 + high * c.g), low = saturate (s2 + band * c.g);
        T const matched = low + s1 * c.matching;

        s1 = high * c.g + band;
        s2 = band * c.g + low;
        return { low, high, band, high + low, matched };
    }
};

template <class F>
struct Korg35Coefficients
{
    F k = 1, gain = 0, matched = 0, alpha0 = 1, betaB = 0, betaC = 0, betaE = 0, betaF = 0;

    void set (F cycles, F q)
    {
        F const g = integratorGain (cycles);

        k = F (0.707) + (q - 1) * F ((2 - 0.707) / 9);
        gain = matched = stageGain (g);
        alpha0 = 1 / (1 - k * gain + k * gain * gain);
        betaF = 1 / (1 + g);
        betaB = (1 - gain) * k * betaF;
        betaC = -betaF;
        betaE = -gain * betaF;
    }
};

/** Two Sallen-Key paths side by side: stages a to c are the low-pass, d to f the high-pass. */
template <class T>
struct Korg35Circuit
{
    struct Taps
    {
        T low, high, matched;
    };

    Stage<T> a, b, c, d, e, f;

    template <class F>
    Taps process (T x, Korg35Coefficients<F> const& w)
    {
        T const loop = (a.process (x, w.gain).matched (w.matched) + b.state * w.betaB + c.state * w.betaC) * w.alpha0;
        auto const low = b.process (loop, w.gain);
        c.process (low.low * w.k, w.gain);

        T const high = (d.process (x, w.gain).high + e.state * w.betaE + f.state * w.betaF) * w.alpha0;
        f.process (e.process (high * w.k, w.gain).high, w.gain);

        return { low.low, high, low.matched (w.matched) };
    }
};

template <class T>
using Ladder = std::array<Stage<T>, 4>;

/** What the two ladders share: the feedback from the last stage to the first. */
template <class F>
struct LadderLoop
{
    F k = 0, gain = 0, alpha0 = 1;
    F bassComp = 0; // how much of the level that the feedback takes away is given back

    /** The input of the first stage, given what the states alone would put out at the last. */
    template <class T>
    T solve (T x, T fromStates) const
    {
        // The factors are multiplied first, since the next frame waits for the states.
        return x * ((1 + bassComp * k) * alpha0) - fromStates * (k * alpha0);
    }
};

template <class F>
struct KeshCoefficients : LadderLoop<F>
{
    std::array<F, 4> beta {};

    void set (F cycles, F q)
    {
        F const g = integratorGain (cycles), gain = stageGain (g), last = 1 / (1 + g);

        this->k = (q - 1) * F (4.0 / 9);
        this->gain = gain;
        this->alpha0 = 1 / (1 + this->k * gain * gain * gain * gain);
        beta = { gain * gain * gain * last, gain * gain * last, gain * last, last };
    }

    template <class T>
    T firstInput (T x, Ladder<T> const& s) const
    {
        return this->solve (x,
                            s[0].state * beta[0] + s[1].state * beta[1] + s[2].state * beta[2] + s[3].state * beta[3]);
    }
};

/** In a diode ladder no buffer stands between the stages, so each is loaded by the next. */
template <class F>
struct DiodeCoupling
{
    F a0 = 0, beta = 1, gamma = 1, delta = 1, epsilon = 1;
};

template <class F>
struct DiodeCoefficients : LadderLoop<F>
{
    std::array<DiodeCoupling<F>, 4> stages;
    std::array<F, 4> weights {}; // of each stage's feedback in the loop

    void set (F cycles, F q)
    {
        F const g = integratorGain (cycles), c = g / 2, d = 1 + g;
        F const q1 = c / d, q2 = c / (d - c * q1), q3 = c / (d - c * q2), q4 = g / (d - g * q3);

        this->k = (q - 1) * F (17.0 / 9);
        this->gain = g / d;
        this->alpha0 = 1 / (1 + this->k * (q1 * q2 * q3 * q4));
        weights = { q1 * q2 * q3, q1 * q2, q1, 1 };
        stages = { { { 1, 1 / (d - g * q3), 1 + q4 * q3, g, q3 },
                     { 0.5, 1 / (d - c * q2), 1 + q2 * q3, c, q2 },
                     { 0.5, 1 / (d - c * q1), 1 + q1 * q2, c, q1 },
                     { 0.5, 1 / d, 1, 0, 0 } } };
    }
};

} // namespace Quorvel
