#pragma once

#include "synthfx/core/StereoEffect.h"
#include "synthfx/dsp/Followers.h"
#include "synthfx/dsp/Ring.h"
#include "synthfx/modulation/Sweep.h"

namespace Belvik::Qz4M
{
/** A short swept delay with feedback of either sign. Its trigger restarts the sweep at a half mix. */
class Flanger final : public StereoEffect
{
public:
    Flanger (qvDSP_Parent*, HostContext*);

    /** "Q4zz" lets a ringing feedback die, until its knob is touched again. */
    bool handleMessage (uint32_t code, void* data, int64_t size) override;
    void contextChanged (int32_t, double = 0.0) override { reapply (rateSlot); }
    bool isTempoSynced (int64_t slot) override { return slot == rateSlot; }

private:
    enum Slot
    {
        triggerSlot,
        syncSlot,
        rateSlot,
        depthSlot,
        delaySlot,
        feedbackSlot,
        invertSlot,
        lowCutSlot,
        waveSlot,
        offsetSlot,
        mixSlot
    };

    void reset() override;
    void apply (int slot, float v) override;
    void render (Block) override;
    void rest (int frames) override;

    bool isLocked() const { return isOn (syncSlot) && ! wasTriggered; }
    float getLockedPhase() const;
    void followTrigger (int frames);
    void updateGains();
    void steerTaps (StereoRamp& taps, int frames);

    /** What moves on with every frame. */
    struct Moving
    {
        StereoRamp taps;
        Glide dry, wet, feedback;
        OnePole<Stereo> lowCut;
        OnePole<Stereo> trebleLift; ///< makes up for the loss of the interpolation
    };

    Ring<Stereo> line;
    SweepLfo lfo;
    Moving moving;
    Glide delay, depth, wave, offset;
    float triggerFade = 0.0f, increment = 0.0f;
    int framesToSteer = 0;
    bool wasTriggered = false, restarts = false;
};
} // namespace Belvik::Qz4M
