#pragma once

#include "synthfx/core/Laws.h"

#include <memory>

namespace Belvik::Qz4M
{
/** A delay line of seconds, for float or Stereo. Delays count back from the newest sample (0).

    Wiping megabytes is nothing for an audio thread. Unlike a `Ring`, this line counts how much of it holds sound and
    answers silence beyond that: clearing takes no time, and no cell is touched before the sound reaches it.
*/
template <typename Sample>
class LongRing
{
public:
    /** Clears too; allocates only for another length. */
    void resize (int length)
    {
        if (length != cellCount)
            cells.reset (new Sample[size_t (length)]); // make_unique would zero them

        cellCount = length;
        clear();
    }

    void clear() { newest = filled = 0; }
    int size() const { return cellCount; }

    void write (Sample x)
    {
        newest = (newest > 0 ? newest : cellCount) - 1;
        filled += filled < cellCount ? 1 : 0;
        cells[size_t (newest)] = x;
    }

    /** The delay must be below `size()`. */
    void set (int delay, Sample x)
    {
        while (filled < delay)
            cells[indexOf (filled++)] = Sample {};

        filled = std::max (filled, delay + 1);
        cells[indexOf (delay)] = x;
    }

    void add (int delay, Sample x) { set (delay, at (delay) + x); }
    Sample at (int delay) const { return unsigned (delay) < unsigned (filled) ? cells[indexOf (delay)] : Sample {}; }

    /** Interpolates linearly. Takes a double where the delay would leave a float too few digits for the fraction. */
    template <typename Real>
    Sample read (Real delay) const
    {
        delay = std::min (std::max (Real (0), delay), Real (cellCount - 1));
        const auto whole = int (delay);
        return lerp (at (whole), at (whole + 1), float (delay - Real (whole)));
    }

private:
    size_t indexOf (int delay) const { return size_t (newest + delay - (newest + delay >= cellCount ? cellCount : 0)); }

    std::unique_ptr<Sample[]> cells;
    int cellCount = 0, newest = 0, filled = 0;
};
} // namespace Belvik::Qz4M
