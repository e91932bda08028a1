#pragma once

#include <cstdint>
#include <cstring>

namespace Belvik::Qz4M
{
/** Four lines of a network, or four bands of a bank, as the lanes of one register. */
using Quad = float __attribute__ ((vector_size (16)));
using QuadInt = int __attribute__ ((vector_size (16)));

inline float sum (Quad x) { return (x[0] + x[2]) + (x[1] + x[3]); }
inline QuadInt toWhole (Quad x) { return __builtin_convertvector(x, QuadInt); }
inline Quad toFloat (QuadInt x) { return __builtin_convertvector(x, Quad); }
inline Quad magnitude (Quad x) { return Quad (QuadInt (x) & 0x7FFFFFFF); }
inline Quad withSignOf (Quad x, Quad level) { return Quad (QuadInt (level) ^ (QuadInt (x) & INT32_MIN)); }

inline Quad atMost (Quad x, float limit)
{
    const Quad highest { limit, limit, limit, limit };
    return x < highest ? x : highest;
}

/** Two neighbours from each of two places, in two loads. */
inline Quad loadPairs (const float* first, const float* second)
{
    using Halves = double __attribute__ ((vector_size (16)));
    double front, back;
    std::memcpy (&front, first, sizeof (front));
    std::memcpy (&back, second, sizeof (back));
    return Quad (Halves { front, back });
}
} // namespace Belvik::Qz4M
