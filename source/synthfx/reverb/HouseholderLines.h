#pragma once

#include "synthfx/reverb/SegmentedLine.h"

namespace Belvik::Qz4M
{
/** The smallest feedback network: four damped delays, each fed with half the sum of all less its own output. */
class HouseholderLines
{
public:
    static constexpr float longestSeconds = 0.2f;

    void prepare (float rate)
    {
        memory.resize (int (longestSeconds * rate));
        damped = Quad {};
    }

    /** Each line is shorter than the one before it by the ratio. */
    void setLengths (float longest, float ratio)
    {
        lengths = toWhole (longest * Quad { 1.0f, ratio, ratio * ratio, ratio * ratio * ratio });
    }

    /** `damping` holds one-pole coefficients. Answers the ends of the lines, undamped. */
    Quad process (float x, float feedback, Quad damping)
    {
        memory.advance();
        memory[0] = x + feedback * (0.5f * sum (damped) - damped);
        const Quad ends = memory.gather (lengths);
        damped += (ends - damped) * damping;
        return ends;
    }

    Quad at (int delay) { return memory[delay]; }

private:
    SegmentedLine<Quad> memory;
    QuadInt lengths {};
    Quad damped {};
};
} // namespace Belvik::Qz4M
