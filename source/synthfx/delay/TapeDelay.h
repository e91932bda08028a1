#pragma once

#include "synthfx/core/StereoEffect.h"
#include "synthfx/dsp/Filters.h"
#include "synthfx/dsp/Generators.h"
#include "synthfx/dsp/LongRing.h"

namespace Belvik::Qz4M
{
/** A mono tape loop of variable speed, with saturation, wow and flutter, under four playback heads. */
class TapeDelay final : public StereoEffect
{
public:
    /** With `decibelMix` a head's Mix is a fader in dB, without it a percentage. */
    TapeDelay (qvDSP_Parent*, HostContext*, bool decibelMix);

    bool handleMessage (uint32_t code, void* data, int64_t size) override;
    /** Asked with the number of the preset slot, answers that preset's values for the slots of the heads. */
    const void* getData (uint32_t code, int64_t* size) override;
    void contextChanged (int32_t flags, double value = 0.0) override;
    bool isTempoSynced (int64_t slot) override { return slot == timeSlot; }

private:
    enum Slot
    {
        syncSlot,
        timeSlot,
        speedSlot,
        inputSlot,
        outputSlot,
        feedbackSlot,
        lowCutSlot,
        highCutSlot,
        flutterRateSlot,
        flutterSlot,
        wowRateSlot,
        wowSlot,
        mixSlot,
        firstHeadSlot,
        presetSlot = 33
    };
    enum SlotOfHead
    {
        headOn,
        headDelay,
        headMix,
        headPan,
        headFeedback,
        slotsPerHead
    };

    static constexpr int headCount = 4;

    struct Head
    {
        Glide level, pan, feedback;
        double distance = 0.0, wantedDistance = 0.0, distanceStep = 0.0; // in tape samples
    };

    static int slotOf (int head, SlotOfHead which) { return firstHeadSlot + head * slotsPerHead + which; }

    void reset() override;
    void apply (int slot, float v) override;
    void render (Block) override;
    void settle() override;
    bool isBusy() const override { return speed.target == 0.0f; }
    void rest (int) override { settle(); }

    void updateDistances();
    void updateLevels();
    void updateFeedback();
    void beginControlPeriod (int frames);
    Stereo playBack (float& fedBack);
    float nextTapeSpeed();
    void record (float x, float tapeSpeed);

    const bool mixIsInDecibels;
    LongRing<float> tape;
    Head heads[headCount];
    Glide speed, input, dry;
    StereoCrossover outputFilter;
    AllpassCrossover recordFilter, feedbackFilter;
    OnePole<Stereo> outputLowCut;
    OnePole<float> recordLowCut, flutter;
    RandomNoise random;
    float tapeRate = 44100.0f; ///< tape samples per second at full speed
    float tapePosition = 0.0f; ///< how far the next tape sample still lies ahead of the record head
    float lastRecorded = 0.0f, highCutFactor = 0.0f, cutoff = -1.0f;
    float flutterDepth = 0.0f, wowDepth = 0.0f, wowPhase = 0.0f, wowIncrement = 0.0f;
};
} // namespace Belvik::Qz4M
