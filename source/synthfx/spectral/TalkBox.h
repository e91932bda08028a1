#pragma once

#include "synthfx/core/StereoEffect.h"
#include "synthfx/dsp/Generators.h"
#include "synthfx/dsp/Spectral.h"
#include "synthfx/spectral/Vowels.h"

namespace Belvik::Qz4M
{
/** Sends the sound through a mouth, whose vowel follows a knob, an LFO and the level of the input. */
class TalkBox final : public StereoEffect
{
public:
    TalkBox (qvDSP_Parent*, HostContext*);

    /** Code 12 asks for the place of the present vowel, one float from 0 to 1. */
    const void* getData (uint32_t code, int64_t* size) override;
    void contextChanged (int32_t, double = 0.0) override { reapply (rateSlot); }
    bool isTempoSynced (int64_t slot) override { return slot == rateSlot; }

private:
    enum Slot
    {
        vowelSlot,
        formantSlot,
        syncSlot,
        rateSlot,
        waveSlot,
        lfoDepthSlot,
        thresholdSlot,
        attackSlot,
        releaseSlot,
        envelopeDepthSlot,
        mixSlot
    };
    enum Wave
    {
        sine,
        triangle,
        saw,
        pulse,
        sampleAndHold,
        random
    };

    void reset() override;
    void apply (int slot, float v) override;
    void settle() override;
    void render (Block) override;
    void rest (int frames) override;

    void lockLfo();
    float nextLfoValue();
    void followInput();
    void moveMouth();

    Vowel mouth {};
    StereoLattice tract;
    NoiseLcg16 dither;
    ControlClock clock;
    Glide mix;
    float place = 0.0f, stretch = 1.0f;
    float threshold = 0.0f, attack = 0.0f, release = 0.0f, inputPeak = 0.0f, envelopeOffset = 0.0f;
    float phase = 0.0f, increment = 0.0f, drawn = 0.0f, previousDrawn = 0.0f;
    int wave = sine;
};
} // namespace Belvik::Qz4M
