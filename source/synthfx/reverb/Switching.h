#pragma once

// A reverb cannot move its taps under a sounding tail. These are the two ways of hiding the move.

#include "synthfx/core/Module.h"
#include "synthfx/core/Stereo.h"

#include <algorithm>

namespace Belvik::Qz4M
{
/** Fades out over 20 ms, lets its owner switch, and fades back in. */
class SwitchFade
{
public:
    explicit SwitchFade (float lowestGain) : depth (1.0f - lowestGain) {}

    void prepare (float rate)
    {
        coefficient = 89.376007f / rate;
        finish();
    }

    void request() { isPending = true; }
    bool isSettled() const { return ! isPending && phase == Phase::open; }

    void finish()
    {
        phase = Phase::open;
        isPending = false;
    }

    /** The ramp aims below zero, so it arrives in a known time. */
    float next()
    {
        if (phase == Phase::open)
            return 1.0f;

        ramp = std::max (0.0f, ramp + (-0.2f - ramp) * coefficient);
        return 1.0f - depth * (phase == Phase::closing ? 1.0f - ramp : ramp);
    }

    /** True when the moment to switch has come. */
    bool endControlPeriod()
    {
        if (phase == Phase::open ? ! isPending : ramp > 0.0f)
            return false;

        phase = phase == Phase::open ? Phase::closing : (phase == Phase::closing ? Phase::opening : Phase::open);
        ramp = 1.0f;
        isPending = isPending && phase != Phase::opening;
        return phase == Phase::opening;
    }

private:
    enum class Phase
    {
        open,
        closing,
        opening
    };

    float depth, coefficient = 0.0f, ramp = 0.0f;
    Phase phase = Phase::open;
    bool isPending = false;
};

/** A gliding gain that goes down for a change and can stay down until the old sound has drained away. */
class MutingGain
{
public:
    explicit MutingGain (float silentBelow) : threshold (silentBelow) {}

    void request() { pending = true; }
    void hold (float frames) { heldFrames = int (frames); }
    bool isPending() const { return pending; }

    /** True when the change is to be made now, which is where a control period begins. */
    bool beginBlock (float controlStep, Block block)
    {
        if (block.controlPeriod == 0)
            return false;

        const bool isDue = pending && glide.current < threshold;
        pending = pending && ! isDue;
        heldFrames = std::max (heldFrames - block.controlPeriod, 0);
        glide.target = pending || heldFrames > 0 ? 0.0f : level;
        glide.begin (controlStep, block.controlPeriod);
        return isDue;
    }

    float next() { return glide.next(); }

    void snap()
    {
        glide.current = level;
        pending = false;
        heldFrames = 0;
    }

    float level = 0.0f;

private:
    Glide glide;
    float threshold;
    int heldFrames = 0;
    bool pending = false;
};

/** Tells a move of a knob from its jitter, which is not worth a gap in the sound. */
class MoveDetector
{
public:
    bool hasMoved (float v)
    {
        if (std::abs (v - noted) <= 0.001f)
            return false;

        noted = v;
        return true;
    }

private:
    float noted = 0.0f;
};
} // namespace Belvik::Qz4M
