#pragma once

#include "synthfx/core/StereoEffect.h"
#include "synthfx/lofi/Wear.h"

namespace Belvik::Qz4M
{
/** The unsteady level of worn tape: a fast and a slow tremor, and dropouts. */
class VolumeMods final : public StereoEffect
{
public:
    enum Slot
    {
        depthSlot,
        varySlot,
        fastRateSlot,
        slowRateSlot,
        balanceSlot,
        fastDriftSlot,
        slowDriftSlot,
        stereoSlot,
        dropoutSlot,
        depthOffsetSlot
    };

    VolumeMods (qvDSP_Parent*, HostContext*);

private:
    void reset() override;
    void apply (int slot, float v) override;
    void render (Block) override;
    void settle() override { drive.snap(); }
    void rest (int) override { settle(); }

    void startDropout();
    Stereo nextDropoutGain();
    Stereo nextTremorGain();

    WowAndFlutter drive;
    Dice dice;
    Glide depth, dropoutMix;
    StereoRamp tremorGain;
    ControlClock clock, variationClock, dropoutClock;
    OnePole<Stereo> dropoutGain;
    Stereo dropoutFrames {}; ///< what is left of the present dropout
    float variation = 1.0f, variationStep = 0.0f, dropoutAmount = 0.0f, tickRate = 1.0f;
};
} // namespace Belvik::Qz4M
