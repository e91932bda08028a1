#pragma once

#include "synthfx/dsp/LongRing.h"

namespace Belvik::Qz4M
{
/** A delay of whole frames that takes up its newest length at fixed intervals, fading over from the one before. */
template <typename Sample>
class CrossfadeDelay
{
public:
    void setup (float rate, float longestSeconds, float fadeSeconds)
    {
        line.resize (int (longestSeconds * rate) + 1);
        increment = 1.0f / (fadeSeconds * rate);
        requested = 0;
        snap();
    }

    int getLongestDelay() const { return std::max (line.size() - 1, 0); }
    void setDelay (int frames) { requested = std::clamp (frames, 0, getLongestDelay()); }

    void snap()
    {
        previous = current = requested;
        position = 0.0f;
    }

    void clear() { line.clear(); }
    Sample at (int delay) const { return line.at (delay); } ///< whatever its own delay is
    void write (Sample x) { line.write (x); }

    /** Once per frame; before `write` it lies a frame further back. */
    Sample read()
    {
        if ((position += increment) > 1.0f)
        {
            position = 0.0f;
            previous = current;
            current = requested;
        }

        const Sample now = line.at (current);
        return previous == current ? now : lerp (line.at (previous), now, position);
    }

    Sample process (Sample x)
    {
        write (x);
        return read();
    }

private:
    LongRing<Sample> line;
    int requested = 0, current = 0, previous = 0;
    float position = 0.0f, increment = 0.0f;
};
} // namespace Belvik::Qz4M
