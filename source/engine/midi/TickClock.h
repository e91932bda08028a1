// Turns frames into the ticks of a musical clock, each at its own frame however the frames are cut.
#pragma once

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <limits>

namespace Vto
{

/** It stands still while a tick has no positive, finite length. */
class TickClock
{
public:
    /** The ticks that fall into these frames. */
    int64_t advance (int frames, float framesPerTick)
    {
        if (! isLength (framesPerTick))
            return 0;

        double const length = framesPerTick;

        // What a slow tempo has gathered must not come as a burst when it gets fast.
        if (elapsed() > length)
            begin (length);

        numFrames += frames;
        auto const ticks = (int64_t) (elapsed() / length);

        if (ticks > 0)
            begin (elapsed() - (double) ticks * length);

        return ticks;
    }

    /** At least 1. */
    int framesUntil (int64_t ticks, float framesPerTick) const
    {
        constexpr int most = std::numeric_limits<int>::max();

        if (! isLength (framesPerTick))
            return most;

        return (int) std::clamp (std::ceil ((double) ticks * framesPerTick - elapsed()), 1.0, (double) most);
    }

private:
    static bool isLength (float frames) { return frames > 0 && std::isfinite (frames); }

    void begin (double alreadyElapsed)
    {
        remainder = alreadyElapsed;
        numFrames = 0;
    }

    double elapsed() const { return remainder + (double) numFrames; }

    // Whole frames are counted apart, since a sum of fractions would depend on how many were added.
    double remainder = 0;
    int64_t numFrames = 0; // since the last tick
};

} // namespace Vto
