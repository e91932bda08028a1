// One channel's recent past, read at whole or fractional delays. No read leaves the line.
#pragma once

#include "engine/dsp/ZeroedArray.h"

#include <algorithm>

namespace Vto
{

/** A read after the write of the same frame is d samples late; a read before it, d + 1. */
class DelayLine
{
public:
    /** In prepare() only. At least 2 samples, silent afterwards. */
    void resize (int newLength)
    {
        newLength = std::max (newLength, 2);

        if (newLength == length)
            return clear();

        samples.resize ((size_t) newLength);
        length = newLength;
        position = 0;
        wrapped = false;
    }

    /** Touches only the memory that was written. */
    void clear()
    {
        samples.clear ((size_t) (wrapped ? length : position));
        position = 0;
        wrapped = false;
    }

    int size() const { return length; }

    void write (float x)
    {
        samples[(size_t) position] = x;

        if (++position == length)
        {
            position = 0;
            wrapped = true;
        }
    }

    /** The sample that the next write replaces. */
    float oldest() const { return samples[(size_t) position]; }

    /** 0 is the newest sample; the delay is held within 0 to size() - 1. */
    float at (int delay) const { return samples[indexOf (std::clamp (delay, 0, length - 1))]; }

    /** The same between samples, linearly. A float would lose the fraction in a line of some seconds. */
    float read (double delay) const
    {
        delay = delay > 0 ? std::min (delay, (double) (length - 1)) : 0;

        int const whole = (int) delay;
        float const newer = samples[indexOf (whole)], older = samples[indexOf (std::min (whole + 1, length - 1))];
        return newer + (older - newer) * (float) (delay - whole);
    }

private:
    size_t indexOf (int delay) const
    {
        int const index = position - 1 - delay;
        return (size_t) (index < 0 ? index + length : index);
    }

    ZeroedArray<float> samples;
    int length = 0, position = 0;
    bool wrapped = false;
};

} // namespace Vto
