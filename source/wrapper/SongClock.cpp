#include "wrapper/SongClock.h"

#include <cmath>
#include <utility>

void SongClock::Follow (const Block& block, double now)
{
    constexpr auto shortestPause = 0.24; // blocks of 8192 frames come every 186 ms, and may go round in a loop
    constexpr auto longestDropOut = 1.0;
    constexpr auto longestDelay = 0.12; // of a block

    const auto moved = block.place - std::exchange (nextPlace, block.place + block.length);
    const auto late = now - std::exchange (nextTime, now + block.length);

    if (! wasSuspended.exchange (false) && late < shortestPause)
        return;

    // The song may have played on while the plug-in slept: as fast as the clock, or in an export at any speed. Any
    // other place is reached by a stop or by a loop. They cannot be told apart, and stops are much more frequent.
    const auto playedOn = moved > -longestDelay && (block.isOffline || std::abs (moved - late) < longestDropOut);

    if (! playedOn)
        hasStood = true;
}
