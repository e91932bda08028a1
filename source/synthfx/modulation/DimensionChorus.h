#pragma once

#include "synthfx/core/StereoEffect.h"
#include "synthfx/dsp/Followers.h"
#include "synthfx/dsp/Ring.h"
#include "synthfx/modulation/Sweep.h"

namespace Belvik::Qz4M
{
/** Two taps that move in opposite directions, so that the sound widens without an audible wobble. */
class DimensionChorus final : public StereoEffect
{
public:
    DimensionChorus (qvDSP_Parent*, HostContext*);

private:
    enum Slot
    {
        speedSlot,
        depthSlot,
        intensitySlot,
        spreadSlot,
        mixSlot,
        monoSlot
    };

    void reset() override;
    void apply (int slot, float v) override;
    void render (Block) override;

    Ring<float> line;
    SweepLfo lfo;
    OnePole<float> lowCut;
    Glide centre, depth, spread, cross, wet;
};
} // namespace Belvik::Qz4M
