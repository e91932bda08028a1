#pragma once

// Values that trail another one: one-pole filters, envelopes, ramps and meters.

#include "synthfx/core/Laws.h"

#include <cstdint>

namespace Belvik::Qz4M
{
/** For float or Stereo; see `onePoleCoefficient`. */
template <typename Sample>
struct OnePole
{
    float coefficient = 1.0f;
    Sample state {};

    Sample lowPass (Sample x) { return state += (x - state) * coefficient; }
    Sample highPass (Sample x) { return x - lowPass (x); }

    /** Subtracts the state before moving it, which leaves the treble at its full level. */
    Sample highPassAhead (Sample x)
    {
        const Sample y = x - state;
        state += y * coefficient;
        return y;
    }
};

/** A high cut and a low cut in series, as in the loop of an echo. */
template <typename Sample>
struct BandLimiter
{
    OnePole<Sample> highCut, lowCut;

    Sample process (Sample x) { return lowCut.highPass (highCut.lowPass (x)); }
};

/** Three bands that add up to the input. */
template <typename Sample>
struct BandSplitter
{
    struct Bands
    {
        Sample low, mid, high;
    };

    OnePole<Sample> lower, upper;

    Bands split (Sample x)
    {
        const Sample low = lower.lowPass (x);
        const Sample middle = upper.lowPass (x - low);
        return { low, middle, x - low - middle };
    }
};

/** Rises with one coefficient and falls with another; see `timeCoefficient`. */
struct Follower
{
    float attack = 1.0f, release = 1.0f, state = 0.0f;

    float follow (float x) { return state += (x - state) * (x > state ? attack : release); }
};

/** Reaches its target in a straight line after a number of frames. */
class LinearRamp
{
public:
    explicit LinearRamp (float start = 0.0f) : current (start), target (start) {}

    void moveTo (float newTarget, int frames)
    {
        if (newTarget == target)
            return;

        target = newTarget;
        remaining = frames;
        frames > 0 ? void (step = (target - current) / float (frames)) : snap();
    }

    float next()
    {
        if (remaining > 0)
            current = --remaining > 0 ? current + step : target;

        return current;
    }

    void snap()
    {
        current = target;
        remaining = 0;
    }

    float get() const { return current; }
    bool isMoving() const { return remaining > 0; }

private:
    float current, target, step = 0.0f;
    int remaining = 0;
};

/** Keeps the highest level; each reading halves it, so a display that polls it falls back by itself. */
class PeakMeter
{
public:
    void feed (float level) { highest = std::max (highest, level); }

    /** An answer for `getData`: one float, 0 at -100 dB and 1 at 0 dB. */
    const float* read (int64_t* size)
    {
        reading = highest > 1.0e-5f ? 0.2f * std::log10 (highest) + 1.0f : 0.0f;
        highest *= 0.5f;
        *size = sizeof (reading);
        return &reading;
    }

private:
    float highest = 0.0f, reading = 0.0f;
};
} // namespace Belvik::Qz4M
