// One channel's recent past, read at whole or fractional delays. No read leaves the line.
#pragma once

#include <algorithm>
#include <cstdlib>
#include <memory>
#include <new>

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

        // Pages from calloc cost nothing until they are written, and most of a plug-in's 256 voices never play.
        auto* fresh = static_cast<float*> (std::calloc ((size_t) newLength, sizeof (float)));

        if (fresh == nullptr)
            throw std::bad_alloc();

        samples.reset (fresh);
        length = newLength;
        position = 0;
        wrapped = false;
    }

    /** Touches only the memory that was written. */
    void clear()
    {
        std::fill_n (samples.get(), wrapped ? length : position, 0.0f);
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

    std::unique_ptr<float[], void (*) (void*)> samples { nullptr, std::free };
    int length = 0, position = 0;
    bool wrapped = false;
};

} // namespace Vto
