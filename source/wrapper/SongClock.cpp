#include "wrapper/SongClock.h"

#include <algorithm>
#include <cmath>
#include <utility>

void SongClock::Follow (const Block& block, double now)
{
    constexpr auto shortestPause = 0.24; // blocks of 8192 frames come every 186 ms, and may go round in a loop
    constexpr auto longestDropOut = 1.0;

    const auto moved = block.place - std::exchange (nextPlace, block.place + block.length);
    const auto late = now - std::exchange (nextTime, now + block.length);

    if (! wasSuspended.exchange (false) && late < shortestPause)
        return;

    // The song may have played on while the plug-in slept: as fast as the clock, or in an export at any speed. And it
    // may have gone round in a loop, without which only a stop leads back.
    const auto played = block.isOffline ? std::max (moved, 0.0) : late;
    const auto away = std::remainder (moved - played, block.loop);
    const auto goesBack = moved < -shortestPause && std::isinf (block.loop);

    if (goesBack || std::abs (away) > longestDropOut)
        hasStood = true;
}
