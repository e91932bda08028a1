#pragma once

#include "synthfx/core/StereoEffect.h"

namespace Belvik::Qz4M
{
/** Tremolo and auto-pan, with a rounded wave or the lagging square of a lamp and a photocell. */
class VintageTremolo final : public StereoEffect
{
public:
    VintageTremolo (qvDSP_Parent*, HostContext*);

    void contextChanged (int32_t, double = 0.0) override { reapply (rateSlot); }
    bool isTempoSynced (int64_t slot) override { return slot == rateSlot; }

private:
    enum Slot
    {
        depthSlot,
        syncSlot,
        rateSlot,
        shapeSlot,
        syncPhaseSlot,
        modeSlot
    };

    void reset() override;
    void apply (int slot, float v) override;
    void render (Block) override;
    void rest (int frames) override;

    Stereo nextPhases();
    void renderSine (Block);
    void renderSquare (Block);

    Glide depth;
    Stereo gain {};
    float phase = 0.0f, increment = 0.0f, rightOffset = 0.0f; // in cycles
    float attack = 0.0f, release = 0.0f, duty = 0.0f;
    bool isSquare = false;
};
} // namespace Belvik::Qz4M
