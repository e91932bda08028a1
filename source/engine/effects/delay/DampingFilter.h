// The filter in the loop of the echo delays: four poles without resonance, low-pass or high-pass.
#pragma once

#include "engine/dsp/MixedOutputSvf.h"
#include "engine/dsp/NoteCutoff.h"
#include "engine/framework/Simd.h"

namespace Vto
{

/** The share of the keyboard at which "Damping" puts the low-pass. Each delay has its own law for the high-pass. */
inline float lowPassPitchAt (float damping) { return 0.7f + 0.3f * damping; }

inline std::string filterTypeText (float v) { return v > 0.5f ? "HiPass" : "LowPass"; }

template <size_t numLanes>
class DampingFilter
{
public:
    using Lanes = VSimd<float, numLanes>;

    /** The pitch is 0 at the lowest key and 1 at the highest. */
    void set (bool highPass, float pitch, float rate)
    {
        weights = highPass ? MixedOutputSvf::Weights { 0, 0, 1 } : MixedOutputSvf::Weights { 1, 0, 0 };
        svf.set<2> (NoteCutoff().at (pitch) / rate, 0);
    }

    void clear() { first = second = {}; }

    Lanes process (Lanes x) { return step (second, step (first, x)); }

private:
    struct Stage
    {
        Lanes s1, s2;
    };

    Lanes step (Stage& stage, Lanes x) const
    {
        Lanes const y = svf.step (x, weights, stage.s1, stage.s2);
        stage = { limited (stage.s1), limited (stage.s2) };
        return y;
    }

    // In this order of comparisons a state that is no number becomes one again.
    static Lanes limited (Lanes state)
    {
        for (float& lane : state.lane)
            lane = std::min (2.0f, std::max (-2.0f, lane));

        return state;
    }

    MixedOutputSvf svf;
    MixedOutputSvf::Weights weights;
    Stage first, second;
};

} // namespace Vto
