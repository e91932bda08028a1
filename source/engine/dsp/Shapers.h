// Curves that bend a signal which gets too loud.
#pragma once

#include <algorithm>
#include <cmath>

namespace Vto
{

/** Slope 1 at rest; levels out to 1 at an input of 1.5. */
inline float softClip (float x)
{
    x = std::clamp (x, -1.5f, 1.5f);
    return x * (1 - 4.0f / 27 * x * x);
}

/** Slope 1.5 at rest; levels out to 1 at an input of 1. */
inline float smoothClip (float x)
{
    x = std::clamp (x, -1.0f, 1.0f);
    return x * (3 - x * x) * 0.5f;
}

/** The hard clip to 1, averaged over x - halfWidth to x + halfWidth (at most 1): its corners become parabolas. */
inline float windowClip (float x, float halfWidth)
{
    float const size = std::min (std::abs (x), 1 + halfWidth);
    float const intoCorner = std::max (size - (1 - halfWidth), 0.0f);
    return std::copysign (size - intoCorner * intoCorner * (0.25f / halfWidth), x);
}

/** Straight between the two knees; beyond them hyperbolas that tend to 1 and -1. */
inline float softKnee (float x, float upper, float lower)
{
    if (x > upper)
        return upper + (x - upper) * (1 - upper) / (x + 1 - 2 * upper);

    if (x < lower)
        return lower - (lower - x) * (lower + 1) / (1 - x + 2 * lower);

    return x;
}

/** A Pade-like ratio that follows tanh up to about 5, and slowly falls back towards 0 beyond that. */
template <class T>
T rationalTanh (T x)
{
    T const s = x * x;
    return x * ((s + 70) * s + 600) / (((s * (1.0f / 24) + 11) * s + 270) * s + 600);
}

/** The gain that keeps the loudness of tanh (drive * x) about level. */
inline float driveLevel (float drive)
{
    return 0.999996f + drive * (-0.2979094f + drive * (0.05881076f + drive * (-0.005281829f + 0.0001783854f * drive)));
}

/** 1 to 6.74 over 0 to 1: the cubic Taylor polynomial of 8^v. */
inline float driveGain (float v)
{
    float const x = v * 2.0794415f; // ln 8
    return ((3 + x) * x + 6) * (x / 6) + 1;
}

} // namespace Vto
