#pragma once

#include "synthfx/core/StereoEffect.h"
#include "synthfx/dsp/Followers.h"
#include "synthfx/dsp/Ring.h"
#include "synthfx/dsp/TwoPole.h"
#include "synthfx/modulation/Sweep.h"

namespace Belvik::Qz4M
{
/** An analogue flanger: its mono feedback is band-limited and clips on one side. */
class VintageFlanger final : public StereoEffect
{
public:
    /** With `extendedFeedback` the loop gain goes beyond 1, where only the headroom holds it. */
    VintageFlanger (qvDSP_Parent*, HostContext*, bool extendedFeedback);

    /** "Q4zz" lets a ringing feedback die, until its knob is touched again. */
    bool handleMessage (uint32_t code, void* data, int64_t size) override;

private:
    enum Slot
    {
        rateSlot,
        depthSlot,
        feedbackSlot,
        headroomSlot,
        mixSlot
    };

    void reset() override;
    void apply (int slot, float v) override;
    void render (Block) override;
    void settle() override { delay.state = shortestDelay; }
    void rest (int frames) override;

    float getDelayAt (float phase) const { return shortestDelay + 0.5f * std::abs (phase) * sweepWidth; }

    const bool feedbackIsExtended;
    Ring<Stereo> line;
    SweepLfo lfo;
    TwoPole<float> loopFilter;
    OnePole<float> delay, dcBlocker;
    Glide input, feedback, mix;
    float shortestDelay = 0.0f, sweepWidth = 0.0f, headroom = 0.0f;
};
} // namespace Belvik::Qz4M
