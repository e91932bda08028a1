#pragma once

#include "synthfx/core/Laws.h"
#include "synthfx/core/Quad.h"

#include <utility>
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
        const Sample* cell = from (delay);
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

    /** Four reads from a line of float. */
    Quad read (QuadInt delays, Quad towardsOlder) const
    {
        const QuadInt indices = indexOf (delays);
        const auto cell = [&] (int lane) { return &cells[unsigned (indices[lane])]; };
        const Quad front = loadPairs (cell (0), cell (1)), back = loadPairs (cell (2), cell (3));
        return lerpEach (__builtin_shufflevector (front, back, 0, 2, 4, 6),
                         __builtin_shufflevector (front, back, 1, 3, 5, 7), towardsOlder);
    }

    /** Each side at a delay of its own: from a line of Stereo its own lane, from one of float the same signal. */
    Stereo readSides (Stereo delays) const
    {
        const auto [indices, part] = locate (delays);
        return lerpEach (gather (indices, 0), gather (indices, 1), part);
    }

    /** The sum of two reads half a sample apart, whose treble loss varies less with the fraction than that of one. */
    Sample readTwice (float delay) const
    {
        delay = limit (delay);
        const auto whole = int (delay);
        const Sample* cell = from (whole);
        return interpolateTwice (cell[0], cell[1], cell[2], delay - float (whole));
    }

    /** Takes one frame as a Stereo, or two as a Quad. */
    template <typename Sides>
    Sides readSidesTwice (Sides delays) const
    {
        const auto [indices, part] = locate (delays);
        return interpolateTwice (gather (indices, 0), gather (indices, 1), gather (indices, 2), part);
    }

    /** A sample and the two before it. */
    const Sample* from (int delay) const { return &cells[size_t (indexOf (delay))]; }

private:
    static constexpr int guardCells = 2;

    template <typename Real>
    Real limit (Real delay) const
    {
        return std::min (std::max (Real (0), delay), Real (cellCount - 1));
    }

    /** Of one delay or of several as lanes. */
    template <typename Delay>
    Delay indexOf (Delay delay) const
    {
        const Delay index = newest + delay;
        return index - (index >= cellCount ? cellCount : 0);
    }

    template <typename Value, typename Part>
    static Value interpolateTwice (Value near, Value middle, Value far, Part part)
    {
        const Part pastHalf = part - 0.5f, beyond = pastHalf > 0.0f ? pastHalf : Part {};
        return near * (1.5f - 2.0f * part + beyond) + middle * (0.5f + 2.0f * (part - beyond)) + far * beyond;
    }

    template <typename Sides>
    auto locate (Sides delays) const
    {
        const Sides longest = Sides {} + float (cellCount - 1), raised = delays > 0.0f ? delays : Sides {};
        const Sides held = raised < longest ? raised : longest;
        const auto whole = __builtin_convertvector(held, decltype (held < held));
        return std::pair (indexOf (whole), Sides (held - __builtin_convertvector(whole, Sides)));
    }

    Stereo gather (StereoInt indices, size_t older) const
    {
        return Stereo { side (indices[0], older, 0), side (indices[1], older, 1) };
    }

    Quad gather (QuadInt indices, size_t older) const
    {
        return Quad { side (indices[0], older, 0), side (indices[1], older, 1), side (indices[2], older, 0),
                      side (indices[3], older, 1) };
    }

    float side (int index, size_t older, [[maybe_unused]] int which) const
    {
        const Sample& cell = cells[unsigned (index) + older];

        if constexpr (std::is_same_v<Sample, Stereo>)
            return cell[which];
        else
            return cell;
    }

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
