#pragma once

#include "synthfx/core/TimeTypes.h"
#include "synthfx/delay/StereoEcho.h"
#include "synthfx/dsp/Filters.h"

namespace Belvik::Qz4M
{
/** A delay with damping, a resonance and a limiter in its loop; ping-pong while the ratio is centred. */
class FinalDelay final : public StereoEcho
{
public:
    using ParameterInfoDelayTime = qvParameterTypeMilliseconds;

    static constexpr uint32_t clearMessage = 11;

    FinalDelay (qvDSP_Parent*, HostContext*);

    bool handleMessage (uint32_t code, void* data, int64_t size) override;
    bool handleMidiEvent (const uint8_t* message) override;
    void contextChanged (int32_t flags, double value = 0.0) override;
    bool isTempoSynced (int64_t slot) override { return slot == timeSlot; }
    void refresh (bool flag) override;

private:
    enum Slot
    {
        timeSlot,
        syncSlot,
        ratioSlot,
        feedbackSlot,
        dampSlot,
        resonanceSlot,
        resonanceFreqSlot,
        lowCutSlot,
        widthSlot,
        mixSlot
    };

    void reset() override;
    void apply (int slot, float v) override;
    void render (Block) override;
    void updateDelayTimes();
    void updateGains();
    float getResonanceGain() const { return 1.0f + 3.0f * square (valueOf (resonanceSlot)); }
    Stereo limit (Stereo x);

    OnePole<Stereo> damping, lowCut;
    SmoothedBiquad resonance;
    Follower limiter;
    Glide dry, leftWet, rightWet, feedback, narrowing;
};
} // namespace Belvik::Qz4M
