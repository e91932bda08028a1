#pragma once

#include "synthfx/core/StereoEffect.h"
#include "synthfx/dsp/Followers.h"
#include "synthfx/modulation/Sweep.h"

#include <array>

namespace Belvik::Qz4M
{
/** Two to eight allpass stages, swept between 100 Hz and 10 kHz, with feedback. */
class Phaser final : public StereoEffect
{
public:
    Phaser (qvDSP_Parent*, HostContext*);

    void contextChanged (int32_t, double = 0.0) override { reapply (rateSlot); }
    bool isTempoSynced (int64_t slot) override { return slot == rateSlot; }

private:
    enum Slot
    {
        syncSlot,
        rateSlot,
        depthSlot,
        feedbackSlot,
        lowCutSlot,
        centreSlot,
        polesSlot,
        waveSlot,
        offsetSlot,
        mixSlot
    };

    void reset() override;
    void apply (int slot, float v) override;
    void render (Block) override;
    void settle() override { offset = bipolar (valueOf (offsetSlot)); }
    void rest (int frames) override;

    float getLockedPhase() const;
    void sweep();
    template <int poles>
    void renderPoles (Block);

    std::array<Stereo, 10> memories {};
    SweepLfo lfo;
    ControlClock clock;
    StereoRamp coefficient;
    Glide dry, wet, mix, feedback;
    OnePole<Stereo> lowCut;
    Stereo fedBack {};
    float increment = 0.0f, offset = 0.0f, logOfBase = 0.0f, logOfDepth = 0.0f;
};
} // namespace Belvik::Qz4M
