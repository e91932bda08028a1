// What plays the tape: the present head, and those that fade where it has jumped.
#pragma once

#include "engine/effects/tape/Tape.h"

#include <array>

namespace Vto
{

/** Where it is, how it moves, and what is heard of it. At first it is with the live signal. */
struct Head
{
    static constexpr double live = -1; // the distance of the frame that is just being recorded

    // Doubles: eight seconds at 192 kHz are more steps than a float can count in fractions.
    double distance = live; // frames to the record head
    double fall = 0;        // its growth in a frame: 0 at normal speed, 1 standing, above 1 backwards, below 0 fast
    float wet = 0;          // the share of the tape; the rest is the live signal
    float level = 1;        // of both, since a standstill is silent

    void run()
    {
        fall = 0;
        level = 1;
    }

    void stand()
    {
        fall = 1;
        level = 0;
    }

    void move (Tape const& tape) { distance = std::clamp (distance + fall, live, tape.reach()); }
    Stereo play (Tape const& tape, Stereo x) const { return (x + (tape.play (distance) - x) * wet) * level; }
};

/** Wherever the tape jumps, the head that was heard plays on as it went, and fades. All that it loses goes to the new
    one. So together they are never louder than the loudest of them, however many jumps follow each other. */
class FormerHeads
{
public:
    void clear() { *this = {}; }

    /** Where the head or its motion may have jumped. The last frame of the input was x. */
    [[gnu::noinline]] void fade (Head const& before, Head const& now, Tape const& tape, Stereo x)
    {
        // What still sounds after a start fades faster when something else begins.
        if (echo > 0)
            add ({ echoDistance, 0, 1, 1 }, std::exchange (echo, 0.0f), tape.framesOfFade());

        Stereo const was = before.play (tape, x), is = now.play (tape, x);
        bool const breaksOff = std::abs (before.fall - now.fall) > 1; // more than between playing and standing

        if (was[0] != is[0] || was[1] != is[1] || breaksOff)
            add (before, 1, tape.framesOfFade());
    }

    bool areFading() const { return presentWeight != 1; }

    /** What is heard in a frame in which the present head plays y and the input is x. */
    Stereo blend (Stereo y, Tape const& tape, Stereo x) { return areFading() ? blendAll (y, tape, x) : y; }

    // A start leaves the head behind the live signal, so the output fades from the one to the other.

    void beginEcho (Head const& head)
    {
        echoDistance = head.distance;
        echo = head.wet;
    }

    bool isEchoAudible() const { return echo > inaudible; }

    /** What is heard of the input x beside the echo. */
    Stereo blendEcho (Tape const& tape, Stereo x)
    {
        constexpr float decayPerFrame = 0.999f; // even at 192 kHz as slow as the other fades

        Stereo const y = x * (1 - echo) + tape.play (echoDistance) * echo;
        echo = isEchoAudible() ? echo * decayPerFrame : 0;
        return y;
    }

private:
    struct Former
    {
        Head head;
        LinearRamp weight;
    };

    static constexpr float inaudible = 1e-16f;

    /** The head takes this part of the present head's weight, and fades out. */
    void add (Head const& head, float part, int frames)
    {
        auto const isFainter = [] (Former const& a, Former const& b) { return a.weight.value < b.weight.value; };
        auto& former = *std::min_element (all.begin(), all.end(), isFainter);
        former.head = head;
        former.weight.value = part * presentWeight;
        presentWeight -= former.weight.value;
        former.weight.start (0, frames);
    }

    [[gnu::noinline]] Stereo blendAll (Stereo y, Tape const& tape, Stereo x)
    {
        Stereo sum (0);
        presentWeight = 1;

        for (auto& former : all)
        {
            if (former.weight.remaining == 0)
                continue;

            former.head.move (tape);
            sum += former.head.play (tape, x) * former.weight.next();
            presentWeight -= former.weight.value;
        }
        return sum + y * presentWeight;
    }

    std::array<Former, 8> all; // at 192 kHz a fade lasts for as many control ticks
    float presentWeight = 1;
    double echoDistance = 0;
    float echo = 0; // its share of the output, from a start on
};

} // namespace Vto
