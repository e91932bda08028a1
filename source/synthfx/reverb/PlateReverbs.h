#pragma once

// The plate reverb: plain, with an octave shifter, and with granular voices.

#include "synthfx/dsp/Ring.h"
#include "synthfx/reverb/PlateNetwork.h"
#include "synthfx/reverb/Reverb.h"

namespace Belvik::Qz4M
{
/** What the three have in common. A shimmer is a pitch-shifted copy of what goes into the plate. */
class PlateReverb : public StereoEffect
{
protected:
    enum Slot
    {
        preDelaySlot,
        preLowCutSlot,
        preHighCutSlot,
        diffusionSlot,
        decaySlot,
        dampingLowSlot,
        dampingHighSlot,
        shimmerMixSlot,
        shimmerModeSlot,
        shimmerFeedbackSlot,
        speedSlot,
        amountSlot,
        widthSlot,
        mixSlot,
        firstOwnSlot
    };

    using Rows = std::initializer_list<ParameterDescriptor>;

    /** Without shimmer rows the slots behind them move up. */
    PlateReverb (qvDSP_Parent*, HostContext*, Rows shimmerRows, Rows ownRows = {});

    void reset() override;
    void apply (int slot, float v) override;
    void settle() override { depth.snap(); }

    /** The two functions may change the plate's input and what enters its second half. */
    template <typename AtInput, typename InTank>
    void renderPlate (Block, AtInput&&, InTank&&);
    /** How much of the other side each side gets. */
    virtual float getCrossFeed (float width) const { return -bipolar (width); }

    bool isShimmerInTank() const { return isOn (shimmerModeSlot); }
    float getShimmerFeedback() const { return valueOf (shimmerFeedbackSlot) - 0.5f; }

    float outputGain = 0.25f;

private:
    const int missingSlots;
    Ring<float> preDelayLine;
    int preDelay = 0;
    PlateNetwork plate;
    Glide crossFeed, mix, depth;
};

class DattorroReverbSimplified final : public PlateReverb
{
public:
    DattorroReverbSimplified (qvDSP_Parent*, HostContext*);

private:
    void render (Block) override;
};

/** An octave up: four heads read at double speed, each silent as it passes the write head. */
class OctaveShifter
{
public:
    void prepare (float rate);
    float process (float x, float feedback);

private:
    Ring<float> line;
    QuadInt delays {};
    float gain = 0.0f;
};

class DattorroReverb final : public PlateReverb
{
public:
    DattorroReverb (qvDSP_Parent*, HostContext*);

    bool handleMessage (uint32_t code, void* data, int64_t size) override;

private:
    void reset() override;
    void render (Block) override;

    OctaveShifter shifter;
};

class ModReverb final : public PlateReverb
{
public:
    ModReverb (qvDSP_Parent*, HostContext*);

private:
    enum GrainSlot
    {
        lengthSlot = firstOwnSlot,
        pitchSlot,
        shapeSlot,
        skewSlot
    };

    /** A grain keeps the setting that it started with. */
    struct GrainSetting
    {
        float increment = 0.01f, speed = 2.0f, skew = 0.5f, shape = 1.7f;
        float longestWait = 0.0f; ///< in frames
    };

    /** Four grains as lanes. A phase below zero is one that waits for its start. */
    struct Grains
    {
        QuadInt delay;
        Quad part, drift, phase, increment, skew, shape;
    };

    /** Eight grains from anywhere in the last three quarters of a second. */
    class GranularVoice
    {
    public:
        void prepare (float rate, const GrainSetting&);
        float process (float x, float feedback, const GrainSetting&);

    private:
        void spawn (Grains&, int lane, const GrainSetting&) const;
        void replaceEnded (const GrainSetting&);
        Quad play (Grains&) const;

        Ring<float> line;
        std::array<Grains, 2> banks {};
    };

    void apply (int slot, float v) override;
    void settle() override;
    void render (Block) override;
    /** Unlike the other plates, this one is at its widest with the plain taps. */
    float getCrossFeed (float width) const override { return 1.0f - width; }

    GrainSetting grain;
    GranularVoice inputVoice, tankVoice;
};
} // namespace Belvik::Qz4M
