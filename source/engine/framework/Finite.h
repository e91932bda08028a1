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

/** 120 dB above full scale, where no sound comes, and where squares and sums are still finite. */
constexpr float loudestInLoop = 1e6f;

/** For what goes round: a loop that amplifies would soon be as bad as one that is not finite. */
inline float soundOrZero (float x) { return std::abs (x) < loudestInLoop ? x : 0; }
} // namespace Ostrak
