#pragma once

#include "synthfx/core/StereoEffect.h"
#include "synthfx/pitch/Splicing.h"

namespace Belvik::Qz4M
{
/** A pitch shifter with a short delay. For a change of mode the shifted sound fades out and back in. */
class PitchShifter final : public StereoEffect
{
public:
    enum Slot
    {
        shiftSlot,
        modeSlot,
        mixSlot
    };

    /** The reverb mode has no place in the list. After leaving it, write the mode slot. */
    static constexpr uint32_t enterReverbMode = fourCC ("revb"), leaveReverbMode = fourCC ("nrvb");

    PitchShifter (qvDSP_Parent*, HostContext*);

    bool handleMessage (uint32_t code, void* data, int64_t size) override;

private:
    enum class State
    {
        running,
        fadingOut,
        fadingIn
    };

    void reset() override;
    void apply (int slot, float v) override;
    void settle() override;
    void render (Block) override;
    bool isBusy() const override { return state != State::running || activeMode != requestedMode; }

    void applyMode();
    float nextFadeGain();
    void steer (int frames);
    Stereo shiftUp();
    Stereo shiftDown();
    void finishSplice();
    Stereo turnAround (Stereo shifted, Stereo x);

    Ring<Stereo> history;
    ZeroCrossingDetector detector;
    SplicingTaps taps;
    float historyLength = 0.0f, spliceLength = 0.0f;
    bool splicesFarBack = false;

    float targetShift = 0.0f, smoothedShift = 0.0f, shift = 0.0f;
    bool isUpward = true;
    float turnPosition = 0.0f, turnStep = 0.0f; ///< a change of direction passes through the dry signal

    int requestedMode = 0, activeMode = 0;
    bool isInReverbMode = false;
    State state = State::running;
    float fadeGain = 1.0f, fadeStep = 0.0f;
    Glide dry, wet;
};
} // namespace Belvik::Qz4M
