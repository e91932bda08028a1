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
    const auto hasPaused = late >= shortestPause;

    if (! wasSuspended.exchange (false) && ! hasPaused)
        return;

    // The song may have played on while the plug-in slept: as fast as the clock, in an export at any speed, and perhaps
    // round in a loop. Only a stop leads to any other place.
    const auto away = moved - late;
    const auto playedOn = moved > -longestDelay && (block.isOffline || std::abs (away) < longestDropOut);
    const auto wentRound =
        hasPaused && ! block.isOffline && std::abs (std::remainder (away, block.loop)) < longestDelay;

    if (! playedOn && ! wentRound)
        hasStood = true;
}
