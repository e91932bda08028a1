// The whole number that a parameter's value stands for.
#pragma once

#include <cmath>

namespace Vto
{

/** Truncated, except that a state's eight decimals may have left the value a hair short of its number. */
inline int wholeNumber (float x) { return (int) (x + std::copysign (1e-4f, x)); }

} // namespace Vto
