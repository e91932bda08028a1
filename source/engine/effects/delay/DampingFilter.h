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
        weights = highPass ? MixedOutputSvf::Weights { 0, 0, 1 } : MixedOutputSvf::Weights { 1, 0, 0 };
        svf.set<2> (NoteCutoff().at (pitch) / rate, 0);
    }

    void clear() { first = second = {}; }

    Quad process (Quad x) { return step (second, step (first, x)); }

private:
    struct Stage
    {
        Quad s1 {}, s2 {};
    };

    Quad step (Stage& stage, Quad x) const
    {
        Quad const y = svf.step (x, weights, stage.s1, stage.s2);
        stage = { clamped (stage.s1, -2, 2), clamped (stage.s2, -2, 2) };
        return y;
    }

    MixedOutputSvf svf;
    MixedOutputSvf::Weights weights;
    Stage first, second;
};

} // namespace Vto
