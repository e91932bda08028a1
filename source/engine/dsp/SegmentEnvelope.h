// An envelope of a fixed number of segments, of which the last is the release.
#pragma once

#include "engine/dsp/Waves.h"

#include <algorithm>
#include <array>
#include <limits>

namespace Vto
{

/** Starts and ends at 0. A tick is whatever the owner makes it: a control tick or a sample. A segment of L ticks
    returns exactly its level on the L-th. The shaper bends a segment's progress of 0 to 1 by its curve. */
template <int numSegments, float (*shaper) (float x, float curve) = segmentShape>
class SegmentEnvelope
{
public:
    static constexpr int none = std::numeric_limits<int>::max();
    static constexpr int releaseSegment = numSegments - 1;

    // Read when a segment starts; the two setters below reach the running one as well.
    std::array<float, numSegments> levels {}, curves {};
    std::array<int, numSegments> lengths {};
    float timeScale = 1;

    int sustainSegment = none; // its level is held while the gate is on
    int loopEnd = none;        // one past the last segment that repeats
    int ticksPerLongTick = 1;  // a new length leaves at least 16 long ones of a running segment, or it would click

    bool isGateOn() const { return gate; }
    bool isFinished() const { return state == finished; }
    int currentSegment() const { return current; }

    /** The next tick is the last of the running segment. */
    bool isSegmentEnding() const { return state == running && remaining <= 1; }

    /** Whatever the length of the running segment was. */
    void endSegmentIn (int ticks)
    {
        remaining = std::max (ticks, 1);
        increment = 1.0f / (float) remaining;
        firstPosition = position;
    }

    /** From 0, whatever it was doing. */
    void trigger()
    {
        value = 0;

        for (int segment = 0; segment < numSegments; ++segment)
        {
            if (lengths[segment] != 0 || levels[segment] != 0)
            {
                gate = true;
                state = running;
                return startSegment (segment, levels[segment]);
            }
        }
        state = finished;
    }

    /** Glides from the value last returned to 0. */
    void release()
    {
        gate = false;
        startSegment (releaseSegment, 0);
    }

    /** Runs on to its end, but neither holds nor repeats anything. */
    void closeGate() { gate = false; }

    float tick()
    {
        if (state != running)
            return 0;

        if (gate && current == sustainSegment)
            return value = levels[current];

        if (remaining > 1)
        {
            --remaining;
            position = firstPosition + (1 - firstPosition) * shaper (1 - (float) remaining * increment, curve);
            return value = startValue + delta * position;
        }

        advance();
        return value;
    }

    /** What has elapsed of a running segment still counts. One that is cut short by this ends then, or a length that
        moves at every tick would put its end off for ever. */
    void setSegmentLength (int segment, int ticks)
    {
        int const shortestRest = 16 * ticksPerLongTick;
        int const rest = remaining - scaled (lengths[segment]) + scaled (ticks);
        lengths[segment] = ticks;

        if (state != running || segment != current || isCutShort)
            return;

        isCutShort = rest < shortestRest;
        endSegmentIn (std::max (rest, shortestRest));
    }

    void setSegmentLevel (int segment, float level)
    {
        levels[segment] = level;

        if (segment == current)
            delta = level - startValue;
    }

private:
    int scaled (int ticks) const
    {
        constexpr float mostTicks = 1 << 29; // the sum of two still is an int

        float const length = (float) ticks * timeScale;
        return length > 0 ? (int) std::min (length, mostTicks) : 0;
    }

    void startSegment (int segment, float level)
    {
        current = segment;
        curve = curves[segment];
        remaining = scaled (lengths[segment]);
        increment = 1.0f / (float) std::max (remaining, 1);
        startValue = value;
        delta = level - value;
        position = firstPosition = 0;
        isCutShort = false;
    }

    // Segments without a length are passed at once, except the first of a loop: an empty loop must not spin.
    void advance()
    {
        for (;; ++current)
        {
            value = levels[current];
            int const next = current + 1;

            if (next == numSegments && ! (gate && loopEnd <= numSegments))
            {
                state = finished;
                value = 0;
                return;
            }

            if (next >= loopEnd)
                return startSegment (0, levels[0]);

            if (next == sustainSegment || lengths[next] != 0)
                return startSegment (next, levels[next]);
        }
    }

    enum
    {
        idle,
        running,
        finished
    } state = idle;

    bool gate = false, isCutShort = false;
    int current = 0, remaining = 0;
    float value = 0, startValue = 0, delta = 0, curve = 0, increment = 0;
    float position = 0, firstPosition = 0; // 0 to 1 within the segment: now, and when its length last changed
};

} // namespace Vto
