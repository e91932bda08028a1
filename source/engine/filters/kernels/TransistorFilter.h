// A transistor ladder: four stages with a tanh at either end, solved without delay in the feedback.
#pragma once

#include "engine/dsp/Frames.h"
#include "engine/dsp/Quad.h"
#include "engine/dsp/Values.h"

namespace Vto
{

/** Each tanh is taken as the gain that it had at the last sample's states, so one linear solve does for a sample. */
class TransistorFilter
{
public:
    void clear() { lastInput = s0 = s1 = s2 = s3 = Quad {}; }

    /** It peaks at half of cycles, and a little above that where they are few. */
    void set (float cycles, float resonance, float rate)
    {
        float const lowest = 0.0001f * std::min (48000 / rate, 1.0f);

        // The tangent's series, which stays finite at a right angle.
        float const w = (std::clamp (cycles, 0.0f, 1.0f) * 0.9999f + lowest) * (pi / 2), s = w * w;

        g = w * (1 + s * (1.0f / 3 + s * (2.0f / 15 + s * (17.0f / 315 + s * (62.0f / 2835)))));
        k = 4 * resonance;
        outputGain = 1 + 2 * resonance;
    }

    // Left and right are the first two lanes; the other two stay silent.
    Stereo tick (Stereo input)
    {
        Quad const x { input[0], input[1] }, drive = gainAt ((lastInput + x) * 0.5f - s3 * k, 0);
        Quad const g0 = gainAt (s0, g), g1 = gainAt (s1, g), g2 = gainAt (s2, g), g3 = gainAt (s3, g);
        lastInput = x;

        // What each stage hands to the next: a part that the states fix, and a share of what enters the ladder.
        Quad const fixed0 = g0 * s0, fixed1 = g1 * (fixed0 + s1), fixed2 = g2 * (fixed1 + s2);
        Quad const share0 = g0 * drive, share1 = g1 * share0, share2 = (g2 * g1) * share0;

        Quad const last = 1 - g3, open = (x * share2 + s3) + fixed2, closure = share2 * (last * k) + 1;
        Quad const closed = open / closure;

        // The feedback f is limited by f / (|f| + 1), here without waiting for the division above.
        Quad const fed = open * (last * k), v = x - fed / ((fed > -fed ? fed : -fed) + closure);

        // A state gains twice the difference of what enters and leaves its stage. What waits for v comes last.
        s0 = (s0 - 2 * fixed0) + 2 * (drive - share0) * v;
        s1 = (s1 + 2 * (fixed0 - fixed1)) + 2 * (share0 - share1) * v;
        s2 = (s2 + 2 * (fixed1 - fixed2)) + 2 * (share1 - share2) * v;
        s3 = (s3 + 2 * (fixed2 - g3 * closed)) + 2 * share2 * v;

        Quad const y = closed * last * outputGain;
        return { y[0], y[1] };
    }

private:
    /** g t / (1 + load t), where t is tanh (v) / v as a Pade approximant. */
    Quad gainAt (Quad v, float load) const
    {
        Quad const s = v * v, ss = s * s;
        return (ss * g + (s * (105 * g) + 945 * g)) / (ss * (15 + load) + (s * (420 + 105 * load) + 945 * (1 + load)));
    }

    float g = 0, k = 0, outputGain = 1;
    Quad lastInput {}, s0 {}, s1 {}, s2 {}, s3 {};
};

} // namespace Vto
