// The recent past of a channel, or of both, read at whole or fractional delays. No read leaves the line.
#pragma once

#include "engine/dsp/Ring.h"

namespace Vto
{

/** A read after the write of the same frame is d samples late; a read before it, d + 1. */
template <class T>
class DelayLineOf : public Ring<T, 2>
{
    using Ring<T, 2>::items, Ring<T, 2>::length, Ring<T, 2>::position, Ring<T, 2>::wrapped, Ring<T, 2>::silence;

public:
    /** 0 is the newest sample; the delay is held within 0 to size() - 1. */
    T at (int delay) const { return items[indexOf (std::clamp (delay, 0, length - 1))]; }

    /** The same for a delay that is known to lie within the line. */
    T within (int delay) const { return items[indexOf (delay)]; }

    /** The same between samples, linearly. A float would lose the fraction in a line of some seconds. */
    T read (double delay) const
    {
        delay = delay > 0 ? std::min (delay, (double) (length - 1)) : 0;

        int const whole = (int) delay;
        T const newer = items[indexOf (whole)], older = items[indexOf (std::min (whole + 1, length - 1))];
        return newer + (older - newer) * (float) (delay - whole);
    }

private:
    size_t indexOf (int delay) const
    {
        int const index = position - 1 - delay;
        return index >= 0 ? (size_t) index : wrapped ? (size_t) (index + length) : silence();
    }
};

using DelayLine = DelayLineOf<float>;

} // namespace Vto
