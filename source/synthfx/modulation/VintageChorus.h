#pragma once

#include "synthfx/core/StereoEffect.h"
#include "synthfx/dsp/Followers.h"
#include "synthfx/dsp/Ring.h"
#include "synthfx/dsp/TwoPole.h"
#include "synthfx/modulation/Sweep.h"

namespace Belvik::Qz4M
{
/** A bucket-brigade pedal: one dark voice, the same on both sides. */
class VintageChorus final : public StereoEffect
{
public:
    VintageChorus (qvDSP_Parent*, HostContext*);

    const void* getData (uint32_t code, int64_t* size) override { return indicator.answer (code, size, lfo.phase); }

private:
    enum Slot
    {
        rateSlot,
        depthSlot,
        mixSlot,
        feedbackSlot
    };

    void reset() override;
    void apply (int slot, float v) override;
    void render (Block) override;
    void rest (int frames) override { lfo.skip (frames); }

    float readCubic (float delay) const;
    void record (float x);

    Ring<float> line;
    SweepLfo lfo;
    LfoIndicator indicator;
    OnePole<float> sweep, feedFilters[2];
    TwoPole<float> feedResonance;
    Glide dry, wet, depth, feedback;
};
} // namespace Belvik::Qz4M
