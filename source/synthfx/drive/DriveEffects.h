#pragma once

// Effects that bend the waveform, and the filters that are driven with it.

#include "synthfx/core/StereoEffect.h"
#include "synthfx/dsp/Filters.h"
#include "synthfx/dsp/Generators.h"

namespace Belvik::Qz4M
{
/** From a hard clip to the lopsided curve of a tube. */
class TubeDrive final : public StereoEffect
{
public:
    TubeDrive (qvDSP_Parent*, HostContext*);

private:
    enum Slot
    {
        driveSlot,
        headroomSlot,
        saturationSlot,
        outputSlot
    };

    void reset() override;
    void apply (int slot, float v) override;
    void render (Block) override;

    OnePole<Stereo> dcBlocker;
    Glide input, saturation, output;
};

/** Five curves between two filters and a tilt. */
class Distortion final : public StereoEffect
{
public:
    Distortion (qvDSP_Parent*, HostContext*);

private:
    enum Slot
    {
        modeSlot,
        driveSlot,
        biasSlot,
        lowCutSlot,
        highCutSlot,
        toneSlot,
        postCutSlot,
        outputSlot,
        mixSlot
    };

    void reset() override;
    void apply (int slot, float v) override;
    void settle() override;
    void render (Block) override;

    BandLimiter<Stereo> inputFilter;
    OnePole<Stereo> dcBlocker, toneSplit, postCut;
    Glide drive, bias, bass, treble, mix;
};

/** The logarithmic knee of a pair of diodes, into a resonant low-pass. */
class DiodeClip final : public StereoEffect
{
public:
    DiodeClip (qvDSP_Parent*, HostContext*);

private:
    enum Slot
    {
        driveSlot,
        thresholdSlot,
        hardnessSlot,
        symmetrySlot,
        cutoffSlot,
        resonanceSlot,
        outputSlot,
        mixSlot
    };

    void reset() override;
    void apply (int slot, float v) override;
    void render (Block) override;
    float conduct (float x) const;

    MultiPoleFilter filter;
    ControlClock clock;
    Glide drive, positiveThreshold, negativeThreshold, softness, output, mix;
    float cutoff = 1.0f, resonance = 0.0f;
};

/** Adds saturated bass and treble. */
class Enhancer final : public StereoEffect
{
public:
    Enhancer (qvDSP_Parent*, HostContext*);

private:
    enum Slot
    {
        lowFreqSlot,
        lowAmountSlot,
        highFreqSlot,
        highAmountSlot,
        harmonicsSlot,
        outputSlot,
        mixSlot
    };

    void reset() override;
    void apply (int slot, float v) override;
    void render (Block) override;

    OnePole<Stereo> lowSplit, highSplit;
    Glide lowAmount, highAmount, harmonics, output, mix;
};

/** Lowers rate and word length, moved by an LFO and an envelope. */
class Decimator final : public StereoEffect
{
public:
    Decimator (qvDSP_Parent*, HostContext*);

    void contextChanged (int32_t, double = 0.0) override { reapply (lfoRateSlot); }
    bool isTempoSynced (int64_t slot) override { return slot == lfoRateSlot; }

private:
    enum Slot
    {
        rateSlot,
        bitsSlot,
        jitterSlot,
        preFilterSlot,
        postFilterSlot,
        cutoffSlot,
        resonanceSlot,
        lfoWaveSlot,
        lfoSyncSlot,
        lfoRateSlot,
        lfoToRateSlot,
        lfoToCutoffSlot,
        envToRateSlot,
        envReleaseSlot,
        outputSlot,
        mixSlot,
        lfoStereoSlot
    };

    struct Channel
    {
        OnePole<float> preFilter;
        MultiPoleFilter postFilter;
        float holdPhase = 1.0f, held = 0.0f;
    };

    void reset() override;
    void apply (int slot, float v) override;
    void render (Block) override;
    float decimate (Channel&, float x, float lfoValue, bool retune);

    Channel channels[2];
    RandomNoise random;
    TempoLfo lfo;
    Follower envelope;
    ControlClock clock;
    Glide output, mix;
    float holdStep = 1.0f, levels = 1.0f, cutoff = 0.0f;
};

/** A fuzz and a wah in either order; the wah follows a synced LFO or the envelope. */
class FuzzWah final : public StereoEffect
{
public:
    FuzzWah (qvDSP_Parent*, HostContext*);

