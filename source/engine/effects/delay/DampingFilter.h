// The filter in the loop of the echo delays: four poles without resonance, low-pass or high-pass.
#pragma once

#include "engine/dsp/MixedOutputSvf.h"
#include "engine/dsp/NoteCutoff.h"
#include "engine/effects/delay/QuadFrames.h"

namespace Vto
{

/** The share of the keyboard at which "Damping" puts the low-pass. Each delay has its own law for the high-pass. */
inline float lowPassPitchAt (float damping) { return 0.7f + 0.3f * damping; }

inline std::string filterTypeText (float v) { return v > 0.5f ? "HiPass" : "LowPass"; }

class DampingFilter
{
public:
    /** The pitch is 0 at the lowest key and 1 at the highest. */
    void set (bool highPass, float pitch, float rate)
    {
        MixedOutputSvf svf;
        svf.set<2> (NoteCutoff().at (pitch) / rate, 0, rate);

        // The input enters at one place only, so all that it does to a state adds up beforehand.
        passed = spread (highPass ? 1 : 0);
        first1 = spread (2 * svf.c1);
        first2 = spread (2 * svf.c2);
        firstIn = spread (2 * (highPass ? svf.c2 : svf.c0));
        second1 = spread (-svf.c2);
        second2 = spread (svf.c3);
        secondIn = spread (highPass ? svf.c3 : -svf.c1);
    }

    void clear() { first = second = {}; }

    Quad process (Quad x) { return step (second, step (first, x)); }

private:
    struct Stage
    {
        Quad s1 {}, s2 {};
    };

    static Quad spread (float x) { return Quad { x, x, x, x }; }

    /** That of MixedOutputSvf in fewer steps. */
    Quad step (Stage& stage, Quad x) const
    {
        auto const [s1, s2] = stage;
        Quad const rise = s1 * first1 + s2 * first2 + x * firstIn;
        Quad const halfRise = s2 * second2 + s1 * second1 + x * secondIn, y = s2 + halfRise;
        stage = { clamped (s1 + rise, -2, 2), clamped (y + halfRise, -2, 2) };
        return y + x * passed;
    }

    Quad first1 {}, first2 {}, firstIn {}, second1 {}, second2 {}, secondIn {}, passed {};
    Stage first, second;
};

} // namespace Vto
