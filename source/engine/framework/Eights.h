// Loops over samples that the compiler turns into vector instructions, eight samples at a time.

#pragma once

#include "engine/framework/Finite.h"

#include <algorithm>
#include <type_traits>

namespace Ostrak
{
/** Calls run (first, count) for each eight samples, then for each that is left over. The count is a constant, so a loop
    over it needs no other: let it write to variables of its own, which no other pointer reaches. */
template <class F>
void forEachEight (int frames, F run)
{
    int first = 0;

    for (; first + 8 <= frames; first += 8)
        run (first, std::integral_constant<int, 8>());

    for (; first < frames; ++first)
        run (first, std::integral_constant<int, 1>());
}

/** Scales the samples, and leaves 0 of those that are not finite. Both may be the same. */
inline void copyFinite (float const* from, float* to, int frames, float gain = 1)
{
    forEachEight (frames,
                  [=] (int first, auto count)
                  {
                      float scaled[count.value];

                      for (int i = 0; i < count; ++i)
                          scaled[i] = finiteOrZero (from[first + i] * gain);

                      std::copy_n (scaled, count.value, to + first);
                  });
}
} // namespace Ostrak
