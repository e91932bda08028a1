#pragma once

#include "synthfx/core/StereoEffect.h"
#include "synthfx/dsp/Filters.h"
#include "synthfx/lofi/Wear.h"

namespace Belvik::Qz4M
{
/** The frequency response of one of 32 playback devices and rooms, from flat to full. */
class ProfiledEQ final : public StereoEffect
{
public:
    enum Slot
    {
        depthSlot,
        varySlot,
        profileSlot,
        depthOffsetSlot
    };

    ProfiledEQ (qvDSP_Parent*, HostContext*);

private:
    void reset() override;
    void apply (int slot, float v) override;
    void render (Block) override;
    void settle() override;
    void rest (int) override;

    void design (bool reset);
    void followDepth();
    float nextDryShare();
    Stereo filter (Stereo x);

    SmoothedBiquad highPasses[2], bands[4], lowPasses[2];
    float highPassShares[2] {};
    Dice dice;
    ControlClock clock, wanderClock;
    float setDepth = 0.0f, wantedDepth = 0.0f, depth = 0.0f, gain = 1.0f;
    float dryShare = 0.0f, dryStep = 0.0f; ///< the profile changes while only the dry signal is heard
    int profile = 0;
};
} // namespace Belvik::Qz4M
