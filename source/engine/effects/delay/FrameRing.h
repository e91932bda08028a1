// A loop of stereo frames that is read by place, where a delay line is read by age.
#pragma once

#include "engine/dsp/ZeroedArray.h"
#include "engine/effects/delay/FeedbackLoop.h"

namespace Vto
{

class FrameRing
{
public:
    /** In prepare() only. At least one frame, silent afterwards. */
    void resize (int newLength)
    {
        newLength = std::max (newLength, 1);

        if (newLength == length)
            return clear();

        length = newLength;
        frames.resize ((size_t) length);
        position = 0;
        wrapped = false;
    }

    void makeResident() { frames.makeResident(); }

    /** Touches only the memory that was written. */
    void clear()
    {
        frames.clear ((size_t) (wrapped ? length : position));
        position = 0;
        wrapped = false;
    }

    int size() const { return length; }
    int writePosition() const { return position; }
    Stereo const* data() const { return frames.data(); }

    void write (Stereo x)
    {
        frames[(size_t) position] = stereoOf (finiteOrZero (quadOf (x)));
        advance();
    }

    /** In place of a write: moves on, and gives the frame that is spared. */
    Stereo replay()
    {
        Stereo const x = frames[(size_t) position];
        advance();
        return x;
    }

    /** Any finite place, as one within the ring. */
    double wrap (double place) const
    {
        if (place >= 0 && place < length)
            return place;

        place -= std::floor (place / length) * length;
        return place >= 0 && place < length ? place : 0;
    }

    /** At a place within the ring, linearly. A float would lose the fraction after some seconds. */
    Stereo read (double place) const
    {
        int const whole = (int) place;
        Stereo const earlier = frames[(size_t) whole], later = frames[(size_t) (whole + 1 < length ? whole + 1 : 0)];
        return earlier + (later - earlier) * (float) (place - whole);
    }

private:
    void advance()
    {
        if (++position == length)
        {
            position = 0;
            wrapped = true;
        }
    }

    ZeroedArray<Stereo> frames;
    int length = 0, position = 0;
    bool wrapped = false;
};

} // namespace Vto
