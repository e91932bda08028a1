// How a number that is heard, or several together, goes over to a new one without a tick.
#pragma once

/** A corner on the way of a gain is a tick in a bass tone. So this gathers speed from one control tick to the next,
    and loses it until the one after. With news at every tick it goes on evenly: along a quadratic B-spline, which
    never leaves the last three values. */
template <class T, int framesPerStep>
class SoftWay
{
public:
    T now {};

    /** At a control tick. In between, as where a host starts to play, it turns a corner and heads straight there. */
    void aimAt (T const& wanted)
    {
        if (wanted == target)
            return;

        if (stepsToGo % stepsPerTick != 0)
        {
            T const half = (wanted - now) * 0.5f;
            before = now - half;
            last = now + half;
        }

        target = wanted;
        stepsToGo = 2 * stepsPerTick;
    }

    void settle()
    {
        now = before = last = target;
        stepsToGo = 0;
    }

    T const& getTarget() const { return target; }
    bool isMoving() const { return stepsToGo > 0; }

    /** For as long as it moves. */
    void step()
    {
        int const stepsToTick = --stepsToGo % stepsPerTick;
        float const ahead = (float) stepsToTick / stepsPerTick, behind = 1 - ahead;
        now = last + (before - last) * (0.5f * ahead * ahead) + (target - last) * (0.5f * behind * behind);

        if (stepsToTick == 0)
        {
            before = last;
            last = target;
        }
    }

private:
    static constexpr int stepsPerTick = 128 / framesPerStep;

    T before {}, last {}, target {}; // what the last three ticks brought
    int stepsToGo = 0;
};
