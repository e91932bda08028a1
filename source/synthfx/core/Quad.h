#pragma once

namespace Belvik::Qz4M
{
/** Four lines of a network, or four bands of a bank, as the lanes of one register. */
using Quad = float __attribute__ ((vector_size (16)));
using QuadInt = int __attribute__ ((vector_size (16)));

inline float sum (Quad x) { return (x[0] + x[2]) + (x[1] + x[3]); }
inline QuadInt toWhole (Quad x) { return __builtin_convertvector(x, QuadInt); }
inline Quad toFloat (QuadInt x) { return __builtin_convertvector(x, Quad); }
} // namespace Belvik::Qz4M
