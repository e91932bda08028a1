#pragma once

#include "synthfx/core/StereoEffect.h"
#include "synthfx/dsp/Followers.h"
#include "synthfx/dsp/Ring.h"
#include "synthfx/modulation/Sweep.h"

namespace Belvik::Qz4M
{
/** One mono line under two swept taps, one for each side. */
class Chorus final : public StereoEffect
{
public:
    Chorus (qvDSP_Parent*, HostContext*);

    const void* getData (uint32_t code, int64_t* size) override;

private:
    enum Slot
    {
        rateSlot,
        depthSlot,
        delaySlot,
        feedbackSlot,
        waveSlot,
        offsetSlot,
        mixSlot
    };

    void reset() override;
    void apply (int slot, float v) override;
    void render (Block) override;
    void settle() override { send.current = feedback.current = 0.0f; }

    Ring<float> line;
    SweepLfo lfo;
    LfoIndicator indicator;
    Glide dry, send, depth, delay, feedback, offset, rounding;
    OnePole<Stereo> trebleLift; ///< makes up for the loss of the interpolation
};
} // namespace Belvik::Qz4M
