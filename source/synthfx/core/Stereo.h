#pragma once

#include <algorithm>
#include <cmath>
#include <cstdint>

#ifdef __SSE__
#include <xmmintrin.h>
#endif

namespace Belvik::Qz4M
{
/** Left ([0]) and right ([1]) as two lanes of one register. Arithmetic works lane by lane, also with a plain float. */
using Stereo = float __attribute__ ((vector_size (8)));
using StereoInt = int __attribute__ ((vector_size (8)));
using StereoDouble = double __attribute__ ((vector_size (16)));

inline Stereo both (float x) { return Stereo { x, x }; }
inline Stereo swapped (Stereo x) { return Stereo { x[1], x[0] }; }
inline float sum (Stereo x) { return x[0] + x[1]; }
inline float mid (Stereo x) { return 0.5f * (x[0] + x[1]); }
inline float side (Stereo x) { return 0.5f * (x[0] - x[1]); }
inline Stereo fromMidSide (float middle, float sides) { return Stereo { middle + sides, middle - sides }; }
inline float peak (Stereo x) { return std::max (std::abs (x[0]), std::abs (x[1])); }
inline Stereo magnitude (Stereo x) { return Stereo (StereoInt (x) & 0x7FFFFFFF); }
inline Stereo withSignOf (Stereo x, Stereo level) { return Stereo (StereoInt (level) ^ (StereoInt (x) & INT32_MIN)); }
inline Stereo aboveZero (Stereo x) { return x > 0.0f ? x : Stereo {}; }
inline StereoInt truncated (Stereo x) { return __builtin_convertvector(x, StereoInt); }
inline Stereo toFloat (StereoInt x) { return __builtin_convertvector(x, Stereo); }
inline StereoDouble toDouble (Stereo x) { return __builtin_convertvector(x, StereoDouble); }
inline Stereo toFloat (StereoDouble x) { return __builtin_convertvector(x, Stereo); }

inline void unpack (Stereo x, float* left, float* right)
{
    *left = x[0];
    *right = x[1];
}

/** Moves both sides towards each other: 0 leaves them, 0.5 makes them equal. */
inline Stereo narrowed (Stereo x, float amount) { return x + amount * (swapped (x) - x); }

inline float clip (float x, float limit = 1.0f) { return std::min (std::max (x, -limit), limit); }

inline Stereo clip (Stereo x, float limit = 1.0f)
{
#ifdef __SSE__ // the compiler makes eight instructions of these two
    const auto wide = __builtin_shufflevector (x, x, 0, 1, -1, -1);
    const __m128 held = _mm_min_ps (_mm_set1_ps (limit), _mm_max_ps (_mm_set1_ps (-limit), wide));
    return __builtin_shufflevector (held, held, 0, 1);
#else
    const Stereo raised = x < both (-limit) ? both (-limit) : x;
    return raised > both (limit) ? both (limit) : raised;
#endif
}

/** The frames of one call. Input and output may be the same memory: read a frame before writing it. */
struct Block
{
    const float* inLeft;
    const float* inRight;
    float* outLeft;
    float* outRight;
    int frames;
    int controlPeriod = 0; ///< the frames of one that begins with this block; 0 within one
    bool endsControlPeriod = false;

    Stereo read (int frame) const { return Stereo { inLeft[frame], inRight[frame] }; }

    void write (int frame, Stereo x) const
    {
        outLeft[frame] = x[0];
        outRight[frame] = x[1];
    }

    Stereo written (int frame) const { return Stereo { outLeft[frame], outRight[frame] }; }
    void add (int frame, Stereo x) const { write (frame, written (frame) + x); }

    /** Some of its frames, as if the host had cut it there. */
    Block part (int first, int count) const
    {
        return { inLeft + first,
                 inRight + first,
                 outLeft + first,
                 outRight + first,
                 count,
                 first == 0 ? controlPeriod : 0,
                 endsControlPeriod && first + count == frames };
    }

    /** Runs a function from Stereo to Stereo over all frames. */
    template <typename Function>
    void transform (Function&& function) const
    {
        for (int frame = 0; frame < frames; ++frame)
            write (frame, function (read (frame)));
    }
};
} // namespace Belvik::Qz4M
