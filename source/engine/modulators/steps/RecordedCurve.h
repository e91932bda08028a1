// A cyclic curve that is drawn by moving a value in time.
#pragma once

#include "engine/dsp/Values.h"
#include "engine/modulators/steps/SharedTable.h"

namespace Vto
{

/** Any thread may record while others read: a reader then sees some points before the stroke and some after. */
class RecordedCurve
{
public:
    static constexpr int size = 512, lastPoint = size - 1;

    static double wrap (double position) { return position - size * std::floor (position / size); }

    float at (double position) const
    {
        double const wrapped = wrap (position);
        auto const i = (int) wrapped;
        return mix (points[i % size], points[(i + 1) % size], (float) (wrapped - i));
    }

    void begin (float value)
    {
        points[0] = value;
        pen = 0;
    }

    /** A straight line from the point last recorded. False when it has run past the end. Fractions of a point add up,
        or inputs that come faster than the points would never move on. */
    bool drawOn (double numPoints, float value)
    {
        double const before = pen, after = before + (numPoints < size ? std::max (numPoints, 0.0) : size);
        int const from = (int) before, to = std::min ((int) after, lastPoint);
        float const first = points[from];

        for (int i = from + 1; i < to; ++i)
            points[i] = mix (first, value, (float) (i - from) / (float) (to - from));

        points[to] = value;
        pen = after < size ? after : lastPoint;
        return after < size;
    }

    SharedTable<size> points;

private:
    std::atomic<double> pen { 0 };
};

} // namespace Vto
