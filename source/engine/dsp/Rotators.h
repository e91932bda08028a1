// Sine and cosine without a call for each sample: a point that goes round the unit circle.
#pragma once

#include "engine/dsp/Values.h"

namespace Vto
{

/** Turned by the sine and cosine of a step, so the two are exactly a quarter apart. T is a float or a vector. */
template <class T>
struct Phasor
{
    T cosine = T {} + 1, sine {}, stepCosine = cosine, stepSine {};

    void turn()
    {
        T const turned = cosine * stepCosine - sine * stepSine;
        sine = cosine * stepSine + sine * stepCosine;
        cosine = turned;
    }

    /** Now and then, against the drift of rounding: one step of Newton's method. */
    void normalise()
    {
        T const correction = 1.5f - 0.5f * (cosine * cosine + sine * sine);
        cosine *= correction;
        sine *= correction;
    }
};

/** The "magic circle" recursion, pulled back at every step. It needs only one coefficient, but turns the other way
    and leaves the quarter as the frequency rises. */
struct MagicCircle
{
    float coefficient = 0, cosine = 1, sine = 0;

    void setFrequency (float cycles) { coefficient = 2 * std::sin (pi * cycles); }

    /** Gives the new cosine. */
    float next()
    {
        float const c = coefficient * sine + cosine, s = sine - coefficient * c, square = c * c + s * s;

        // The short form holds near the circle only; at high frequencies it would overshoot and run away.
        float const gain = square > 2 ? 1 / std::sqrt (square) : 1.5f - 0.5f * square;
        sine = s * gain;
        return cosine = c * gain;
    }
};

} // namespace Vto
