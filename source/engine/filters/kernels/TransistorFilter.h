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
        Stereo const t = gainsAt ((lastInput + x) * 0.5f - s3 * k).tanh;
        auto const [t0, d0] = gainsAt (s0);
        auto const [t1, d1] = gainsAt (s1);
        auto const [t2, d2] = gainsAt (s2);
        auto const [t3, d3] = gainsAt (s3);
        lastInput = x;

        // The gains to the output from each stage and from the input.
        Stereo const from2 = t2 * g * d3, from1 = t1 * g * d2 * from2, from0 = t0 * g * d1 * from1;
        Stereo const fromInput = t * g * d0 * from0;
        Stereo const fromStates = from0 * (d0 * s0) + (from1 * (d1 * s1) + (from2 * (d2 * s2) + d3 * s3));
        Stereo const openLoop = x * fromInput + fromStates, closure = fromInput * k + 1, y = openLoop / closure;

        // The feedback k y is limited by f / (|f| + 1), here without waiting for the division above.
        Stereo const v = (x - openLoop * k / (abs (openLoop * k) + closure)) * t;
        Stereo const o0 = (v * g + s0) * (t0 * d0), o1 = (o0 * g + s1) * (t1 * d1), o2 = (o1 * g + s2) * (t2 * d2);

        s0 += (v - o0) * (2 * g);
        s1 += (o0 - o1) * (2 * g);
        s2 += (o1 - o2) * (2 * g);
        s3 += (o2 - t3 * y) * (2 * g);
        return y * outputGain;
    }

private:
    struct Gains
    {
        Stereo tanh;  // tanh (v) / v, as a Pade approximant
        Stereo stage; // 1 / (1 + g * that)
    };

    Gains gainsAt (Stereo v) const
    {
        Stereo const s = v * v, above = (s + 105) * s + 945, below = (s * 15 + 420) * s + 945;
        return { above / below, below / (above * g + below) };
    }

    float g = 0, k = 0, outputGain = 1;
    Stereo lastInput, s0, s1, s2, s3;
};

} // namespace Vto
