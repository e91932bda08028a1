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
        size_t length = 1;

        while (length < 2 * (size_t) controlPeriod)
            length *= 2;

        frames.assign (length, rest);
    }

    void write (int64_t at, Frame const& frame)
    {
        for (end = std::max (end, at - (int64_t) frames.size()); end < at; ++end)
            frames[indexOf (end)] = rest;

        frames[indexOf (at)] = frame;
        end = std::max (end, at + 1);
        ++numWritten;
    }

    /** To what others have written of the same frame. */
    void add (int64_t to, Frame const& frame) { write (to, reaches (to) ? at (to) + frame : frame); }

    bool reaches (int64_t frame) const { return frame < end; }

    Frame at (int64_t frame) const { return frame >= 0 && frame < end ? frames[indexOf (frame)] : rest; }

    void clear() { std::fill (frames.begin(), frames.end(), rest); }

    Frame rest;
    uint64_t numWritten = 0; // moves on whenever there is something new

private:
    template <class>
    friend class TapReader;

    size_t indexOf (int64_t frame) const { return (size_t) frame & (frames.size() - 1); }

    int period;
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
