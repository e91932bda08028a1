// A second-order section, and its design by the bilinear transform.
#pragma once

#include "common/SecondOrder.h"
#include "common/SoftWay.h"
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
};

/** A section whose tuning moves with every frame, as stairs would be heard, too. */
template <class T>
class GlidingBiquad : public Biquad<float, T>
{
public:
    using Tuning = BiquadCoefficients<float>;
    using Biquad<float, T>::c;
    using Biquad<float, T>::state;

    void setTarget (Tuning const& tuning)
    {
        if (tuning == way.getTarget())
            return;

        way.now = c; // within a stride where a host starts to play, which may shift the ticks
        framesInStride = 0;
        way.aimAt (tuning);
    }

    void settle()
    {
        way.settle();
        c = way.now;
        framesInStride = 0;
    }

    Tuning const& getTarget() const { return way.getTarget(); }
    bool isMoving() const { return framesInStride > 0 || way.isMoving(); }

    /** Calls render (process, offset, frames) for each part of a piece; process (x) makes its next frame. */
    template <class Render>
    void duringPiece (int offset, int frames, Render render)
    {
        while (isMoving() && frames > 0)
        {
            if (framesInStride == 0)
                beginStride();

            int const count = std::min (frames, framesInStride);
            auto tuning = c; // copies that stay in registers
            auto running = state;
            render (
                [&tuning, &running, by = step, kept = kept] (T x)
                {
                    if (kept < 1)
                    {
                        running.band *= kept;
                        running.low *= kept;
                    }

                    tuning = tuning + by;
                    return running.process (tuning, x);
                },
                offset, count);
            c = tuning;
            state = running;

            offset += count;
            frames -= count;
            framesInStride -= count;

            if (framesInStride == 0)
                c = way.now;
        }

        if (frames > 0)
        {
            Biquad<float, T> running = *this;
            render ([&running] (T x) { return running.process (x); }, offset, frames);
            state = running.state;
        }
    }

private:
    static constexpr int stride = 8; // frames that go along a straight line

    void beginStride()
    {
        way.step();
        step = (way.now - c) * (1.0f / stride);
        framesInStride = stride;

        // A narrow band holds a resonance that would burst out of a wide one. So it loses that with its Q, but no more
        // than is heard louder: a shelf holds the bass as well.
        float const keptInStride = std::max (damping (c) / damping (way.now), loudness (c) / loudness (way.now));
        kept = keptInStride < 1 ? std::sqrt (std::sqrt (std::sqrt (keptInStride))) : 1;
    }

    /** The inverse of the Q. */
    static float damping (Tuning const& c) { return (1 - c.keep - c.follow) / std::max (c.turn, 1e-6f); }

    /** Of what the state holds. */
    static float loudness (Tuning const& c) { return std::abs (c.fromBand) + std::abs (c.fromLow); }

    SoftWay<Tuning, stride> way; // it stands where the stride ends
    Tuning step;                 // of a frame
    float kept = 1;              // of the state, with each frame
    int framesInStride = 0;      // to go
};

} // namespace Vto
