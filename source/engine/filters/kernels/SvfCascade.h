// Mixed-output state-variable stages in series, all tuned alike.
#pragma once

#include "engine/dsp/Frames.h"
#include "engine/dsp/MixedOutputSvf.h"
#include "engine/dsp/Quad.h"
#include "engine/dsp/Shapers.h"

#include <array>

namespace Vto
{

/** The accuracy is a level of sineOfQuarters. */
template <int numStages, int accuracy>
class SvfCascade
{
public:
    enum
    {
        linear,
        clipping // what each stage hands on, never its states
    };

    static constexpr int numModes = 2;
    int mode = linear;
    float rate = 0;
    MixedOutputSvf::Weights weights;

    void clear() { stages = {}; }
    void set (float cycles, float resonance) { svf.set<accuracy> (cycles, resonance, rate); }

    template <int selected>
    Stereo tick (Stereo input)
    {
        Quad x { input[0], input[1] };

        for (auto& stage : stages)
        {
            x = svf.step (x, weights, stage.s1, stage.s2);

            if constexpr (selected == clipping)
                x = Quad { smoothClip (x[0]), smoothClip (x[1]) };
        }
        return { x[0], x[1] };
    }

private:
    struct Stage
    {
        Quad s1 {}, s2 {}; // left, right
    };

    MixedOutputSvf svf;
    std::array<Stage, numStages> stages;
};

} // namespace Vto
