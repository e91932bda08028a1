// Four one-pole stages in series, with a clipper at either end.
#pragma once

#include "engine/dsp/Frames.h"
#include "engine/dsp/Shapers.h"
#include "engine/dsp/Values.h"

namespace Vto
{

/** The feedback sums the outputs of one step and of three steps ago, which evens the resonance over the range. */
template <int steps, bool approximate>
class Z1Z324DB
{
public:
    float driveGain = 1;

    void clear() { s1 = s2 = s3 = s4 = s4Delay1 = s4Delay2 = 0; }

    void set (float cycles, float resonance)
    {
        g = stageGain (std::clamp (cycles, 0.0f, 0.499f));
        k = 2.1f * resonance;
    }

    Stereo tick (Stereo x)
    {
        x *= driveGain;
        x /= abs (x) + 1;

        step (each (x + seed - feedback(), softClip));
        seed = -seed;

        for (int i = 1; i < steps; ++i)
            step (x - feedback());

        return each (s4 * (1 + 0.75f * k), softClip); // gives back some of the level that the feedback takes
    }

private:
    // The polynomials are fitted to the exponential from 0 to half the sample rate.
    static float stageGain (float f)
    {
        if constexpr (! approximate)
            return 1 - std::exp (f * (-2 * pi / steps));
        else if constexpr (steps == 1)
            return (((-16.75f * f + 26.933f) * f - 17.857f) * f + 6.2032f) * f;
        else if constexpr (steps == 2)
            return ((2.3417f * f - 4.1425f) * f + 3.0698f) * f;
        else
            return ((0.39167f * f - 1.1475f) * f + 1.5638f) * f;
    }

    Stereo feedback() const { return (s4 + s4Delay2) * k; }

    // The input comes last, since each stage waits for the one before it.
    Stereo follow (Stereo state, Stereo x) const { return (state - state * g) + x * g; }

    void step (Stereo x)
    {
        s4Delay2 = s4Delay1;
        s4Delay1 = s4;
        s1 = follow (s1, x);
        s2 = follow (s2, s1);
        s3 = follow (s3, s2);
        s4 = follow (s4, s3);
    }

    float g = 0, k = 0;
    float seed = 1e-24f; // from which full resonance starts to sing in silence
    Stereo s1, s2, s3, s4, s4Delay1, s4Delay2;
};

} // namespace Vto
