// A sine whose phase is warped, and modulated by its own output.
#pragma once

#include <algorithm>

namespace Vto
{

namespace ShapedSine
{
/** One cycle over -1 to 1, with a peak of 1. */
inline float cubic (float h) { return (1 - h * h) * h * 2.598076f; }

/** The same with weaker overtones. */
inline float quintic (float h) { return h * (1 - h * h * (1.5f - 0.5f * h * h)) * 3.0462172f; }
} // namespace ShapedSine

struct ShapedSineOscillator
{
    float increment = 0, targetIncrement = 0; // a cycle is 2 long
    float smoothing = 1;                      // what is left of the increment's way after one tick
    float feedback = 0, phase = 0;
    float feedbackAmount = 0.25f; // the coefficient of the one-pole in the feedback path
    float feedbackShape = 0;      // from the output (towards a saw) to minus its square (towards a square)
    float shape = 0;              // from the straight phase to the warped one
    float width = 1;              // below 1 the cycle is squeezed, with a gap before it

    template <float (*sine) (float) = ShapedSine::cubic>
    float tick()
    {
        phase = wrapped (phase + increment);
        increment = (increment - targetIncrement) * smoothing + targetIncrement;

        float const g = phase + 1, cube = g * g * g;
        float const warped = cube * cube * g * (1.0f / 64) - 1;
        float const shaped = ((1 - shape) * phase + shape * warped) * width - (1 - width);
        float const y = sine (wrapped (std::clamp (shaped, -1.0f, 1.0f) + feedback));

        feedback = (1 - feedbackAmount) * feedback + feedbackAmount * ((1 - feedbackShape) * y - feedbackShape * y * y);
        return y;
    }

private:
    static float wrapped (float p) { return p > 1 ? p - 2 : p < -1 ? p + 2 : p; }
};

} // namespace Vto
