// How the tape brakes to a standstill, and runs up to normal speed again.
#pragma once

#include "engine/effects/tape/Heads.h"

namespace Vto
{

// The lag is 0 at normal speed and 1 at a standstill, and goes from one to the other in equal steps. In between, a
// curve says what is missing of normal speed.

inline double square (double x) { return x * x; }
inline double cube (double x) { return x * x * x; }

struct StopCurve
{
    static constexpr double end = 1;

    bool isLinear;

    double missingAt (double lag) const { return isLinear ? lag : cube (lag); }
    double lagAt (double missing) const { return isLinear ? missing : std::cbrt (missing); }

    /** All that will be missing from there to the end, where the whole way takes a time of 1. */
    double sumFrom (double lag) const { return isLinear ? (1 - square (lag)) / 2 : (1 - square (square (lag))) / 4; }
};

struct StartCurve
{
    static constexpr double end = 0;

    bool isLinear;

    double missingAt (double lag) const { return isLinear ? lag : 1 - cube (1 - lag); }
    double lagAt (double missing) const { return isLinear ? missing : 1 - std::cbrt (1 - missing); }

    double sumFrom (double lag) const
    {
        return isLinear ? square (lag) / 2 : lag - (1 - square (square (1 - lag))) / 4;
    }
};

/** Takes the head along a curve, and its level with it. */
class SpeedRamp
{
public:
    /** A stop and a start that take over from each other go on from the speed and the level that the tape has. */
    template <class Curve>
    void begin (Curve curve, int frames, bool takesOver, Head& head, Tape const& tape)
    {
        // Out of a fast forward it brakes from normal speed, out of a rewind at once.
        head.fall = std::clamp (head.fall, 0.0, 1.0);
        lag.now = curve.lagAt (head.fall);

        if (! takesOver)
            dimming.now = lag.now;

        double const step = 1.0 / frames;
        lag.step = dimming.step = curve.end > 0 ? step : -step;

        // Where little is left of the way, the level still takes the time of a fade.
        if (dimming.now != lag.now)
            dimming.step =
                (curve.end - dimming.now) / std::max ((curve.end - lag.now) / lag.step, (double) tape.framesOfFade());

        dim (head);

        // At its end the tape would push the head on at normal speed. So one that is too far behind jumps ahead first.
        head.distance = std::clamp (tape.reach() - curve.sumFrom (lag.now) / step, Head::live, head.distance);
    }

    /** By a frame. Answers false once it has arrived. */
    template <class Curve>
    bool move (Curve curve, Head& head, Tape const& tape)
    {
        lag.move();
        head.fall = curve.missingAt (lag.now);
        head.move (tape);
        dimming.move();
        dim (head);
        return lag.now != curve.end || dimming.now != curve.end;
    }

    double getLag() const { return lag.now; }

private:
    struct Progress
    {
        double now = 0, step = 0;

        void move() { now = std::clamp (now + step, 0.0, 1.0); }
    };

    /** A standing tape induces nothing in the head. The eighth power keeps the level up until shortly before. */
    void dim (Head& head) const { head.level = (float) (1 - square (square (square (dimming.now)))); }

    Progress lag, dimming; // of the speed, and of the level, which follows it
};

} // namespace Vto
