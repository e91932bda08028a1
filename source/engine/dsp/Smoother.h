// Two ways to reach a new value without a click: a one-pole glide and a straight ramp.
#pragma once

#include <algorithm>
#include <cmath>

namespace Vto
{

/** Glides to its target, and arrives after its time wherever blocks end. It steps before it is used. */
struct Smoother
{
    class Block;

    float coefficient = 0, target = 0;
    float rest = 0;                // the way to go, kept by itself: next to a long delay, its end would be rounded away
    int length = 0, remaining = 0; // frames
    bool settled = true;           // found out at the end of a block, so that a loop need not ask in each frame

    /** It leaps over the last 0.2 % of the way. After three times the time nothing is left to leap over, as a delay
        needs it. */
    void setTime (float ms, float rate, float times = 1)
    {
        constexpr float longest = 1 << 30;

        float const frames = ms * 0.001f * rate;
        coefficient = ms > 0 ? std::exp (-6.2831855f / frames) : 0;
        length = ms > 0 ? (int) std::min (times * frames, longest) + 1 : 0;
    }

    void setTarget (float value)
    {
        if (value != target || settled)
            remaining = length;

        rest += target - value;
        target = value;
        endBlock();
    }

    void snap()
    {
        rest = 0;
        settled = true;
    }

    void snap (float value)
    {
        target = value;
        snap();
    }

    float next() { return settled ? target : glide(); }

    void endBlock() { settled = rest == 0; }

private:
    float glide()
    {
        remaining = std::max (remaining - 1, 0);
        return target + (rest = remaining > 0 ? rest * coefficient : 0);
    }
};

/** A smoother for the length of one block: works on a copy that stays in registers, and settles it at the end. */
class Smoother::Block
{
public:
    explicit Block (Smoother& s) : smoother (s), copy (s) {}
    Block (Block const&) = delete;

    ~Block()
    {
        copy.endBlock();
        smoother = copy;
    }

    float next() { return copy.next(); }

private:
    Smoother& smoother;
    Smoother copy;
};

/** Moves in equal steps and arrives exactly. The value is a number, or several that move together. */
template <class T>
struct LinearRampOf
{
    T target {}, step {}, value {};
    int remaining = 0;

    /** With no ticks to go it is there at once. */
    void start (T to, int ticks)
    {
        target = to;
        remaining = std::max (ticks, 0);
        step = remaining > 0 ? (target - value) / (float) remaining : T();

        if (remaining == 0)
            value = target;
    }

    T next() { return advance (1); }

    T advance (int ticks)
    {
        if (remaining > 0)
        {
            remaining -= std::min (ticks, remaining);
            value = target - (float) remaining * step;
        }
        return value;
    }

    /** For gains that control ticks set: started over one control period, such a ramp is the same however the blocks
       are cut. Calls run (first, count, from, step) for each stretch of the frames that the ramp crosses evenly; the
        stretch's frame i has from + step * (i + 1). Once it has arrived, the step is 0. */
    template <class F>
    void forEachStretch (int frames, F run)
    {
        for (int done = 0; done < frames;)
        {
            bool const moving = remaining > 0;
            int const first = done, count = moving ? std::min (remaining, frames - done) : frames - done;
            T const from = value;
            done += count;
            advance (count);
            run (first, count, from, moving ? step : T());
        }
    }

    /** Calls frame (i, value) for each of the frames. */
    template <class F>
    void forEachFrame (int frames, F frame)
    {
        forEachStretch (frames,
                        [&] (int first, int count, T now, T by)
                        {
                            for (int i = first; i < first + count; ++i)
                                frame (i, now += by);
                        });
    }
};

using LinearRamp = LinearRampOf<float>;

} // namespace Vto
