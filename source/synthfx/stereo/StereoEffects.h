#pragma once

// Effects that place the signal between the speakers.

#include "synthfx/core/StereoEffect.h"
#include "synthfx/dsp/CrossfadeDelay.h"
#include "synthfx/dsp/Followers.h"

namespace Belvik::Qz4M
{
/** Level, pan and polarity for each of the two inputs. */
class StereoPanTrim final : public StereoEffect
{
public:
    StereoPanTrim (qvDSP_Parent*, HostContext*);

private:
    enum SlotOfInput
    {
        levelSlot,
        panSlot,
        leftPhaseSlot,
        rightPhaseSlot,
        slotsPerInput
    };

    void apply (int slot, float v) override;
    void render (Block) override;

    Glide gains[2][2]; // by input, then by output
};

/** Scales the side signal in three bands, and widens a mono one with a delayed copy. */
class StereoWidth final : public StereoEffect
{
public:
    StereoWidth (qvDSP_Parent*, HostContext*);

private:
    enum Slot
    {
        widthSlot,
        lowSlot,
        midSlot,
        highSlot,
        delaySlot,
        levelTrimSlot,
        panTrimSlot
    };

    void reset() override;
    void apply (int slot, float v) override;
    void settle() override { line.snap(); }
    void render (Block) override;

    BandSplitter<float> splitter;
    CrossfadeDelay<float> line;
    Glide lowGain, midGain, highGain, delayGain, leftGain, rightGain;
};
} // namespace Belvik::Qz4M
