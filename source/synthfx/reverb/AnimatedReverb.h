#pragma once

#include "synthfx/core/TimeTypes.h"
#include "synthfx/dynamics/Compressor.h"
#include "synthfx/reverb/AnimatedReverbNetwork.h"
#include "synthfx/reverb/AnimatedReverbSections.h"

namespace Belvik::Qz4M
{
/** A reverb that moves in rhythm: pitch, network, pre-delay, tone, animation, compressor, and a delay at any of five
    points between them.
*/
class AnimatedReverb final : public StereoEffect
{
public:
    using qvParameterTypeCompAttack = qvParameterTypeCompAttackSM;
    using qvParameterTypeCompRelease = qvParameterTypeCompReleaseSM;

    AnimatedReverb (qvDSP_Parent*, HostContext*);

    /** One float each: 'omtl' and 'omtr' the output levels, 'plck' the strength of onsets, 'trig' their lamp. */
    const void* getData (uint32_t code, int64_t* size) override;
    bool prepare (HostContext* newContext) override;
    void contextChanged (int32_t, double = 0.0) override { updateDelayTime(); }
    bool isTempoSynced (int64_t slot) override;

private:
    enum Slot
    {
        pitchOnSlot,
        pitchAlgorithmSlot,
        pitchModeSlot,
        pitchDepthSlot,
        spaceModeSlot,
        spaceDampSlot,
        spaceTimeSlot,
        preDelaySlot,
        lowSlot,
        highSlot,
        highPassSlot,
        lowPassSlot,
        modOnSlot,
        modRateSlot,
        modDepthSlot,
        modStagesSlot,
        delayOnSlot,
        delayTimeSlot,
        delayFeedbackSlot,
        delayMixSlot,
        delaySyncSlot,
        delayRoutingSlot,
        delayCrossSlot,
        animationOnSlot,
        animationModeSlot,
        animationInvertSlot,
        animationRateSlot,
        animationSyncSlot,
        animationDepthSlot,
        colourSlot,
        balanceSlot,
        smoothSlot,
        lfoOnSlot,
        lfoTargetSlot,
        lfoTarget2Slot,
        lfoDepthSlot,
        lfoDepth2Slot,
        lfoInvertSlot,
        lfoInvert2Slot,
        lfoRateSlot,
        lfoSyncSlot,
        lfoModeSlot,
        lfoThresholdSlot,
        compOnSlot,
        compAttackSlot,
        compReleaseSlot,
        compDepthSlot,
        compRoutingSlot,
        mixSlot,
        widthSlot,
        outputSlot
    };

    enum class DelayPoint
    {
        dry,
        pitched,
        reverb,
        animated,
        mix
    };
    enum class CompressorPoint
    {
        mix,
        sidechain,
        reverb
    };
    enum class LfoMode
    {
        free,
        synced,
        triggered,
        envelope
    };
    enum class LfoTarget
    {
        pitchDepth,
        modRate,
        modDepth,
        animationDepth,
        balance,
        animationRate
    };

    void reset() override;
    void apply (int slot, float v) override;
    void settle() override;
    void render (Block) override;
    bool isBusy() const override { return ! network.isSettled(); }
    void rest (int) override;

    bool isSet (int switchSlot) const { return valueOf (switchSlot) > 0.5f; }
    float switched (int switchSlot, int slot) const { return isSet (switchSlot) ? valueOf (slot) : 0.0f; }
    void updateSpace();
    void updateDelay();
    void updateDelayTime();
    template <typename Point>
    bool place (Point&, LinearRamp& presence, int routingSlot);
    void placeDelay();
    void updateAnimation();
    void updateCompressor();
    float getMakeUpFor (float driveDecibels) const;
    void holdMakeUpBack (int frames);

    LfoMode getLfoMode() const { return LfoMode (indexOf (lfoModeSlot)); }
    double getLfoCycleBeats() const;
    float getLfoValue() const;
    float modulate (LfoTarget, int switchSlot, float base) const;
    void applyModulation();
    void advanceLfo (int frames);

    void feedNetwork (Block);
    Stereo echoAt (DelayPoint, Stereo x);
    float nextDrive();
    Stereo duck (Stereo x, Stereo key);
    Stereo finishFrame (Stereo input, Stereo reverb, Stereo earlyEchoes);

    animated::PitchSection pitch;
    AnimatedReverbNetwork network;
    CrossfadeDelay<Stereo> preDelay;
    animated::ToneSection tone;
    animated::Animation animation;
    animated::Echo echo;
    DelayPoint delayPoint = DelayPoint::reverb;
    std::vector<Stereo> work, echoReturns;

    animated::TriggerDetector trigger;
    double lfoPhase = 0.0;
    bool lfoIsTriggered = false;

    Compressor compressor;
    CompressorPoint compressorPoint = CompressorPoint::mix;
    LinearRamp compressorPresence { 1.0f };
    Follower limiter;

    Glide compressorDrive; ///< raises the key to the threshold, which stays at full scale; the make-up balances it
    Glide makeUp, mix, width, output;
    PeakMeter leftMeter, rightMeter;
    float reading = 0.0f;
};
} // namespace Belvik::Qz4M
