// Coarser in time and coarser in level: the pieces of the lo-fi effects.
#pragma once

#include "insertfx/dsp/Block.h"

namespace InsertFx
{
/** Holds frames for a period that need not be a whole number of samples. */
class SampleAndHold
{
public:
    void reset() { *this = {}; }

    /** The step is the part of the period that one frame takes, 1 or less. */
    void process (StereoBlock& block, float step)
    {
        const float period = 1.0f / step;

        // At a whole step the phase stands still. What a slower rate left of it would turn the hold into a low-pass.
        if (step == 1.0f)
            phase = std::ceil (phase);

        for (auto& frame : block)
        {
            phase += step;

            if (phase > 1.0f)
            {
                phase -= 1.0f;
                const float overshoot = period * phase;
                held = held * (1.0f - overshoot) + overshoot * frame;
            }

            frame = held;
        }
    }

private:
    Frame held {};
    float phase = 0.0f;
};

template <typename Function>
void forEachSample (StereoBlock& block, Function function)
{
    for (auto& frame : block)
        frame = Frame { function (frame[0]), function (frame[1]) };
}

/** Rounds towards zero, without clipping. In floating point, because full scale at 32 bits overflows an int. */
inline void truncateToBits (StereoBlock& block, int bits)
{
    const float steps = std::ldexp (1.0f, bits - 1);
    const float stepSize = 1.0f / steps;
    forEachSample (block, [=] (float sample) { return std::trunc (sample * steps) * stepSize; });
}

constexpr float fullScaleWord = 32767.0f;

/** Clips to a 16-bit word and keeps its upper bits, which unlike truncation rounds downwards. NaN gives silence. */
inline float maskToBits (float sample, int bits)
{
    const int word = std::isnan (sample) ? 0 : int (std::clamp (sample, -1.0f, 1.0f) * fullScaleWord);
    return float (word & -(1 << (16 - bits))) / fullScaleWord;
}
} // namespace InsertFx
