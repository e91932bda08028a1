#pragma once

#include "common/SoftWay.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <vector>

namespace Belvik::Qz4M
{
enum class Scale
{
    linear,
    ratio, ///< for what is heard in cents or decibels, and is never 0
    lowCut ///< the same for a one-pole's coefficient, which falls only as fast as the filter lets go of a bass wave
};

/** Takes values to where knobs have set them. Each gathers speed and loses it, and arrives within two control ticks,
   but for a low cut that falls: to 20 Hz it takes 16 ms. */
class Moves
{
public:
    /** Allocates only for a value that is new here. One with a slope goes in a straight line from step to step. */
    void start (float& value, float* slope, Scale scale, float target)
    {
        auto move = std::find_if (moves.begin(), moves.end(), [&] (const Move& m) { return m.value == &value; });

        if (move == moves.end())
            move = moves.insert (move, { &value, slope, scale });

        move->target = target;
        move->way.aimAt (scale == Scale::linear ? target : std::log (target));
        framesToStep = framesToStep > stride ? 0 : framesToStep;
    }

    /** Answers how many of the frames to come have the same values. */
    int advance (int frames)
    {
        if (framesToStep == 0)
        {
            framesToStep = restful;

            for (auto& move : moves)
                if (move.takeStep())
                    framesToStep = stride;
        }

        frames = std::min (frames, framesToStep);
        framesToStep -= frames;
        return frames;
    }

    void settle()
    {
        for (auto& move : moves)
            move.settle();

        framesToStep = restful;
    }

    /** Until the next `advance`, nothing moves. */
    void pause()
    {
        for (auto& move : moves)
            if (move.slope != nullptr)
                *move.slope = 0.0f;

        framesToStep = 0;
    }

private:
    static constexpr int stride = 16, restful = std::numeric_limits<int>::max();

    struct Move
    {
        float *value, *slope;
        Scale scale;
        float target = 0.0f;
        SoftWay<float, stride> way {};

        bool takeStep()
        {
            // In each frame the filter lets go of as large a share of its wave as the coefficient says. Falling half as
            // fast leaves little of it.
            const float lowest = scale == Scale::lowCut ? *value / (1.0f + 0.5f * stride * *value) : -INFINITY;

            if (way.isMoving())
            {
                way.step();
            }
            else if (lowest <= target)
            {
                settle();
                return false;
            }

            const float next = std::max (scale == Scale::linear ? way.now : std::exp (way.now), lowest);

            if (slope != nullptr)
                *slope = (next - *value) / stride;
            else
                *value = next;

            return true;
        }

        void settle()
        {
            way.settle();
            *value = target;

            if (slope != nullptr)
                *slope = 0.0f;
        }
    };

    std::vector<Move> moves;
    int framesToStep = restful;
};
} // namespace Belvik::Qz4M
