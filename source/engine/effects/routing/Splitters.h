// Linkwitz-Riley filters of the fourth order, in a form that stays calm while their frequency moves. They run two
// signals at once: a Quad is left and right of the one, then of the other.
#pragma once

#include "engine/dsp/Quad.h"

#include <algorithm>

namespace Vto
{

inline Quad bothOf (float first, float second) { return Quad { first, first, second, second }; }
inline Quad firstOfEach (Quad a, Quad b) { return Quad { a[0], a[1], b[0], b[1] }; }
inline Quad secondOfEach (Quad a, Quad b) { return Quad { a[2], a[3], b[2], b[3] }; }

/** Where two bands meet, as the tangent of half a frame's angle at that frequency. All filters that stand there move
   with it, no faster than they can follow: a jump over several octaves would ring louder than the sound itself. */
class SplitPoint
{
public:
    operator float() const { return place; }

    void moveTo (float newPlace) { target = newPlace; }
    void jumpTo (float newPlace) { place = target = newPlace; }

    /** Before each frame. False: it stands. */
    bool next()
    {
        if (place == target)
            return false;

        constexpr float pace = 0.2f; // from there on the peaks pass 2 dB

        float const step = 1 + pace * place;
        place = std::clamp (target, place / step, place * step);
        return true;
    }

private:
    float place = 1, target = 1;
};

/** What the filters of two signals multiply by, each at its own point. */
struct SplitTuning
{
    static constexpr float damping = 1.4142135f; // Butterworth

    SplitTuning (float first, float second)
    {
        Quad const place = bothOf (first, second), scale = 2 / (1 + place * (damping + place));
        kept = scale - 1;
        once = place * scale;
        twice = place * once;
    }

    Quad kept, once, twice;
};

/** A state variable filter of the second order. What it answers lies halfway between its states before and after. */
class SplitFilter
{
public:
    Quad lowPass (Quad x, SplitTuning const& at)
    {
        Quad const rest = x - low, bandBefore = band, lowBefore = low;
        band = at.kept * band + at.once * rest;
        low = low + at.once * bandBefore + at.twice * rest;
        bands = bandBefore + band;
        return 0.5f * (lowBefore + low);
    }

    /** Of the input that lowPass has just had. */
    Quad allPassed (Quad x) const { return x - SplitTuning::damping * bands; }

    Quad allPass (Quad x, SplitTuning const& at)
    {
        lowPass (x, at);
        return allPassed (x);
    }

private:
    Quad low {}, band {}, bands {};
};

/** Both halves of each signal. They add up to what allPass would make of it. */
class Splitter
{
public:
    struct Halves
    {
        Quad low, high;
    };

    Halves split (Quad x, SplitTuning const& at)
    {
        Quad const once = first.lowPass (x, at), low = second.lowPass (once, at);
        return { low, first.allPassed (x) - low };
    }

private:
    SplitFilter first, second;
};

} // namespace Vto
