// Delay lines side by side, one in each lane of a vector, and the times at which they are read.
#pragma once

#include "engine/dsp/ZeroedArray.h"
#include "engine/effects/delay/FeedbackLoop.h"

#include <array>

namespace Vto
{

/** Each is as late as a DelayLine. They are not built of those because here a whole loop stays in one register: the
    samples lie interleaved, and all lanes are written, wrapped and interpolated at once. Also, what is no sound is
    written as 0. */
template <size_t numLanes>
class DelayLines
{
public:
    /** In prepare() only. At least 2 frames, silent afterwards. */
    void resize (int newLength)
    {
        newLength = std::max (newLength, 2);

        if (newLength == length)
            return clear();

        length = newLength;
        frames.resize ((size_t) length + 1);
        newest = 0;
        wrapped = false;

        longest = (float) (length - 1);

        if ((int) longest >= length) // rounded up
            longest = std::nextafter (longest, 0.0f);
    }

    void makeResident() { frames.makeResident(); }

    /** Touches only the memory that was written. */
    void clear()
    {
        frames.clear (wrapped ? frames.size() : newest > 0 ? (size_t) newest + 1 : 0);
        newest = 0;
        wrapped = false;
    }

    float longestDelay() const { return longest; }

    void write (Quad x)
    {
        if (newest == length)
        {
            frames[0] = frames[(size_t) length];
            newest = 0;
            wrapped = true;
        }

        x = soundOrZero (x);
        std::memcpy (&frames[(size_t) ++newest], &x, sizeof (Frame));
    }

    /** 0 is the newest frame; the delays are held within the lines. */
    Quad read (Quad delays) const
    {
        delays = clamped (delays, 0, longest);

        auto const whole = __builtin_convertvector(delays, Indices);
        Indices places = newest - whole;
        places = places > 0 ? places : places + length;

        Quad const newer = gather (places, 0), older = gather (places, 1);
        return newer + (older - newer) * (delays - __builtin_convertvector(whole, Quad));
    }

private:
    using Frame = std::array<float, numLanes>;
    using Indices = int __attribute__ ((vector_size (sizeof (Quad))));

    Quad gather (Indices places, size_t back) const
    {
        auto const at = [&] (size_t lane) { return lane < numLanes ? frames[(size_t) places[lane] - back][lane] : 0; };
        return Quad { at (0), at (1), at (2), at (3) };
    }

    ZeroedArray<Frame> frames; // the ring from 1 on; 0 repeats its last frame, so that neighbours never wrap
    int length = 0, newest = 0;
    float longest = 0;
    bool wrapped = false;
};

/** In frames. They glide, which bends the pitch of the echoes while a time moves. */
template <size_t numLanes>
class DelayTimes
{
public:
    /** Ends the glides that are under way. */
    void settle (float glideMs, float rate)
    {
        for (auto& glide : glides)
        {
            glide.setTime (glideMs, rate);
            glide.snap();
        }
    }

    void aimAt (Quad targets)
    {
        for (size_t i = 0; i < numLanes; ++i)
            if (targets[i] != glides[i].target)
                glides[i].setTarget (targets[i]);
    }

    /** Calls render with a function that gives the times of the next frame: a constant one while nothing glides. */
    template <class Render>
    void duringPiece (Render render)
    {
        if (std::all_of (glides.begin(), glides.end(), [] (Smoother const& glide) { return glide.settled; }))
            return render ([times = next()] { return times; });

        render ([this] { return next(); });

        for (auto& glide : glides)
            glide.endBlock();
    }

private:
    Quad next()
    {
        Quad times {};

        for (size_t i = 0; i < numLanes; ++i)
            times[i] = glides[i].next();

        return times;
    }

    std::array<Smoother, numLanes> glides;
};

} // namespace Vto
