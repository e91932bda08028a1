// The pace of modulators that run on by themselves: a synced one is still on the beat after a whole night.
#pragma once

#include "engine/modulators/ModulatorType.h"
#include "engine/modulators/SongGrid.h"

namespace Vto
{

/** A song does not quite move as its tempo says: that changes in the middle of a tick, and a loop is cut to whole
    frames. What it is ahead by is made good within a beat or two, too gently to be heard. */
class SongPace
{
public:
    /** Once in each control tick: how fast to run until the next, always about 1. */
    double tick (VtoPlugin& plugin)
    {
        constexpr double hair = 1e-6, perBeat = 2;
        constexpr double grid = 1 / 12.0; // loops and jumps are whole sixteenths or triplets, and no delay

        double const host = SongGrid::hostPositionOf (plugin);
        double const delay = std::remainder (host - position, grid); // none before the song's first tick
        double const pace = std::abs (delay) > hair ? 1 + perBeat * delay : 1;

        position = (std::isfinite (delay) ? position : host) + pace * SongGrid::lengthOfTick (plugin);
        return pace;
    }

private:
    double position = NAN; // in quarter notes
};

/** The base of types that run on by themselves. */
class RunningType : public ModulatorType
{
public:
    using ModulatorType::ModulatorType;

    void processControlTick() override
    {
        pace = tempoSyncOn ? song.tick (*this) : 1;
        ModulatorType::processControlTick();
    }

    /** A factor for each step of a voice. */
    double getPace() const { return pace; }

    /** At the rate of hzAt, but a synced one is not rounded. */
    double cyclesPerTickAt (float v, PowerLaw hz, float factor = 1)
    {
        if (! tempoSyncOn)
            return cyclesPerTick (factor * hz.at (v));

        return factor * SongGrid::lengthOfTick (*this) * getTempoDivisions().select (project(), v).ratio;
    }

private:
    SongPace song;
    double pace = 1;
};

} // namespace Vto
