/*
 * Moves a transposition on by one step per cycle: advance() measures the way in travel and, past
 * the limit, either zeroes offset or lets turn() work out where it goes on.
 */
#include "engine/midi/ArpShift.h"

#include <algorithm>
#include <cstdlib>

namespace Vto
{

bool ArpShift::advance()
{
    if (option == floatRestart && travel == limit)
    {
        offset = travel = 0;
        return true;
    }

    bool const startsOver = option == stop || option == restart;
    travel += std::abs (step);

    if (travel <= limit)
    {
        offset += rising || startsOver ? step : -step;
        return true;
    }

    if (startsOver)
        offset = travel = 0;
    else
        turn();

    return option != stop;
}

// Worked out for a step upwards; one downwards is its mirror image.
void ArpShift::turn()
{
    int const sign = step < 0 ? -1 : 1;
    int const bottom = option == bipolar || option == floatBipolar ? -limit : 0;
    bool const floats = option != unipolar && option != bipolar;
    // With step 5 and limit 12, an offset of 10 is followed by a travel of 15: floatUnipolar keeps
    // the overshoot of 3 and turns to 9, unipolar takes a full step back to 7.
    int const rebound = floats ? std::min (travel - limit, limit - bottom) : std::abs (step);

    travel = bottom + rebound;

    if (option == floatRestart)
    {
        offset = sign * travel;
        return;
    }

    offset = sign * (rising ? limit - rebound : bottom + rebound);
    rising = ! rising;
}

void ArpShift::reset()
{
    offset = travel = 0;
    rising = true;
}

} // namespace Vto
