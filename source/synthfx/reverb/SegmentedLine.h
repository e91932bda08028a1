#pragma once

// The memory that reverbs are made of, and the allpass section that lives in it.

#include "synthfx/core/Laws.h"
#include "synthfx/core/Quad.h"

#include <vector>

namespace Belvik::Qz4M
{
/** Many delays back to back in one buffer: what is written at one place shows at the next place a frame later.
    All of them move with one counter, and a mask takes the place of every wrap test.
*/
template <typename Sample>
class SegmentedLine
{
public:
    /** Clears too; allocates only to grow. */
    void resize (int places)
    {
        for (mask = 1; mask < unsigned (places);)
            mask = 2 * mask + 1;

        cells.assign (mask + 1, Sample {});
    }

    void clear() { std::fill (cells.begin(), cells.end(), Sample {}); }
    void advance() { --origin; }

    Sample& operator[] (int place) { return cells[(origin + unsigned (place)) & mask]; }

    /** Each lane of a line of Quad from a place of its own. */
    Quad gather (QuadInt places) const
    {
        const QuadInt at = (places + int (origin & mask)) & int (mask);
        const Sample* const cell = cells.data();
        return Quad { cell[at[0]][0], cell[at[1]][1], cell[at[2]][2], cell[at[3]][3] };
    }

    /** An allpass section that writes at `start` what has come back as `delayed`. */
    Sample allpass (int start, Sample delayed, Sample x, float gain)
    {
        const Sample y = delayed - gain * x;
        (*this)[start] = x + gain * y;
        return y;
    }

    /** The same between two places. Sections that share a border must run in the order of their places. */
    Sample diffuse (int start, int end, Sample x, float gain) { return allpass (start, (*this)[end], x, gain); }

private:
    std::vector<Sample> cells;
    unsigned origin = 0, mask = 0;
};
} // namespace Belvik::Qz4M
