#pragma once

#include "synthfx/core/StereoEffect.h"
#include "synthfx/dsp/Ring.h"
#include "synthfx/modulation/Sweep.h"

#include <array>

namespace Belvik::Qz4M
{
/** Three voices on a slow common sweep, each with a faster shimmer of its own. */
class Ensemble final : public StereoEffect
{
public:
    Ensemble (qvDSP_Parent*, HostContext*);

private:
    enum Slot
    {
        rateSlot,
        depthSlot,
        delaySlot,
        shimmerSlot,
        widthSlot,
        mixSlot
    };

    void reset() override;
    void apply (int slot, float v) override;
    void render (Block) override;
    void settle() override;

    void glide (float amount);
    void steerVoices();

    Ring<float> line;
    std::array<GlidingTap, 3> taps;
    SweepLfo lfo;
    ControlClock clock;
    Glide dry, send, width;
    float depth = 0.0f, delay = 0.0f, shimmer = 0.0f;
};
} // namespace Belvik::Qz4M
