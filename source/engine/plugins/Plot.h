// The points of a drawn curve that is a plain function.
#pragma once

#include <vector>

namespace Vto
{

/** Samples the function in equal steps; the last point is one step short of `to`. */
template <class F>
void plot (std::vector<float>& points, float from, float to, F function)
{
    for (size_t i = 0; i < points.size(); ++i)
        points[i] = function (from + (to - from) * (float) i / (float) points.size());
}

} // namespace Vto
