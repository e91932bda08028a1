// Turns a choice made at run time into a template argument, so that a sample loop need not branch on it.
#pragma once

#include <cstdint>
#include <type_traits>

namespace Vto
{

/** Calls f (std::integral_constant<int, index>()) for an index from 0 to count - 1; for any other, nothing. */
template <int count, class F>
void withConstant (int64_t index, F&& f)
{
    if (index == count - 1)
        f (std::integral_constant<int, count - 1>());
    else if constexpr (count > 1)
        withConstant<count - 1> (index, f);
}

} // namespace Vto
