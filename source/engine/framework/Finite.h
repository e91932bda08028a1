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

/** Above what the longest echo, a loop of 0.99, makes of a full-scale tone that it is in tune with: 100. */
constexpr float loudestInLoop = 128;

/** For what goes round: a loop that amplifies would soon be as bad as one that is not finite. */
inline float soundOrZero (float x) { return std::abs (x) < loudestInLoop ? x : 0; }
} // namespace Ostrak
