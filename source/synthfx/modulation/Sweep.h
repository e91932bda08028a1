#pragma once

// What the sweeping effects have in common. Their phases run from -1 to 1, so a magnitude is already a triangle.

#include "synthfx/core/Module.h"
#include "synthfx/dsp/Generators.h"
#include "synthfx/dsp/StereoRamp.h"

namespace Belvik::Qz4M
{
/** For a phase that is less than a cycle out of range. */
template <typename Real>
Real wrapPhase (Real phase)
{
    return phase > 1 ? phase - 2 : (phase < -1 ? phase + 2 : phase);
}

/** 0 at phase 0 and 1 half a cycle away, for phases from -2 to 2. */
inline Stereo triangleOf (Stereo phase) { return 1.0f - magnitude (1.0f - magnitude (phase)); }

/** A cubic that levels out at an input of 2. */
template <typename Sample>
Sample cubicClip (Sample x)
{
    x = clip (x, 2.0f);
    return x - 0.083333f * x * (x * x);
}

/** Of an allpass stage: its corner in radians per frame, short of 2, where it would turn unstable. */
inline Stereo allpassCorner (Stereo logOfCorner)
{
    return clip (Stereo { std::exp (logOfCorner[0]), std::exp (logOfCorner[1]) }, 1.9f);
}

/** Phasers sweep over the two decades from 100 Hz to 10 kHz. */
inline constexpr float logOfSweepRange = 4.605f;

inline float logOfLowestCorner (float rate) { return std::log (twoPi / rate) + logOfSweepRange; }

struct SweepLfo
{
    double phase = 0.0;     ///< a float would swallow the increments of the slowest rates
    float increment = 0.0f; ///< per frame

    void setRate (float hertz, float rate) { increment = 2.0f * std::min (hertz, 200.0f) / rate; }

    /** The increment with which it drifts into step with the given phase. */
    float getIncrementTowards (float syncedPhase, float inverseRate) const
    {
        return increment + getSoftLockCorrection (float (phase), syncedPhase, 2.0f, inverseRate);
    }

    float advance (float step) { return float (phase = wrapPhase (phase + step)); }
    float next (int frames = 1) { return advance (increment * float (frames)); }
    void skip (int frames) { phase = std::remainder (phase + double (increment) * frames, 2.0); }
};

/** Answers an editor that blinks with an LFO: 1 in the second half of the cycle, else 0. */
class LfoIndicator
{
public:
    const void* answer (uint32_t code, int64_t* size, double phase)
    {
        const bool isAsked = code == fourCC ("lfo ");
        light = phase < 0.0 ? 1.0f : 0.0f;
        *size = isAsked ? sizeof (light) : 0;
        return isAsked ? &light : nullptr;
    }

private:
    float light = 0.0f;
};

namespace types
{
inline const qvParameterTypeSquared chorusTime { "%.2f", "ms", 0.0f, 24.0f };
} // namespace types
} // namespace Belvik::Qz4M
