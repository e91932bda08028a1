#pragma once

// Gates, limiters and other effects that ride the level.

#include "synthfx/core/StereoEffect.h"
#include "synthfx/dsp/CrossfadeDelay.h"
#include "synthfx/dsp/Filters.h"
#include "synthfx/dsp/Generators.h"

namespace Belvik::Qz4M
{
/** Compresses three bands above -30 dB, each by its own amount. */
class Dyn3Compressor final : public StereoEffect
{
public:
    Dyn3Compressor (qvDSP_Parent*, HostContext*);

private:
    enum Slot
    {
        lowSlot,
        midSlot,
        highSlot,
        lowFreqSlot,
        highFreqSlot,
        releaseSlot,
        outputSlot
    };

    void reset() override;
    void apply (int slot, float v) override;
    void render (Block) override;
    Stereo compress (Slot band, Stereo x);

    BandSplitter<Stereo> splitter;
    Follower envelopes[3];
    Glide amounts[3], output;
};

/** Turns the treble down while it exceeds a threshold. */
class DeEsser final : public StereoEffect
{
public:
    DeEsser (qvDSP_Parent*, HostContext*);

private:
    enum Slot
    {
        frequencySlot,
        thresholdSlot,
        reductionSlot,
        releaseSlot
    };

    void reset() override;
    void apply (int slot, float v) override;
    void render (Block) override;

    OnePole<Stereo> split;
    Follower envelope;
    float threshold = 1.0f, lowestGain = 1.0f;
};

/** Makes quiet passages quieter. */
class Expander final : public StereoEffect
{
public:
    Expander (qvDSP_Parent*, HostContext*);

private:
    enum Slot
    {
        thresholdSlot,
        ratioSlot,
        attackSlot,
        releaseSlot,
        rangeSlot,
        outputSlot
    };

    void reset() override;
    void apply (int slot, float v) override;
    void render (Block) override;

    Follower envelope, gain;
    Glide output;
    float threshold = 1.0f, exponent = 0.0f, lowestGain = 1.0f;
};

/** A gate with hold time, hysteresis and a filtered key. */
class Gate : public StereoEffect
{
public:
    Gate (qvDSP_Parent* parent, HostContext* hostContext) : Gate (parent, hostContext, true) {}

protected:
    Gate (qvDSP_Parent*, HostContext*, bool withHysteresisSlot);

private:
    enum Slot
    {
        thresholdSlot,
        hysteresisSlot,
        attackSlot,
        holdSlot,
        releaseSlot,
        rangeSlot,
        keyLowCutSlot,
        keyHighCutSlot
    };

    void reset() override;
    void apply (int slot, float v) override;
    void render (Block) override;
    void settle() override { gain.state = closedGain; }

    const bool hasHysteresisSlot;
    BandLimiter<Stereo> keyFilter;
    Follower envelope, gain;
    float openLevel = 1.0f, closeLevel = 1.0f, closedGain = 0.0f;
    int holdFrames = 0, holdRemaining = 0;
    bool isOpen = false;
};

/** A `Gate` whose hysteresis is fixed at 3 dB. */
class NoiseGate final : public Gate
{
public:
    NoiseGate (qvDSP_Parent* parent, HostContext* hostContext) : Gate (parent, hostContext, false) {}
};

/** A look-ahead limiter that raises its threshold to the ceiling. */
class Maximizer final : public StereoEffect
{
public:
    Maximizer (qvDSP_Parent*, HostContext*);

private:
    enum Slot
    {
        thresholdSlot,
        ceilingSlot,
        releaseSlot,
        lookAheadSlot,
        softClipSlot,
        makeUpSlot
    };

    void reset() override;
    void apply (int slot, float v) override;
    void settle() override { line.snap(); }
    void render (Block) override;
    float nextGain (float level);

    CrossfadeDelay<Stereo> line;
    Glide input, output, ceiling, softClip;
    Follower heldPeak, gain;
    int lookAhead = 0, holdRemaining = 0;
};

/** Keeps every sample within full scale, without latency. It cannot look ahead: until its attack has brought the level
    down, it clips. */
class SafetyLimiter final : public StereoEffect
{
public:
    SafetyLimiter (qvDSP_Parent*, HostContext*);

private:
    enum Slot
    {
        attackSlot,
        releaseSlot
    };

    void reset() override { clear (level, heldPeak); }
    void apply (int slot, float v) override;
    void render (Block) override;

    Follower level;
    float heldPeak = 0.0f, releaseDecay = 0.0f;
};

/** Ducks the signal on the beat, as a compressor keyed by a kick drum would. */
class Pumper final : public StereoEffect
{
public:
    Pumper (qvDSP_Parent*, HostContext*);

    void contextChanged (int32_t, double = 0.0) override { reapply (rateSlot); }

private:
    enum Slot
    {
        rateSlot,
        depthSlot,
        attackSlot,
        holdSlot,
        releaseSlot,
        curveSlot,
        phaseSlot
    };

    void reset() override;
    void apply (int slot, float v) override;
    void render (Block) override;
    float getDuck (float phase) const;

    TempoLfo lfo;
    OnePole<float> gain;
    float attack = 0.0f, hold = 0.0f, release = 1.0f, curve = 1.0f; // the times are shares of a cycle
};

/** Raises or lowers attacks and sustain, whatever their level. */
class Transient final : public StereoEffect
{
public:
    Transient (qvDSP_Parent*, HostContext*);

private:
    enum Slot
    {
        attackSlot,
        attackShapeSlot,
        sustainSlot,
        outputSlot,
        limitSlot,
        fastEnvSlot,
        slowEnvSlot,
        smoothSlot,
        highPassFreqSlot,
        curveSlot,
        highPassOnSlot
    };

    struct Shape
    {
        float decibels = 0.0f, exponent = 1.0f;
    };

    void reset() override;
    void apply (int slot, float v) override;
    void render (Block) override;

    MultiPoleFilter keyFilter;
    Follower fast, slow;
    OnePole<float> decibels;
    Shape attack, sustain;
    Glide output;
};
} // namespace Belvik::Qz4M
