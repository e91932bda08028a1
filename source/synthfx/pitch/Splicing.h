#pragma once

// Pitch shifting by a drifting tap that jumps back by whole periods of the sound, where a seam is least heard.

#include "synthfx/dsp/Ring.h"

namespace Belvik::Qz4M
{
/** By how much a tap must read faster than the line is written. */
inline float semitonesToShift (float semitones) { return std::expm1 (semitones * 0.057762265f); }

/** Measures the distance of upward zero crossings in a band around the fundamental. */
class ZeroCrossingDetector
{
public:
    void prepare (float bandCoefficient, float rate)
    {
        *this = {};
        coefficient = bandCoefficient;
        shortestPeriod = 0.002f * rate;
    }

    void process (float x)
    {
        const float high = x - band - low, previous = filtered;
        band += coefficient * high;
        low += coefficient * band;
        filtered += coefficient * (high - filtered);

        if (previous < 0.0f && filtered > 0.0f && sinceCrossing > shortestPeriod)
        {
            const float part = previous / (previous - filtered);
            period = sinceCrossing + part;
            sinceCrossing = -part;
        }

        sinceCrossing += 1.0f;
    }

    float period = 500.0f, sinceCrossing = 500.0f, shortestPeriod = 0.0f; ///< in frames

private:
    float coefficient = 0.0f, band = 0.0f, low = 0.0f, filtered = 0.0f;
};

/** The tap that is heard, and the one that it fades to during a splice. A shift is the speed of reading less 1. */
struct SplicingTaps
{
    /** Cells that a line needs beyond its longest delay. */
    static constexpr int margin = 3;

    bool isSplicing() const { return increment > 0.0f; }
    bool hasArrived() const { return isSplicing() && position >= 1.0f; }

    void drift (float shift)
    {
        main -= shift;
        position += increment;
    }

    void start (float delay, float frames)
    {
        second = delay;
        position = increment = 1.0f / std::max (frames, 1.0f);
    }

    /** Starts a splice to an older place: soon enough for this tap, and far enough back for the next one. */
    void startBack (float delay, float frames, float shift, float period, float longestDelay)
    {
        if (shift > 0.0f && main < shift * frames)
            frames = 0.9f * main / shift;

        start (std::min (raiseByPeriods (delay, 2.0f * frames * shift, period), longestDelay), frames);
    }

    void finish (float shift)
    {
        main = second - shift;
        increment = 0.0f;
        position = 1.0f;
    }

    /** At twice the level of the line. */
    template <typename Sample>
    Sample read (const Ring<Sample>& line, float shift)
    {
        const Sample heard = readAt (line, main, shift);

        if (position >= 1.0f)
            return heard;

        second -= shift;
        return lerp (readAt (line, second, shift), heard, smoothStep (1.0f - position));
    }

    static float raiseByPeriods (float delay, float floor, float period)
    {
        return delay < floor ? delay + period * std::ceil ((floor - delay) / period) : delay;
    }

    float main = 0.0f, second = 0.0f; ///< delays

private:
    /** The kernel widens with the speed, which takes the edge off aliasing. */
    template <typename Sample>
    static Sample readAt (const Ring<Sample>& line, float delay, float shift)
    {
        delay = std::min (std::max (0.0f, delay), float (line.size() - margin));
        const auto whole = int (delay);
        const float part = delay - float (whole), halfSpeed = 0.5f * shift + 0.5f, beyond = halfSpeed + part - 1.0f;

        if (beyond <= 0.0f)
            return 2.0f * line.read (whole, part + 0.5f * halfSpeed);

        const Sample* cell = line.from (whole);
        return cell[0] * (1.0f - part) + cell[1] * (2.0f - halfSpeed) + cell[2] * beyond;
    }

    float position = 1.0f, increment = 0.0f;
};

/** Once a block: a shift glides to its target, but leaves zero with a jump. */
inline float glideShift (float shift, float target, float share)
{
    return shift == 0.0f ? target : lerp (shift, target, std::min (share, 1.0f));
}
} // namespace Belvik::Qz4M
