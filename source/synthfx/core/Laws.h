#pragma once

// The small curves that turn settings into gains, coefficients and lengths.

#include "synthfx/core/Stereo.h"

namespace Belvik::Qz4M
{
inline constexpr double pi = 3.14159265358979323846;
inline constexpr float twoPi = float (2.0 * pi);

template <typename T>
constexpr T square (T x)
{
    return x * x;
}

template <typename T>
constexpr T lerp (T from, T to, float amount)
{
    return from + (to - from) * amount;
}

/** With an amount for each lane. */
template <typename Lanes>
constexpr Lanes lerpEach (Lanes from, Lanes to, Lanes amounts)
{
    return from + (to - from) * amounts;
}

template <typename T>
T fraction (T x)
{
    return x - std::floor (x);
}

constexpr float bipolar (float normalised) { return 2.0f * normalised - 1.0f; }
constexpr float smoothStep (float x) { return (3.0f - 2.0f * x) * x * x; }

inline float decibelsToGain (float decibels) { return std::exp (decibels * 0.11512925f); }

/** Coefficient of a one-pole low-pass at x = frequency / rate. The cubic would turn unstable beyond Nyquist. */
constexpr float onePoleCoefficient (float x)
{
    x = std::min (x, 0.5f);
    return ((x * x - x) * 17.7f + twoPi) * x;
}

/** Coefficient of a follower that covers 63 % of its way in the given time. */
inline float timeCoefficient (float seconds, float rate) { return -std::expm1 (-1.0f / (seconds * rate)); }

/** The mix law of most effects: both gains are 0.75 in the middle. */
constexpr float dryLaw (float mix) { return 1.0f - mix * mix; }
constexpr float wetLaw (float mix) { return 2.0f * mix - mix * mix; }

/** Close to equal power: 1 at 0, 0.706 at 0.5, 0 at 1. */
constexpr float fadeOutLaw (float x) { return 1.0f - 1.35f * x * x + 0.35f * x * x * x; }

/** Full level on both sides in the centre; the far side falls linearly. */
inline Stereo balanceLaw (float pan)
{
    return Stereo { std::min (1.0f, 2.0f * (1.0f - pan)), std::min (1.0f, 2.0f * pan) };
}

/** A synced time that is too long for its line stays on the grid at half its length. */
inline float halvedToFit (float length, float limit)
{
    if (! std::isfinite (length) || limit <= 0.0f)
        return std::max (limit, 0.0f);

    while (length > limit)
        length *= 0.5f;

    return length;
}

/** tanh of a float or a Stereo as a ratio of polynomials, within 1e-4 and several times faster than the library's. */
template <typename T>
T softSaturate (T x)
{
    x = clip (x, 4.97f);
    const T x2 = x * x;
    return x * (135135.0f + x2 * (17325.0f + x2 * (378.0f + x2)))
           / (135135.0f + x2 * (62370.0f + x2 * (3150.0f + 28.0f * x2)));
}

/** Tables made for 44.1 or 48 kHz serve the multiples of those rates too. */
struct ReducedRate
{
    explicit ReducedRate (float hostRate, float limit = 64000.0f) : rate (hostRate)
    {
        for (; rate > limit; factor *= 2)
            rate *= 0.5f;
    }

    bool is48kFamily() const { return rate > 46000.0f; }

    float rate;
    int factor = 1; ///< host rate / reduced rate
};
} // namespace Belvik::Qz4M
