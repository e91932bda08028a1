// A loop of stereo frames that is read by place, where a delay line is read by age.
#pragma once

#include "engine/dsp/Ring.h"
#include "engine/effects/delay/FeedbackLoop.h"

namespace Vto
{

class FrameRing : public Ring<Stereo, 1>
{
public:
    int writePosition() const { return position; }
    bool isFull() const { return wrapped; }
    Stereo const* data() const { return items.data(); } // before it is full, up to the write position

    void write (Stereo x) { Ring::write (stereoOf (soundOrZero (quadOf (x)))); }

    /** In place of a write: moves on, and gives the frame that is spared. Overwrites nothing, but leaves silence where
       nothing was written yet. */
    Stereo replay()
    {
        Stereo const x = oldest();
        wrapped ? advance() : Ring::write (x);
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
        Stereo const earlier = at (whole), later = at (whole + 1 < length ? whole + 1 : 0);
        return earlier + (later - earlier) * (float) (place - whole);
    }

private:
    Stereo at (int place) const { return items[place < position || wrapped ? (size_t) place : silence()]; }
};

} // namespace Vto