    void contextChanged (int32_t, double = 0.0) override { reapply (modRateSlot); }
    bool isTempoSynced (int64_t slot) override { return slot == modRateSlot; }

private:
    enum Slot
    {
        fuzzOnSlot,
        fuzzSlot,
        toneSlot,
        biasSlot,
        fuzzLevelSlot,
        wahOnSlot,
        wahFirstSlot,
        wahSlot,
        wahLowSlot,
        wahHighSlot,
        wahQSlot,
        modOnSlot,
        modDepthSlot,
        envGainSlot,
        envAttackSlot,
        modModeSlot,
        modRateSlot,
        mixSlot
    };

    void reset() override;
    void apply (int slot, float v) override;
    void render (Block) override;
    void movePedal (Stereo x);
    Stereo fuzz (Stereo x);
    Stereo wah (Stereo x);

    OnePole<Stereo> dcBlocker, tone;
    MultiPoleFilter filter;
    TempoLfo lfo;
    Follower envelope;
    OnePole<float> pedal;
    ControlClock clock;
    Glide drive, level, mix;
    float envelopeGain = 1.0f, lowestCutoff = 0.0f, sweepRatio = 1.0f;
};

/** A saturating synthesizer filter that runs at twice the rate. */
class VintageFilter final : public StereoEffect
{
public:
    VintageFilter (qvDSP_Parent*, HostContext*);

    void contextChanged (int32_t, double = 0.0) override { reapply (lfoRateSlot); }
    bool isTempoSynced (int64_t slot) override { return slot == lfoRateSlot; }

private:
    enum Slot
    {
        modeSlot,
        cutoffSlot,
        resonanceSlot,
        fatSlot,
        envDepthSlot,
        attackSlot,
        releaseSlot,
        lfoDepthSlot,
        lfoRateSlot,
        lfoSyncSlot,
        outputSlot
    };

    void reset() override;
    void apply (int slot, float v) override;
    void render (Block) override;
    void retune();
    Stereo step (Stereo x);

    MultiPoleFilter filter;
    VintageFilterStage decimators[2];
    TempoLfo lfo;
    Follower envelope;
    ControlClock clock;
    Glide fat, output;
    Stereo previous {};
    float hertz = 0.0f, drive = 1.0f, makeUp = 1.0f;
    bool isSteep = false;
};

/** A worn record: saturation, dull treble, and hiss, crackle and pops while the music plays. */
class Vinyl final : public StereoEffect
{
public:
    Vinyl (qvDSP_Parent*, HostContext*);

private:
    enum Slot
    {
        driveSlot,
        freqSlot,
        resoSlot,
        saturationSlot,
        wideSlot,
        noiseLevelSlot,
        densitySlot,
        toneSlot,
        popsSlot,
        holdSlot,
        releaseSlot
    };

    void reset() override;
    void apply (int slot, float v) override;
    void render (Block) override;
    float nextGate (float level);
    Stereo nextNoise();

    MultiPoleFilter filter;
    RandomNoise random, hiss;
    OnePole<Stereo> tone;
    ControlClock clock;
    ControlClock scratchClock; ///< ticks at 44.1 or 48 kHz, so that all rates have the same pops and crackles
    Glide drive, saturation, makeUp, width, noiseLevel;
    Follower gate;
    float cutoff = 0.0f, crackleChance = 0.0f, popChance = 0.0f, pop = 0.0f;
    float perFrame = 1.0f; ///< shorter frames hold less of a sound: by this much at a high rate
    float hissLevel = 0.0f;
    int holdFrames = 0, holdRemaining = 0;
};

/** Two preamp stages, a tone stack, a sagging power stage and a cabinet. */
class alignas (32) AmpSimulator final : public StereoEffect
{
public:
    AmpSimulator (qvDSP_Parent*, HostContext*);

private:
    enum Slot
    {
        driveSlot,
        bassSlot,
        middleSlot,
        trebleSlot,
        presenceSlot,
        masterSlot,
        sagSlot,
        brightSlot,
        cabinetSlot,
        outputSlot,
        mixSlot,
        inputCutSlot,
        brightFreqSlot,
        biasSlot,
        secondStageSlot,
        bassFreqSlot,
        middleFreqSlot,
        middleQSlot,
        trebleFreqSlot,
        presenceFreqSlot,
        cabinetLowSlot,
        cabinetHighSlot,
        sagTimeSlot
    };

    void reset() override;
    void apply (int slot, float v) override;
    void render (Block) override;
    Stereo preamplify (Stereo x);
    Stereo amplify (Stereo x);

    OnePole<Stereo> inputCut, brightSplit, coupling;
    SmoothedBiquad toneStack[3], presence, cabinet[2];
    OnePole<float> load;
    Glide bright, drive, secondStage, master, cabinetShare, output, mix;
};
} // namespace Belvik::Qz4M
