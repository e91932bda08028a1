// Loops over samples that the compiler turns into vector instructions, eight samples at a time.

#pragma once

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
} // namespace Ostrak
