// Stereo frames in a Quad: they take the first two lanes and leave the others silent.
#pragma once

#include "engine/dsp/Frames.h"
#include "engine/dsp/Quad.h"
#include "engine/framework/Finite.h"

#ifdef __SSE__
#include <xmmintrin.h>
#endif

namespace Vto
{

inline Quad quadOf (Stereo x) { return Quad { x[0], x[1] }; }
inline Stereo stereoOf (Quad x) { return { x[0], x[1] }; }
inline Quad withSidesSwapped (Quad x) { return Quad { x[1], x[0], x[3], x[2] }; }

/** What is no number becomes the lower bound. */
inline Quad clamped (Quad x, float low, float high)
{
#ifdef __SSE__ // with constant bounds the compiler makes eight instructions of these two
    return _mm_min_ps (_mm_max_ps (x, _mm_set1_ps (low)), _mm_set1_ps (high));
#else
    return atMost (high, atLeast (low, x));
#endif
}

/** That of Shapers.h, in every lane. */
inline Quad softClip (Quad x)
{
    x = clamped (x, -1.5f, 1.5f);
    return x * (1 - 4.0f / 27 * x * x);
}

/** That of Finite.h, in every lane. */
inline Quad soundOrZero (Quad x) { return x * x < Ostrak::loudestInLoop * Ostrak::loudestInLoop ? x : 0; }

} // namespace Vto
