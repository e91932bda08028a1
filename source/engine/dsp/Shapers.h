// Curves that bend a signal which gets too loud.
#pragma once

#include <algorithm>

namespace Vto
{

/** Slope 1 at rest; levels out to 1 at an input of 1.5. */
inline float softClip (float x)
{
    x = std::clamp (x, -1.5f, 1.5f);
    return x * (1 - 4.0f / 27 * x * x);
}

} // namespace Vto
