#pragma once

#include "synthfx/core/StereoEffect.h"
#include "synthfx/dsp/Followers.h"
#include "synthfx/modulation/Sweep.h"

#include <array>

namespace Belvik::Qz4M
{
/** Four pedal voicings, each with its own stages, sweep range and feedback. */
class VintagePhaser final : public StereoEffect
{
public:
    VintagePhaser (qvDSP_Parent*, HostContext*);

    bool isTempoSynced (int64_t slot) override { return slot == offsetSlot; }

private:
    enum Slot
    {
        rateSlot,
        depthSlot,
        feedbackSlot,
        offsetSlot,
        offsetTypeSlot,
        modelSlot,
        mixSlot
    };
    enum Model
    {
        vibe,
        stone,
        ninety,
        tron
    };

    void reset() override;
    void apply (int slot, float v) override;
    void render (Block) override;
    void settle() override { offset = bipolar (valueOf (offsetSlot)); }
    void rest (int) override { settle(); }

    void updateModel();
    void sweep();
    Stereo runStage (size_t stage, Stereo coefficient, Stereo x);
    Stereo runSixStages (Stereo x);
    Stereo runFourStages (Stereo x);

    std::array<Stereo, 6> memories {};
    SweepLfo leftLfo, rightLfo;
    ControlClock clock;
    StereoRamp oddStages, evenStages;
    Glide dry, wet, sixStageFeedback, fourStageFeedback;
    OnePole<Stereo> dcBlocker;
    Stereo fedBack {};
    int model = stone;
    float offset = 0.0f, logOfTop = 0.0f, span = 0.0f;
};
} // namespace Belvik::Qz4M
