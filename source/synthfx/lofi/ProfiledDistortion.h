#pragma once

#include "synthfx/core/StereoEffect.h"
#include "synthfx/lofi/TubeStage.h"
#include "synthfx/lofi/Wear.h"

namespace Belvik::Qz4M
{
/** Three shaping stages on one band of the input, set up by one of nine models. */
class ProfiledDistortion final : public StereoEffect
{
public:
    enum Slot
    {
        depthSlot,
        varySlot,
        modelSlot,
        mixSlot,
        lowCutSlot,
        highCutSlot,
        smoothSlot,
        depthOffsetSlot,
        firstStageSlot,
        preLowShelfSlot = 33,
        preHighShelfSlot = 36,
        postLowShelfSlot = 39,
        postHighShelfSlot = 42,
        lastThresholdSlot = 45,
        curveSlot,
        sidesDifferSlot,
        shelfLinkSlot,
        differenceSlot,
        outputSlot = 55,
        dcSlot,
        stageQSlot,
        bassFrequencySlot,
        bassGainSlot,
        leakSlot,
        oversampleSlot
    };

    ProfiledDistortion (qvDSP_Parent*, HostContext*);

private:
    enum SlotOfStage
    {
        stageOn,
        stageDrive,
        stageSoftness,
        stageBias,
        stageCompensation,
        stageLowPass,
        stageVolume,
        stageThreshold,
        slotsPerStage = 9
    };
    enum SlotOfShelf
    {
        shelfFrequency,
        shelfGain,
        shelfQ
    };

    /** A new model is loaded while only the dry signal is heard. */
    enum class Fade
    {
        idle,
        out,
        dry,
        in
    };

    static constexpr int lastStage = 2;

    static int slotOf (int stage, SlotOfStage which) { return firstStageSlot + stage * slotsPerStage + which; }

    struct SplitFilter
    {
        SmoothedBiquad biquad;
        float hertz = 0.0f, wantedHertz = 0.0f;
    };

    /** Adds a square wave that follows the level of the bass. */
    struct Diodes
    {
        SmoothedBiquad lowCut;
        OnePole<Stereo> bass, outputLowCut, outputHighCut;
        Stereo envelope {}, envelopeCoefficients {};
    };

    void reset() override;
    void apply (int slot, float v) override;
    void render (Block) override;
    void settle() override;
    bool isBusy() const override { return fade != Fade::idle; }
    void rest (int) override;

    float qualityOf (int slot) const { return std::max (valueOf (slot), 0.01f); }
    void loadModel();
    void readStage (int index, bool reset);
    void readInternalSlots (bool reset);
    void followDrive (bool reset);
    void designSplit (bool reset);
    void tick();
    void followModel();
    float nextFadeGain();

    void runDiodes (FrameRun&);
    void runGroove (FrameRun&);
    void runLastStage (FrameRun&);
    void renderRun (Block, int start, int length);

    Dice dice;
    TubeStage stages[lastStage + 1];
    SplitFilter lowCut, highCut;
    SmoothedBiquad preLowShelf, preHighShelf, postLowShelf, postHighShelf;
    Diodes diodes;
    OnePole<Stereo> bass, smoother;

    int tickLength = 1, framesToTick = 0, framesToWander = 0;
    Glide drive, lowCutBypass, smoothing, mix;
    float slowDrive = 0.0f; ///< follows the wandering drive at the control rate, and sets gains and filters
    float wanderFactor = 1.0f, outputGain = 1.0f, bassGain = 0.0f;
    float fadeGain = 0.0f, fadeStep = 0.0f;
    Fade fade = Fade::idle;
    int model = 0, dryBlocks = 0;
    bool isStale = false, mayOversample = true;
};
} // namespace Belvik::Qz4M
