// One number that is not finite would stay for good in every sum and every loop that it enters.
#pragma once

#include <cmath>

namespace Ostrak
{
template <class F>
F finiteOrZero (F x)
{
    return std::isfinite (x) ? x : 0;
}
} // namespace Ostrak
