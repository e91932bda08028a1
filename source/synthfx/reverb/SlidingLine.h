#pragma once

#include <algorithm>
#include <vector>

namespace Belvik::Qz4M
{
/** Many delays back to back, as in a `SegmentedLine`, for a network that is short but heard at many places.

    Its places lie in one piece, so reaching one takes neither a test nor a mask. They slide down their buffer and
    are carried back to its top now and then, which for a line of seconds would take too long.
*/
template <typename Sample>
class SlidingLine
{
public:
    SlidingLine() = default;
    SlidingLine (const SlidingLine&) = delete;
    SlidingLine& operator= (const SlidingLine&) = delete;

    /** Clears too; allocates only to grow. */
    void resize (int places)
    {
        cells.assign (size_t (places + framesPerSlide), Sample {});
        origin = cells.data() + framesPerSlide;
    }

    void advance()
    {
        if (origin == cells.data())
            origin = std::copy_backward (origin, origin + cells.size() - framesPerSlide, origin + cells.size());

        --origin;
    }

    Sample& operator[] (int place) { return origin[place]; }

private:
    static constexpr int framesPerSlide = 2048;

    std::vector<Sample> cells;
    Sample* origin = nullptr;
};
} // namespace Belvik::Qz4M
