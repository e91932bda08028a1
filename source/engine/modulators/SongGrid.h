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
        isPlaced = false;
    }

    /** Once in each control tick, ahead of the rest. True when the tempo has changed or the song has jumped, and the
        running step ends elsewhere. */
    bool tick (VtoPlugin& plugin)
    {
        double const length = lengthOfTick (plugin), host = hostPositionOf (plugin);
        bool const hasNewTempo = std::exchange (tickLength, length) != length;
        position += length;

        // The song runs on by itself: what the host rounds must not decide on which tick a step ends.
        if (! std::isfinite (host) || (isPlaced && std::abs (host - position) < hair * length))
            return hasNewTempo;

        double const expected = std::exchange (position, host);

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

    /** What is left of the running step. One whose end came with this very tick has yet to end. */
    int restOfStep (double length)
    {
        if (double const late = position - end; late < -hair * length || late > tickLength)
            end += std::floor (late / length + 1 + hair) * length;

        return ticksLeft();
    }

    static double lengthOfTick (VtoPlugin& plugin)
    {
        return plugin.getTempo() / 60.0 * plugin.getControlRate() / plugin.getSampleRate();
    }

private:
    static constexpr double hair = 1e-4; // of a tick or a step: positions are sums of fractions

    /** None while the host stands or does not tell. */
    static double hostPositionOf (VtoPlugin& plugin)
    {
        constexpr int32_t needed = kVstTransportPlaying | kVstPpqPosValid;
        auto const time = plugin.getPresentHostTime();
        return time && (time->flags & needed) == needed ? time->ppqPos : NAN;
    }

    int ticksLeft() const
    {
        constexpr double mostTicks = 1 << 30;
        return (int) std::clamp (std::floor ((end - position) / tickLength + 0.5 - hair), 1.0, mostTicks);
    }

    double position = 0, end = 0, tickLength = 1;
    bool isPlaced = false; // the position is the song's
};

} // namespace Vto
