#pragma once

// Equalisers. At their defaults all pass the signal unchanged, but for the phase turn of the kill EQ's crossovers.

#include "common/SoftWay.h"
#include "synthfx/core/StereoEffect.h"
#include "synthfx/dsp/Filters.h"

namespace Belvik::Qz4M
{
/** Two cuts, two outer bands that are shelf, bell or cut, and three bells. */
class ParametricEQ final : public StereoEffect
{
public:
    enum Slot
    {
        outputSlot,
        lowCutSlot,
        highCutSlot,
        lowFreqSlot,
        lowGainSlot,
        lowQSlot,
        lowTypeSlot,
        firstMidSlot,
        highFreqSlot = 16,
        highGainSlot,
        highQSlot,
        highTypeSlot,
        lowOnSlot,
        firstMidOnSlot,
        highOnSlot = 24
    };

    ParametricEQ (qvDSP_Parent*, HostContext*);

    bool isTempoSynced (int64_t slot) override
    {
        return slot == lowGainSlot || slot == lowQSlot || slot == highGainSlot || slot == highQSlot;
    }

private:
    /** An outer band has two sections, for its 24 dB cut. */
    enum Section
    {
        lowCut,
        lowBand,
        firstMid = 3,
        highBand = 6,
        highCut = 8,
        sectionCount
    };

    void apply (int slot, float v) override;
    void render (Block) override;
    void setCut (SmoothedBiquad&, bool isLow, bool isActive, float frequency, float q);
    void setOuterBand (bool isLow);

    SmoothedBiquad sections[sectionCount];
    Glide output;
};

/** Bass and treble: the two shelves of a `ParametricEQ`. */
class Glorn final : public Qz4Effect
{
public:
    Glorn (qvDSP_Parent*, HostContext*);

    bool prepare (HostContext*) override;
    void setParameter (int64_t slot, float v) override;

    bool process (float* const* in, float* const* out, int64_t frames, uint64_t* flags, int64_t offset) override
    {
        return equaliser.process (in, out, frames, flags, offset);
    }

private:
    void passValuesOn();

    ParametricEQ equaliser;
};

/** Ten octave bands. */
class GraphicEQ final : public StereoEffect
{
public:
    GraphicEQ (qvDSP_Parent*, HostContext*);

private:
    static constexpr int bandCount = 10, outputSlot = bandCount;

    void apply (int slot, float v) override;
    void render (Block) override;

    SmoothedBiquad bands[bandCount];
    Glide output;
};

/** Bells on the first eight harmonics of a frequency, the odd and the even ones with a gain each. */
class HarmonicEQ final : public StereoEffect
{
public:
    HarmonicEQ (qvDSP_Parent*, HostContext*);

private:
    enum Slot
    {
        frequencySlot,
        oddSlot,
        evenSlot,
        qSlot
    };

    void apply (int slot, float v) override;
    void render (Block) override;

    SmoothedBiquad bells[8];
};

/** The isolator of a DJ mixer: three steep bands that can be taken out whole. */
class KillEQ final : public StereoEffect
{
public:
    KillEQ (qvDSP_Parent*, HostContext*);

private:
    enum Slot
    {
        firstKillSlot,
        firstLevelSlot = 3,
        lowFreqSlot = 6,
        highFreqSlot,
        fadeSlot,
        outputSlot
    };

    struct Band
    {
        float target = 1.0f;
        OnePole<float> gain;

        float next() { return gain.lowPass (target); }
    };

    void reset() override;
    void apply (int slot, float v) override;
    void settle() override;
    void render (Block) override;
    void tune();

    StereoCrossover lowSplit, highSplit, lowAligner;
    SoftWay<StereoCrossover::Tuning, 1> lowTuning, highTuning;
    Band bands[3];
    Glide output;
};

/** Low shelf, bell and high shelf. */
class ThreeBandEQ final : public StereoEffect
{
public:
    ThreeBandEQ (qvDSP_Parent*, HostContext*);

private:
    enum Slot
    {
        lowGainSlot,
        lowFreqSlot,
        midGainSlot,
        midFreqSlot,
        midQSlot,
        highGainSlot,
        highFreqSlot,
        outputSlot,
        monoModeSlot
    };

    void apply (int slot, float v) override;
    void render (Block) override;

    SmoothedBiquad bands[3];
    Glide output;
};
} // namespace Belvik::Qz4M
