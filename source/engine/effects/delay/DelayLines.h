// Delay lines side by side, one in each lane of a vector, and the times at which they are read.
#pragma once

#include "engine/dsp/DelayLine.h"
#include "engine/effects/delay/FeedbackLoop.h"

#include <array>

namespace Vto
{

template <size_t numLanes>
class DelayLines
{
public:
    using Lanes = VSimd<float, numLanes>;

    void resize (int length)
    {
        for (auto& line : lines)
            line.resize (length);
    }

    void clear()
    {
        for (auto& line : lines)
            line.clear();
    }

    float longestDelay() const { return (float) (lines[0].size() - 1); }

    void write (Lanes x)
    {
        x = finiteOrZero (x);

        for (size_t i = 0; i < numLanes; ++i)
            lines[i].write (x[i]);
    }

    Lanes read (Lanes delays) const
    {
        Lanes y;

        for (size_t i = 0; i < numLanes; ++i)
            y[i] = lines[i].read (delays[i]);

        return y;
    }

private:
    std::array<DelayLine, numLanes> lines;
};

/** In frames. They glide, which bends the pitch of the echoes while a time moves. */
template <size_t numLanes>
class DelayTimes
{
public:
    using Lanes = VSimd<float, numLanes>;

    /** Ends the glides that are under way. */
    void settle (float glideMs, float rate)
    {
        for (auto& glide : glides)
        {
            glide.setTime (glideMs, rate);
            glide.snap();
        }
    }

    void aimAt (Lanes targets)
    {
        for (size_t i = 0; i < numLanes; ++i)
            if (targets[i] != glides[i].target)
                glides[i].setTarget (targets[i]);
    }

    /** Calls render with a function that gives the times of the next frame: a constant one while nothing glides. */
    template <class Render>
    void duringPiece (Render render)
    {
        if (std::all_of (glides.begin(), glides.end(), [] (Smoother const& glide) { return glide.settled; }))
            return render ([times = next()] { return times; });

        render ([this] { return next(); });

        for (auto& glide : glides)
            glide.endBlock();
    }

private:
    Lanes next()
    {
        Lanes times;

        for (size_t i = 0; i < numLanes; ++i)
            times[i] = glides[i].next();

        return times;
    }

    std::array<Smoother, numLanes> glides;
};

} // namespace Vto
