// The few formulas that the whole library shares.
#pragma once

#include "insertfx/dsp/Tables.h"

#include <cmath>

namespace InsertFx
{
constexpr double pi = 3.14159265358979323846;

/** Like std::clamp, but NaN becomes the lower limit, so that the result can serve as an index. */
inline float limit (float value, float lowest, float highest)
{
    return value > lowest ? (value < highest ? value : highest) : lowest;
}

/** One step of a one-pole low-pass; the coefficient is the share of the old value that stays. */
template <typename Sample>
Sample approach (Sample value, Sample target, float coefficient)
{
    return coefficient * value + (1.0f - coefficient) * target;
}

/** The coefficient that puts the corner of approach() at the angle whose cosine is given. The terms are rounded to the
    precision of the argument, and the smoothing times depend on that. */
template <typename Real>
double onePoleCoefficient (Real cosine)
{
    return double (2 - cosine) - std::sqrt (double ((1 - cosine) * (3 - cosine)));
}

/** Rounds values near the denormal range to zero, for exported kernels whose callers may not flush them. */
template <typename Sample>
Sample flushTiny (Sample value)
{
    return (value + 1e-18f) - 1e-18f;
}

/** Reads a generated table at a fraction of its length, which is held to 0..1. */
inline float lookup (const float (&table)[Y47_TABLE_STORAGE], float fraction)
{
    const float position = limit (fraction, 0.0f, 1.0f) * Y47_TABLE_STEPS;
    const int index = int (position);
    const float weight = position - float (index);
    return (1.0f - weight) * table[index] + weight * table[index + 1];
}

/** The cutoff fraction that stands for a frequency at the library's sample rate. */
float cutoffFraction (double hz);

/** Writes a library-wide value only if it changes, so that preparing one instance never races with a running one. */
inline void publish (float& shared, float value)
{
    if (shared != value)
        shared = value;
}
} // namespace InsertFx
