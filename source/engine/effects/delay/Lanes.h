// Four signals in one register. A stereo frame takes the first two lanes and leaves the others silent.
#pragma once

#include "engine/plugins/Frames.h"

#ifdef __SSE__
#include <xmmintrin.h>
#endif

namespace Vto
{

using Lanes = float __attribute__ ((vector_size (16)));

inline Lanes lanesOf (Stereo x) { return Lanes { x[0], x[1] }; }
inline Stereo stereoOf (Lanes x) { return { x[0], x[1] }; }
inline Lanes withSidesSwapped (Lanes x) { return Lanes { x[1], x[0], x[3], x[2] }; }

/** What is no number becomes the lower bound. */
inline Lanes clamped (Lanes x, float low, float high)
{
#ifdef __SSE__ // with constant bounds the compiler makes eight instructions of these two
    return _mm_min_ps (_mm_max_ps (x, _mm_set1_ps (low)), _mm_set1_ps (high));
#else
    x = x > low ? x : low;
    return x < high ? x : high;
#endif
}

/** That of Shapers.h, in every lane. */
inline Lanes softClip (Lanes x)
{
    x = clamped (x, -1.5f, 1.5f);
    return x * (1 - 4.0f / 27 * x * x);
}

/** A sample that is no number would go round a loop for ever. */
inline Lanes finiteOrZero (Lanes x) { return x - x == 0 ? x : 0; }

} // namespace Vto
