#pragma once

// A reverb cannot move its taps under a sounding tail. This hides the move.

#include <algorithm>
#include <cmath>

namespace Belvik::Qz4M
{
/** Fades out over 20 ms, lets its owner switch, and fades back in. */
class SwitchFade
{
public:
    explicit SwitchFade (float lowestGain = 0.0f) : depth (1.0f - lowestGain) {}

    void prepare (float rate)
    {
        coefficient = 89.376007f / rate;
        finish();
    }

    void request() { isPending = true; }

    /** Stays away for so many frames from now on, until the old sound has drained from the lines. */
    void request (float frames)
    {
        request();
        framesToDrain = int (frames);
    }

    bool isSettled() const { return ! isPending && phase == Phase::open; }

    void finish()
    {
        phase = Phase::open;
        isPending = false;
        framesToDrain = 0;
    }

    /** The ramp aims below zero, so it arrives in a known time. */
    float next()
    {
        if (phase == Phase::open)
            return 1.0f;

        framesToDrain = std::max (framesToDrain - 1, 0);
        ramp = std::max (0.0f, ramp + (-0.2f - ramp) * coefficient);
        return 1.0f - depth * (phase == Phase::closing ? 1.0f - ramp : ramp);
    }

    /** True when the moment to switch has come. */
    bool endControlPeriod()
    {
        if (phase == Phase::open ? ! isPending : ramp > 0.0f)
            return false;

        const bool isDue = isPending && phase == Phase::closing;
        isPending = isPending && ! isDue;

        if (phase != Phase::closing || framesToDrain == 0)
        {
            phase = phase == Phase::open ? Phase::closing : (phase == Phase::closing ? Phase::opening : Phase::open);
            ramp = 1.0f;
        }

        return isDue;
    }

private:
    enum class Phase
    {
        open,
        closing,
        opening
    };

    float depth, coefficient = 0.0f, ramp = 0.0f;
    int framesToDrain = 0;
    Phase phase = Phase::open;
    bool isPending = false;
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
