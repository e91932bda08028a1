// How the tape winds, back or on: ever faster up to a top speed, until it ends.
#pragma once

#include "engine/effects/tape/Heads.h"

namespace Vto
{

class Wind
{
public:
    /** With each frame the head's fall grows by the acceleration, which is negative in a fast forward. */
    void begin (double newAcceleration, Head& head)
    {
        head.fall = head.level = 1;
        acceleration = newAcceleration;
    }

    // By a frame, at a speed of no more than that. They answer false where the tape ends.

    bool moveBack (float topSpeed, Head& head, Tape const& tape)
    {
        double const top = 1 + topSpeed;
        head.fall += acceleration;

        if (head.fall >= top)
            cruiseAt (top, head);

        if (head.distance + wayOfFade (head, tape) >= tape.reach())
            return false;

        head.move (tape);
        return true;
    }

    bool moveOn (float topSpeed, Head& head, Tape const& tape)
    {
        double const top = 1 - topSpeed;
        head.fall += acceleration;

        if (head.fall <= top)
            cruiseAt (top, head);

        if (head.distance + wayOfFade (head, tape) <= 0)
            return false;

        head.move (tape);
        return true;
    }

private:
    /** From now on the wind gets no faster, only slower where the top speed falls. */
    void cruiseAt (double fall, Head& head)
    {
        head.fall = fall;
        acceleration = 0;
    }

    /** How far the head comes while it fades. A wind ends so much before the tape does, where it would break off. */
    static double wayOfFade (Head const& head, Tape const& tape)
    {
        double const most = tape.reach() / 8; // or a short tape would hardly be wound
        return std::clamp (head.fall * tape.framesOfFade(), -most, most);
    }

    double acceleration = 0;
};

} // namespace Vto
