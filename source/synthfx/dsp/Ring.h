#pragma once

#include "synthfx/core/Laws.h"

#include <vector>

namespace Belvik::Qz4M
{
/** A delay line of float or Stereo. Delays count back from the newest sample (0) to `size() - 1`; whole ones
    must lie in that range, fractional ones are held in it.

    It is written towards lower indices, and its first cells are mirrored behind its end, so an interpolated read needs
    one wrap test only.
*/
template <typename Sample>
class Ring
{
public:
    /** Clears too; allocates only to grow. */
    void resize (int length)
    {
        cellCount = std::max (length, guardCells);
        cells.assign (size_t (cellCount + guardCells), Sample {});
        newest = 0;
    }

    /** Makes room for a later `resize` without touching it. */
    void reserve (int length) { cells.reserve (size_t (length + guardCells)); }

    void clear() { std::fill (cells.begin(), cells.end(), Sample {}); }
    int size() const { return cellCount; }

    void write (Sample x)
    {
        advance();
        store (newest, x);
    }

    /** Makes the oldest cell the newest and leaves what it holds. */
    void advance() { newest = (newest > 0 ? newest : cellCount) - 1; }

    void set (int delay, Sample x) { store (indexOf (delay), x); }
    void add (int delay, Sample x) { set (delay, at (delay) + x); }
    Sample at (int delay) const { return cells[size_t (indexOf (delay))]; }

    /** Linear interpolation between a sample and the one before it. */
    Sample read (int delay, float towardsOlder) const
    {
        const Sample* cell = &cells[size_t (indexOf (delay))];
        return lerp (cell[0], cell[1], towardsOlder);
    }

    /** Takes a float, or a double where seconds of delay would leave a float too few digits for the fraction. */
    template <typename Real>
    Sample read (Real delay) const
    {
        delay = limit (delay);
        const auto whole = int (delay);
        return read (whole, float (delay - Real (whole)));
    }

    /** The sum of two reads half a sample apart, whose treble loss varies less with the fraction than that of one. */
    Sample readTwice (float delay) const
    {
        delay = limit (delay);
        const auto whole = int (delay);
        const float part = delay - float (whole), beyond = std::max (part - 0.5f, 0.0f);
        const Sample* cell = &cells[size_t (indexOf (whole))];
        return cell[0] * (1.5f - 2.0f * part + beyond) + cell[1] * (0.5f + 2.0f * (part - beyond)) + cell[2] * beyond;
    }

private:
    static constexpr int guardCells = 2;

    template <typename Real>
    Real limit (Real delay) const
    {
        return std::min (std::max (Real (0), delay), Real (cellCount - 1));
    }

    int indexOf (int delay) const { return newest + delay - (newest + delay >= cellCount ? cellCount : 0); }

    void store (int index, Sample x)
    {
        cells[size_t (index)] = x;

        if (index < guardCells)
            cells[size_t (index + cellCount)] = x;
    }

    std::vector<Sample> cells;
    int cellCount = 0, newest = 0;
};

/** A delay that is steered at control ticks and glides between them; its read point never runs backwards in time. */
struct GlidingTap
{
    float delay = 0.0f, slope = 0.0f;

    void steer (float target, float inverseTickLength)
    {
        slope = std::min (1.0f, (target - delay) * inverseTickLength);
    }
    float next() { return delay = std::max (0.0f, delay + slope); }
};
} // namespace Belvik::Qz4M
