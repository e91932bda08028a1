// What passed a plug-in lately, for others to read that run in the same pass, before it or after it.
#pragma once

#include <algorithm>
#include <cstdint>
#include <utility>
#include <vector>

namespace Vto
{

/** Frames by the instrument's count. */
template <class Frame>
class Tap
{
public:
    /** In frames. `rest` is what stands where nothing was written. */
    explicit Tap (int controlPeriod, Frame rest = {}) : rest (rest), period (controlPeriod)
    {
        while (mask + 1 < 2 * (size_t) controlPeriod)
            mask = 2 * mask + 1;

        frames.assign (mask + 1, rest);
    }

    void write (int64_t at, Frame const& frame)
    {
        write (at, 1, [&] (int) { return frame; });
    }

    /** A piece, of which frameAt (i) is each frame. */
    template <class F>
    void write (int64_t at, int count, F frameAt)
    {
        fillUpTo (at);

        for (int i = 0; i < count; ++i)
            frames[indexOf (at + i)] = frameAt (i);

        wrote (at + count);
    }

    /** The same, added to what others have written of it. */
    template <class F>
    void add (int64_t at, int count, F frameAt)
    {
        fillUpTo (at);

        for (int i = 0; i < count; ++i)
            frames[indexOf (at + i)] = at + i < end ? frames[indexOf (at + i)] + frameAt (i) : frameAt (i);

        wrote (at + count);
    }

    bool reaches (int64_t frame) const { return frame < end; }

    Frame at (int64_t frame) const
    {
        bool const isWritten = (uint64_t) frame < (uint64_t) end; // nor are those before 0
        return isWritten ? frames[indexOf (frame)] : rest;
    }

    void clear() { std::fill (frames.begin(), frames.end(), rest); }

    Frame rest;
    uint64_t numWritten = 0; // moves on whenever there is something new

private:
    template <class>
    friend class TapReader;

    void fillUpTo (int64_t frame)
    {
        for (end = std::max (end, frame - (int64_t) frames.size()); end < frame; ++end)
            frames[indexOf (end)] = rest;
    }

    void wrote (int64_t upTo)
    {
        end = std::max (end, upTo);
        ++numWritten;
    }

    size_t indexOf (int64_t frame) const { return (size_t) frame & mask; }

    int period;
    size_t mask = 0; // a power of two less 1
    std::vector<Frame> frames;
    int64_t end = 0;
};

/** Hears a tap at once when that has run before it. Else it hears it a control period late, however long the pieces
    are: they change with the host's blocks and with every MIDI event. */
template <class Frame>
class TapReader
{
public:
    /** Once for each piece. Answers the first frame to read. */
    int64_t locate (Tap<Frame> const& tap, int64_t frame, int frames)
    {
        bool const hasNews = std::exchange (numSeen, tap.numWritten) != tap.numWritten;

        if (tap.end >= frame + frames)
            runsAfterTap = true;
        else if (hasNews)
            runsAfterTap = false;

        return runsAfterTap ? frame : frame - tap.period;
    }

private:
    uint64_t numSeen = 0;
    bool runsAfterTap = false; // also once the tap has stopped, or its last piece would be heard again
};

} // namespace Vto
