#pragma once

#include "synthfx/core/StereoEffect.h"
#include "synthfx/dsp/Followers.h"
#include "synthfx/dsp/LongRing.h"

namespace Belvik::Qz4M
{
/** A granular delay: up to eight grains play slices of the last sixteen seconds, each at its own pitch and place. */
class GrainCloud final : public StereoEffect
{
public:
    GrainCloud (qvDSP_Parent*, HostContext*);

private:
    enum Slot
    {
        rateSyncSlot,
        rateSlot,
        lengthSlot,
        attackSlot,
        directionSlot,
        probabilitySlot,
        randomPanSlot,
        pitchSlot,
        randomPitchSlot,
        quantizeSlot,
        delaySyncSlot,
        delaySlot,
        randomDelaySlot,
        alternatingDelaySlot,
        feedbackSlot,
        feedbackDelaySlot,
        lowCutSlot,
        highCutSlot,
        mixSlot
    };

    struct Grain
    {
        bool isPlaying() const { return envelope > 0.0f; }
        Stereo next (const LongRing<Stereo>& history);
        /** How loud it plays the history. */
        float getLevel() const { return 2.0f * envelope * envelope * (1.5f - envelope); }

        float envelope = 0.0f, envelopeStep = 0.0f, releaseStep = 0.0f;
        double delay = 0.0, halfStep = 0.0; ///< a negative step moves towards the present: forwards
        Stereo gains {};
    };

    void reset() override;
    void apply (int slot, float v) override;
    void render (Block) override;
    void rest (int) override;
    void moveFeedbackPoint();
    void schedule();
    float pickSpeed() const;
    void startGrain (Grain&) const;

    LongRing<Stereo> history, feedbackLine;
    Grain grains[8];
    BandLimiter<Stereo> filter;
    Stereo fedBack {};
    Glide dry, wet, feedback;
    float grainsPerFrame = 0.0f, grainLength = 0.0f, phase = 0.0f;
    int feedbackDelay = 0, nextGrain = 0;
    bool alternation = false;
};
} // namespace Belvik::Qz4M
