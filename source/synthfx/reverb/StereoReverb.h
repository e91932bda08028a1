/*
 * Joins an early section and a late tail into one send effect, and wraps that effect in a smaller
 * one with six knobs. The smaller one holds the reverb as a member and reaches it only through its
 * public parameter, prepare and process calls.
 */
#pragma once

#include "synthfx/core/TimeTypes.h"
#include "synthfx/dsp/Filters.h"
#include "synthfx/dsp/Generators.h"
#include "synthfx/reverb/Reverb.h"
#include "synthfx/reverb/StereoReverbEarly.h"
#include "synthfx/reverb/StereoReverbTail.h"

namespace Belvik::Qz4M
{
/** Rooms and halls: early reflections, and a tail that decays in three bands. */
class StereoReverb final : public SendReverb
{
public:
    using qvParameterTypeDecayTime = qvParameterTypeReverbDecay;

    // These numbers are the parameter indices that the simplified effect passes to setParameter(),
    // so inserting a slot shifts those after it and the table must follow.
    enum Slot
    {
        lowCutSlot,
        preDelaySlot,
        balanceSlot,
        sizeSlot,
        timeSlot,
        timeHighSlot,
        freqHighSlot,
        highCutSlot,
        mixSlot,
        inWidthSlot,
        typeSlot,
        lengthSlot,
        reverbDelaySlot,
        densitySlot,
        ambienceSlot,
        timeLowSlot,
        freqLowSlot,
        outWidthSlot
    };

    static constexpr uint32_t clearMessage = 19;

    StereoReverb (qvDSP_Parent*, HostContext*);

    bool handleMessage (uint32_t code, void* data, int64_t size) override;

private:
    /** Mono at 0, untouched at 0.5, wider than life at 1. */
    struct Width
    {
        void set (float v);
        // Steps both glides, so it must run exactly once per frame.
        Stereo process (Stereo x) { return straight.next() * x + crossed.next() * swapped (x); }

        Glide straight, crossed;
    };

    void reset() override;
    void apply (int slot, float v) override;
    void settle() override;
    void render (Block) override;
    // True from the request of a fade until it has opened again.
    bool isBusy() const override { return ! early.isSettled() || ! tail.isSettled(); }
    // Turns hertz into a share of half the sample rate: 12 kHz at 48 kHz gives 0.5.
    float nyquistShareOf (int slot) const { return 2.0f * displayOf (slot) * inverseSampleRate; }

    StereoReverbEarly early;
    StereoReverbTail tail;
    MultiPoleFilter lowCut;
    BilinearPole<Stereo> highCut;
    // In cycles per sample; 0 means that the filter has not cut since the last reset.
    float bassCutoff = 0.0f;
    Width inputWidth, outputWidth;
    Glide dry, wet, earlyGain, tailGain;
};

/** Four knobs of the room reverb, and presets for the rest. */
class StereoReverbSimplified final : public Qz4Effect
{
public:
    StereoReverbSimplified (qvDSP_Parent*, HostContext*);

    bool prepare (HostContext* newContext) override;
    bool process (float* const* in, float* const* out, int64_t frames, uint64_t* flags, int64_t offset) override;
    void setParameter (int64_t slot, float v) override;
    float getParameter (int64_t slot) override;
    ParameterDescriptor* getDescriptor (int64_t slot) override;

private:
    enum Slot
    {
        // Must equal the number of forwarded slots, because isForwarded() lets every lower slot
        // index that array.
        modeSlot = 4,
        setupSlot
    };

    static bool isForwarded (int64_t slot) { return slot >= 0 && slot < modeSlot; }
    void selectPreset (int newMode, int newSetup);

    StereoReverb reverb;
    int mode = -1; ///< none until the slot is written
    int setup = 0;
};
} // namespace Belvik::Qz4M
