#pragma once

#include "synthfx/core/StereoEffect.h"
#include "synthfx/dsp/Filters.h"
#include "synthfx/dsp/Ring.h"
#include "synthfx/lofi/Wear.h"

namespace Belvik::Qz4M
{
/** Adds the surface of a record while there is sound: pops, crackle, clicks, hiss, rumble and hum. */
class VinylNoise final : public StereoEffect
{
public:
    enum Slot
    {
        depthSlot,
        varySlot,
        crackleSlot,
        clickSlot,
        rateSlot,
        popSlot,
        rumbleSlot,
        hissSlot,
        toneSlot,
        stereoSlot,
        humSlot,
        envelopeSlot,
        releaseSlot,
        depthOffsetSlot
    };

    /** These keep the gate shut for a while against the thump of an effect in front that is being changed. */
    static constexpr uint32_t raiseGate = fourCC ("redu"), raiseGateFurther = fourCC ("red2");

    VinylNoise (qvDSP_Parent*, HostContext*);

    bool handleMessage (uint32_t code, void* data, int64_t size) override;

private:
    struct Gate
    {
        OnePole<float> inputLowCut, thresholdScale;
        RoundedEnvelope envelope;
        float opening = 0.0f;
        bool isOpen = false;
    };

    struct Pops
    {
        OnePole<float> pulse;
        int countdown = 0, secondAt = -1;
        bool isMuffled = false; ///< heard in rumble and crackle instead of directly
    };

    struct Clicks
    {
        Stereo level {};
        int countdown = 0, hold = 0;
    };

    /** What one frame needs of chance. */
    enum Draw
    {
        eventDraw,
        rumbleDraw,
        crackleDraw,
        leftHissDraw,
        rightHissDraw,
        clickDraw,
        drawCount
    };

    void reset() override;
    void apply (int slot, float v) override;
    void render (Block) override;
    void settle() override;

    float levelOf (int slot) const { return levels[slot]; }
    bool isCrackling() const { return density > 0.005f; }
    void setTone (bool reset, float tone);
    void wander();
    float followInput (Stereo x);
    void kickPop (float chance, float amount);
    float nextPop (float chance, float amount);
    Stereo nextCrackle (float chance, float source);
    void startClick (float chance, float amount);
    Stereo nextClick (float chance, float amount);
    float nextHum (float amount);
    Stereo nextNoise (float amount);

    Dice dice;
    RandomNoise random; ///< for each frame, so that the dice fall alike at every rate
    Gate gate;
    Pops pops;
    Clicks clicks;
    ControlClock depthClock, densityClock;
    SmoothedBiquad clickResonance, presence, lowShelf, highShelf;
    SmoothedBiquad sourceFilters; ///< the rumble's on the left, the crackle's on the right
    OnePole<Stereo> hissFilter, surfaceFilter;
    OnePole<float> depth, rumbleLowCut, humLowCut;
    Ring<float> crackleLine;
    float levels[depthOffsetSlot + 1] {};
    float setDepth = 0.0f, wantedDepth = 0.0f, baseLevel = 0.0f, following = 0.0f, release = 1.0f;
    int framesPerSlowFrame = 1; ///< as many last as long as one at 44.1 or 48 kHz, and hold less of the noise each
    float noiseLevel = 1.0f;
    float density = 0.0f, longestClickGap = 0.0f, humPhase = 0.0f;
    bool depthWasWritten = false;
};
} // namespace Belvik::Qz4M
