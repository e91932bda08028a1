// Turns frames into the ticks of a musical clock.
#pragma once

#include <algorithm>
#include <cmath>
#include <cstdint>

namespace Vto
{

class TickClock
{
public:
    /** The ticks that fall into these frames. The clock stands still while a tick has no positive, finite length. */
    int64_t advance (int frames, float framesPerTick)
    {
        if (! (framesPerTick > 0 && std::isfinite (framesPerTick)))
            return 0;

        // What a slow tempo has gathered must not come as a burst when it gets fast.
        double const length = framesPerTick;
        elapsed = std::min (elapsed, length) + frames;

        auto const ticks = (int64_t) (elapsed / length);
        elapsed -= (double) ticks * length;
        return ticks;
    }

private:
    double elapsed = 0; // frames since the last tick
};

} // namespace Vto
