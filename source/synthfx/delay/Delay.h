#pragma once

#include "synthfx/core/TimeTypes.h"
#include "synthfx/delay/StereoEcho.h"
#include "synthfx/dsp/Followers.h"

namespace Belvik::Qz4M
{
/** The plain feedback delay: mono, stereo or crossed, with both cuts inside the loop. */
class Delay : public StereoEcho
{
public:
    using qvParameterTypeDelayTime = qvParameterTypeMilliseconds;

    Delay (qvDSP_Parent*, HostContext*);

    void contextChanged (int32_t flags, double value = 0.0) override;
    bool isTempoSynced (int64_t slot) override { return slot == timeSlot; }

protected:
    /** Mix is the last slot. */
    enum Slot
    {
        modeSlot,
        syncSlot,
        timeSlot,
        feedbackSlot,
        ratioSlot,
        widthSlot,
        lowCutSlot,
        highCutSlot
    };

    Delay (qvDSP_Parent*, HostContext*, std::initializer_list<ParameterDescriptor> table);

    void reset() override;
    void apply (int slot, float v) override;
    void render (Block) override;
    /** One frame, with factors on the feedback and on the wet level. */
    template <typename ByMode>
    Stereo echo (Stereo x, Stereo heard, ByMode, float feedbackFactor, float wetFactor);

private:
    enum Mode
    {
        mono,
        stereo,
        cross
    };

    void updateFeedback();

    BandLimiter<Stereo> filter;
    Glide dry, wet, leftFeedback, rightFeedback, narrowing;
};

/** A `Delay` whose feedback and echoes duck or swell with the level of the input. */
class DynamicDelay final : public Delay
{
public:
    DynamicDelay (qvDSP_Parent*, HostContext*);

    bool handleMessage (uint32_t code, void* data, int64_t size) override;

private:
    enum EnvelopeSlot
    {
        envToFeedbackSlot = highCutSlot + 1,
        envToMixSlot,
        envRateSlot
    };

    /** Below the middle a gain that falls from 1 with the level; above it one that rises to 1. */
    struct LevelResponse
    {
        Glide base, amount;

        void set (float v)
        {
            base.target = 1.0f - 2.2f * std::max (v - 0.5f, 0.0f);
            amount.target = 40.0f * (v - 0.5f) * std::abs (v - 0.5f);
        }

        float at (float level) { return std::clamp (base.next() + amount.next() * level, 0.0f, 1.0f); }
    };

    void reset() override;
    void apply (int slot, float v) override;
    void render (Block) override;
    void rest (int) override { envelope.state = smoother.state = 0.0f; }

    Follower envelope;
    OnePole<float> smoother;
    LevelResponse ofFeedback, ofEchoes;
};
} // namespace Belvik::Qz4M
