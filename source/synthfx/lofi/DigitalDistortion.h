#pragma once

#include "synthfx/core/StereoEffect.h"
#include "synthfx/dsp/Ring.h"
#include "synthfx/lofi/Wear.h"

namespace Belvik::Qz4M
{
/** A cheap digital path for one band of the input: glitches, a low rate and few bits. */
class DigitalDistortion final : public StereoEffect
{
public:
    enum Slot
    {
        depthSlot,
        varySlot,
        bitsSlot,
        rateSlot,
        glitchSlot,
        glitchLengthSlot,
        lowCutSlot,
        highCutSlot,
        smoothSlot,
        envelopeSlot,
        stereoSlot,
        depthOffsetSlot
    };

    DigitalDistortion (qvDSP_Parent*, HostContext*);

private:
    /** Plays a segment live, then repeats it. */
    struct Repeater
    {
        void reset (float rate);
        float process (float x);
        /** True when it has just gone back to the live signal. */
        bool advance();
        void jump (bool repeat);

        Ring<float> history;
        int segmentLength = 1, repeatCount = 0;
        int delay = 0, previousDelay = 0, framesPlayed = 0, repeatsPlayed = 0;
        float crossfade = 1.0f, crossfadeStep = 0.0f;
    };

    /** A setting, a draw near it, and the value that follows the draws. */
    struct Wandering
    {
        float setting = 0.0f, drawn = 0.0f, value = 0.0f;
        ControlClock clock;

        void set (float newSetting) { setting = drawn = newSetting; }
    };

    struct GlidingFilter : OnePole<Stereo>
    {
        float hertz = 0.0f, wantedHertz = 0.0f;
    };

    void reset() override;
    void apply (int slot, float v) override;
    void render (Block) override;
    void settle() override;
    void rest (int) override;

    void tick();
    void wander();
    Stereo glitch (Stereo x);
    Stereo sampleAndQuantise (Stereo x);
    float getWetAmount (Stereo x);

    Repeater repeaters[2];
    Dice dice;
    Wandering bits, holdRate, glitchLength;
    GlidingFilter lowCut, highCut, smoother;
    OnePole<Stereo> dcBlocker;
    RoundedEnvelope envelope;
    ControlClock clock;
    Glide depth;
    Stereo held {}, holdPlace {}; ///< in periods
    float holdStep = 1.0f, holdDistance = 0.0f, stepsPerUnit = 1.0f, stepSize = 1.0f, boost = 0.0f;
    bool sidesMayRealign = false;
};
} // namespace Belvik::Qz4M
