// Steps that keep to the song: each ends at the control tick nearest to its place there, so no remainder adds up.
#pragma once

#include "engine/plugins/Plugin.h"

namespace Vto
{

/** All lengths in quarter notes. */
class SongGrid
{
public:
    /** The first step begins now. */
    void begin (VtoPlugin& plugin)
    {
        position = end = 0;
        tickLength = lengthOfTick (plugin);
        lastHostPosition = hostPositionOf (plugin);
        isPlaced = false;
    }

    /** Once in each control tick, ahead of the rest. True when the tempo has changed or the song has jumped, and the
        running step ends elsewhere. */
    bool tick (VtoPlugin& plugin)
    {
        double const length = lengthOfTick (plugin), host = hostPositionOf (plugin);
        bool const hasNewTempo = std::exchange (tickLength, length) != length;
        position += length;

        // The host tells the place of its block, in which this is the first tick. Within the block the song runs on.
        if (std::exchange (lastHostPosition, host) == host || ! std::isfinite (host))
            return hasNewTempo;

        double const expected = std::exchange (position, std::clamp (position, host, host + length));

        if (std::exchange (isPlaced, true))
            return hasNewTempo || std::abs (position - expected) > 2 * length;

        end += position - expected; // the steps keep the place in the song at which they began
        return hasNewTempo;
    }

    /** One step has ended: the ticks of the next. */
    int nextStep (double length)
    {
        end += (std::round ((position - end) / length) + 1) * length;
        return ticksLeft();
    }

    /** What is left of the running step. */
    int restOfStep (double length)
    {
        end += std::floor ((position - end) / length + 1) * length;
        return ticksLeft();
    }

private:
    static double lengthOfTick (VtoPlugin& plugin)
    {
        return plugin.getTempo() / 60.0 * plugin.getControlRate() / plugin.getSampleRate();
    }

    /** None while the host stands or does not tell. */
    static double hostPositionOf (VtoPlugin& plugin)
    {
        constexpr int32_t needed = kVstTransportPlaying | kVstPpqPosValid;
        auto const time = plugin.getHostTime();
        return time && (time->flags & needed) == needed ? time->ppqPos : NAN;
    }

    int ticksLeft() const
    {
        constexpr double mostTicks = 1 << 30;
        return (int) std::clamp (std::round ((end - position) / tickLength), 1.0, mostTicks);
    }

    double position = 0, end = 0, tickLength = 1, lastHostPosition = NAN;
    bool isPlaced = false; // the position is the song's
};

} // namespace Vto
