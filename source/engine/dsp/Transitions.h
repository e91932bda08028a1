// How a kernel takes up what a moved knob says without a click. At rest, nothing of it costs anything.
#pragma once

#include "common/SoftWay.h"

#include <algorithm>
#include <cmath>
#include <type_traits>

namespace Vto
{

/** By a share of the way; one of 1 arrives exactly. */
template <class T>
void approach (T& value, T const& target, float share)
{
    value = share < 1 ? value + (target - value) * share : target;
}

/** The way of some numbers to new ones, in short strides. It takes as long however the blocks are cut. */
class Strides
{
public:
    static constexpr int length = 128; // from one control tick to the next

    void start() { remaining = length; }
    void end() { remaining = 0; }

    /** Calls render (offset, frames) for each part of a piece. Before each stride, move (share) brings the numbers on
       by that share of their way. */
    template <class Move, class Render>
    void duringPiece (int offset, int frames, Move move, Render render)
    {
        constexpr int stride = 8;

        while (frames > 0)
        {
            int count = frames;

            if (remaining > 0)
            {
                if (remaining % stride == 0)
                    move ((float) stride / (float) remaining);

                count = std::min (frames, (remaining - 1) % stride + 1);
                remaining -= count;
            }

            render (offset, count); // the only call, as a whole kernel may be compiled into it
            offset += count;
            frames -= count;
        }
    }

private:
    int remaining = 0; // frames
};

/** For gains and the like. They move with every frame, as stairs would be heard. */
template <class T>
class Gliding
{
public:
    void set (T const& value)
    {
        if (value == way.getTarget())
            return;

        // Strides begin with the ticks, which a host that starts to play may shift.
        way.now = now = now + step * (float) framesOfStride;
        framesOfStride = 0;
        way.aimAt (value);
    }

    void settle()
    {
        way.settle();
        now = way.now;
        framesOfStride = 0;
    }

    /** Calls render (value, offset, frames) for each part of a piece. value() is the next frame's. What is costly to
        follow reads the value as it is, and stands still for a stride. The compiler knows value.isMoving. */
    template <class Render>
    void duringPiece (int offset, int frames, Render render)
    {
        int const moving = isMoving() ? glide (offset, frames, render) : 0;

        if (frames > moving)
            render (Still { now }, offset + moving, frames - moving);
    }

private:
    static constexpr int stride = 8;

    struct Still
    {
        static constexpr bool isMoving = false;
        T value;

        operator T() const { return value; }
        T operator()() const { return value; }
    };

    /** Counted, so that it is the same however the host cuts its blocks. */
    struct Moving
    {
        static constexpr bool isMoving = true;
        T start, step;
        int frame;

        operator T() const { return start; }
        T operator()() { return start + step * (float) ++frame; }
    };

    bool isMoving() const { return framesOfStride > 0 || way.isMoving(); }

    /** Answers after how many frames it has arrived. Apart, so that it costs the usual loop no registers. */
    template <class Render>
    [[gnu::noinline, gnu::flatten]] int glide (int offset, int frames, Render& render)
    {
        int done = 0;

        while (isMoving() && done < frames)
        {
            if (framesOfStride == 0)
            {
                way.step();
                step = (way.now - now) * (1.0f / stride);
            }

            int const count = std::min (frames - done, stride - framesOfStride);
            render (Moving { now, step, framesOfStride }, offset + done, count);
            done += count;
            framesOfStride += count;

            if (framesOfStride == stride)
            {
                now = way.now;
                framesOfStride = 0;
            }
        }

        return done;
    }

    SoftWay<T, stride> way; // it stands where the stride ends
    T now {}, step {};      // where the stride began, and what each frame adds
    int framesOfStride = 0; // that have passed
};

/** For what cannot glide, such as a delay that jumps or a whole curve: for a moment the old and the new are both heard.
   A change during that waits for its end, and of several the last one counts. */
template <class T>
class Crossfade
{
public:
    /** From the next piece on. */
    void set (T const& value)
    {
        if constexpr (std::is_integral_v<T>)
            if (value == wanted()) // a knob has moved within one choice
                return;

        next = value;
        isNews = true;
    }

    /** Ends at the last change, at once. */
    void settle (float rate)
    {
        constexpr float seconds = 0.01f, tick = Strides::length;

        // A way of whole control ticks: what follows begins with the next one, however the host cuts its blocks.
        step = 1 / (tick * std::ceil (seconds * rate / tick) - 0.5f);
        take();
        weight = 1;
    }

    /** What is used from this piece on, or crossfaded to. */
    T const& present() const { return now; }
    T& present() { return now; }

    /** The last one set. */
    T const& wanted() const { return isNews ? next : now; }

    /** Nothing but that is heard, nor waits to be: a faster loop may play the piece in place of duringPiece. */
    bool isSettled() const { return weight >= 1 && ! isNews; }

    /** Calls render with a function object: blend (f) is f (value), and blend.nextFrame() begins each frame. f may move
        the value on. */
    template <class Render>
    void duringPiece (Render render)
    {
        if (isSettled())
        {
            Settled settled { now };
            render (settled);
            now = settled.now;
            return;
        }

        if (weight >= 1)
        {
            before = now;
            take();
            weight = 0;
        }

        Fading fading { before, now, weight, step };
        render (fading);
        before = fading.before;
        now = fading.now;
        weight = fading.weight;
    }

private:
    struct Settled
    {
        T now;

        void nextFrame() {}

        template <class F>
        auto operator() (F f)
        {
            return f (now);
        }
    };

    struct Fading
    {
        T before, now;
        float weight, step;

        void nextFrame() { weight = std::min (weight + step, 1.0f); }

        template <class F>
        auto operator() (F f)
        {
            auto const from = f (before);
            return from + (f (now) - from) * weight;
        }
    };

    void take()
    {
        now = next;
        isNews = false;
    }

    T now {}, next {}, before {};
    float weight = 1, step = 1;
    bool isNews = false;
};

} // namespace Vto
