// Four floats as the lanes of one register. Unlike VSimd it compares and selects: `x > 1 ? x - 2 : x`.
#pragma once

namespace Vto
{

using Quad = float __attribute__ ((vector_size (4 * sizeof (float))));

inline float sumOf (Quad x) { return (x[0] + x[1]) + (x[2] + x[3]); }
inline Quad atMost (float limit, Quad x) { return x < limit ? x : limit; }
inline Quad atLeast (float limit, Quad x) { return x > limit ? x : limit; }

} // namespace Vto
