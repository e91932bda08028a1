// How the tape brakes to a standstill, and runs up to normal speed again.
#pragma once

#include "engine/effects/tape/Heads.h"

namespace Vto
{

// The brake is 0 at normal speed and 1 at a standstill, and goes from one to the other in equal steps. In between, a
// curve says how fast the head falls behind.

inline double square (double x) { return x * x; }
inline double cube (double x) { return x * x * x; }

struct StopCurve
{
    static constexpr double end = 1;

    bool isLinear;

    double fallAt (double brake) const { return isLinear ? brake : cube (brake); }
    double brakeAt (double fall) const { return isLinear ? fall : std::cbrt (fall); }

    /** How far the head falls from there to the end, for each frame that the whole way takes. */
    double wayFrom (double brake) const
    {
        return isLinear ? (1 - square (brake)) / 2 : (1 - square (square (brake))) / 4;
    }
};

struct StartCurve
{
    static constexpr double end = 0;

    bool isLinear;

    double fallAt (double brake) const { return isLinear ? brake : 1 - cube (1 - brake); }
    double brakeAt (double fall) const { return isLinear ? fall : 1 - std::cbrt (1 - fall); }

    double wayFrom (double brake) const
    {
        return isLinear ? square (brake) / 2 : brake - (1 - square (square (1 - brake))) / 4;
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
        brake.now = curve.brakeAt (head.fall);

        if (! takesOver)
            dimming.now = brake.now;

        double const step = 1.0 / frames;
        brake.step = dimming.step = curve.end > 0 ? step : -step;

        // The level may start elsewhere than the speed. It arrives with it, but takes at least the time of a fade.
        if (dimming.now != brake.now)
            dimming.step = (curve.end - dimming.now)
                           / std::max ((curve.end - brake.now) / brake.step, (double) tape.framesOfFade());

        dim (head);

        // The head can't fall behind the end of the tape: there it would play at normal speed. So one that is too far
        // behind jumps ahead first.
        head.distance = std::clamp (tape.reach() - curve.wayFrom (brake.now) / step, Head::live, head.distance);
    }

    /** By a frame. Answers false once it has arrived. */
    template <class Curve>
    bool move (Curve curve, Head& head, Tape const& tape)
    {
        brake.move();
        head.fall = curve.fallAt (brake.now);
        head.move (tape);
        dimming.move();
        dim (head);
        return brake.now != curve.end || dimming.now != curve.end;
    }

    double getBrake() const { return brake.now; }

private:
    struct Progress
    {
        double now = 0, step = 0;

        void move() { now = std::clamp (now + step, 0.0, 1.0); }
    };

    /** A standing tape induces nothing in the head. The eighth power keeps the level up until shortly before. */
    void dim (Head& head) const { head.level = (float) (1 - square (square (square (dimming.now)))); }

    Progress brake, dimming; // of the speed, and of the level, which follows it
};

} // namespace Vto
