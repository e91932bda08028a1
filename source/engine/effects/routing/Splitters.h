// Linkwitz-Riley filters of the fourth order, in a form that stays calm while their frequency moves.
#pragma once

#include "engine/dsp/Frames.h"

#include <algorithm>

namespace Vto
{

/** Where two bands meet, as the tangent of half a frame's angle at that frequency. All filters that stand there move
   with it, no faster than they can follow: a jump over several octaves would ring louder than the sound itself. */
class SplitPoint
{
public:
    static constexpr float damping = 1.4142135f; // Butterworth

    void moveTo (float newPlace) { target = newPlace; }

    void jumpTo (float newPlace)
    {
        place = target = newPlace;
        update();
    }

    /** Before each frame. */
    void next()
    {
        if (place == target)
            return;

        constexpr float pace = 0.2f; // from there on the peaks pass 2 dB

        float const step = 1 + pace * place;
        place = std::clamp (target, place / step, place * step);
        update();
    }

    float own = 1, once = 1, twice = 1; // what the filters multiply by

private:
    void update()
    {
        own = 1 / (1 + place * (damping + place));
        once = place * own;
        twice = place * once;
    }

    float place = 1, target = 1;
};

/** A state variable filter of the second order. */
class SplitFilter
{
public:
    Stereo lowPass (Stereo x, SplitPoint const& at)
    {
        Stereo const rest = x - lowState;
        band = at.own * bandState + at.once * rest;
        Stereo const low = lowState + at.once * bandState + at.twice * rest;
        bandState = 2 * band - bandState;
        lowState = 2 * low - lowState;
        return low;
    }

    /** Of the input that lowPass has just had. */
    Stereo allPassed (Stereo x) const { return x - 2 * SplitPoint::damping * band; }

    Stereo allPass (Stereo x, SplitPoint const& at)
    {
        lowPass (x, at);
        return allPassed (x);
    }

private:
    Stereo bandState, lowState, band;
};

/** Both halves of a signal. They add up to what allPass would make of it. */
class Splitter
{
public:
    struct Halves
    {
        Stereo low, high;
    };

    Halves split (Stereo x, SplitPoint const& at)
    {
        Stereo const once = first.lowPass (x, at), low = second.lowPass (once, at);
        return { low, first.allPassed (x) - low };
    }

private:
    SplitFilter first, second;
};

} // namespace Vto
