// A transistor ladder: four stages with a tanh at either end, solved without delay in the feedback.
#pragma once

#include "engine/plugins/Frames.h"

namespace Vto
{

/** Each tanh is taken as the gain that it had at the last sample's states, so one linear solve does for a sample. */
class TransistorFilter
{
public:
    void clear() { lastInput = s0 = s1 = s2 = s3 = 0; }

    /** It peaks at half of cycles. */
    void set (float cycles, float resonance)
    {
        // The tangent's series, which stays finite at a right angle.
        float const w = (std::clamp (cycles, 0.0f, 1.0f) * 0.9999f + 0.0001f) * 1.5707964f, s = w * w;

        g = w * (1 + s * (1.0f / 3 + s * (2.0f / 15 + s * (17.0f / 315 + s * (62.0f / 2835)))));
        k = 4 * resonance;
        outputGain = 1 + 2 * resonance;
    }

    Stereo tick (Stereo x)
    {
        Stereo const t = tanhRatio ((lastInput + x) * 0.5f - s3 * k);
        Stereo const t0 = tanhRatio (s0), t1 = tanhRatio (s1), t2 = tanhRatio (s2), t3 = tanhRatio (s3);
        Stereo const d0 = 1 / (t0 * g + 1), d1 = 1 / (t1 * g + 1), d2 = 1 / (t2 * g + 1), d3 = 1 / (t3 * g + 1);
        lastInput = x;

        // The gains to the output from each stage and from the input.
        Stereo const from2 = t2 * g * d3, from1 = t1 * g * d2 * from2, from0 = t0 * g * d1 * from1;
        Stereo const fromInput = t * g * d0 * from0;
        Stereo const fromStates = from0 * (d0 * s0) + (from1 * (d1 * s1) + (from2 * (d2 * s2) + d3 * s3));
        Stereo const y = (x * fromInput + fromStates) / (fromInput * k + 1);

        Stereo const feedback = y * k, v = (x - feedback / (abs (feedback) + 1)) * t;
        Stereo const o0 = (v * g + s0) * (t0 * d0), o1 = (o0 * g + s1) * (t1 * d1), o2 = (o1 * g + s2) * (t2 * d2);

        s0 += (v - o0) * (2 * g);
        s1 += (o0 - o1) * (2 * g);
        s2 += (o1 - o2) * (2 * g);
        s3 += (o2 - t3 * y) * (2 * g);
        return y * outputGain;
    }

private:
    /** tanh (v) / v, as a Pade approximant. */
    static Stereo tanhRatio (Stereo v)
    {
        Stereo const s = v * v;
        return ((s + 105) * s + 945) / ((s * 15 + 420) * s + 945);
    }

    float g = 0, k = 0, outputGain = 1;
    Stereo lastInput, s0, s1, s2, s3;
};

} // namespace Vto
