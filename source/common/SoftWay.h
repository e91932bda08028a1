// The way of some numbers to new ones that nobody hears.
#pragma once

#include <algorithm>

/** A corner on the way of a gain is a tick in a bass tone. So this gathers speed from one control tick to the next, and
    loses it until the one after. While there is news at every tick, it goes on evenly. */
template <class T, int framesPerStep>
class SoftWay
{
public:
    T now {};

    /** At a control tick. In between it begins from a standstill. */
    void aimAt (T const& wanted)
    {
        if (wanted == target)
            return;

        if (stepsToGo != stepsPerTick)
            speed = now - now;

        target = wanted;
        stepsToGo = 2 * stepsPerTick;
    }

    void settle()
    {
        now = target;
        stepsToGo = 0;
    }

    T const& getTarget() const { return target; }
    bool isMoving() const { return stepsToGo > 0; }

    /** For as long as it moves. */
    void step()
    {
        constexpr float share = 1.0f / stepsPerTick;

        if (stepsToGo == 2 * stepsPerTick)
            acceleration = ((target - now) * share - speed * (1.5f - 0.5f * share)) * share;
        else if (stepsToGo == stepsPerTick)
            acceleration = speed * -share;

        speed = speed + acceleration;
        --stepsToGo;

        // The last part counts from its end, so that it arrives exactly and never beyond.
        if (stepsToGo < stepsPerTick)
            now = target - speed * (0.5f * (float) std::max (stepsToGo - 1, 0));
        else
            now = now + speed;
    }

private:
    static constexpr int stepsPerTick = 128 / framesPerStep;

    T target {}, speed {}, acceleration {}; // the latter two count steps
    int stepsToGo = 0;
};
