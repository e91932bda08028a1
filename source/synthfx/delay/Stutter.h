#pragma once

#include "synthfx/core/StereoEffect.h"
#include "synthfx/dsp/Followers.h"
#include "synthfx/dsp/LongRing.h"

namespace Belvik::Qz4M
{
/** A beat repeat: the first step of each interval passes live, and the other steps play it again. */
class Stutter final : public StereoEffect
{
public:
    Stutter (qvDSP_Parent*, HostContext*);

    void contextChanged (int32_t, double = 0.0) override { timingIsStale = true; }
    bool isTempoSynced (int64_t slot) override { return slot == intervalSlot; }

private:
    enum Slot
    {
        intervalSlot,
        syncSlot,
        stepsSlot,
        panSlot,
        lengthSlot,
        pitchSlot,
        freezeSlot,
        decaySlot,
        freezeVolumeSlot,
        mixSlot
    };

    /** Plays one step. */
    struct Voice
    {
        float delay = 0.0f;
        float speedUp = 0.0f; ///< playback speed less 1
        float gate = 1.0f, decay = 1.0f, volume = 1.0f, fade = 1.0f, fadeStep = 0.0f;
        Stereo pan = both (1.0f);
        bool isFrozen = false, isDone = false;
    };

    void reset() override;
    void apply (int slot, float v) override;
    void render (Block) override;
    void settle() override { recalculate (0); }

    bool isSynced() const { return valueOf (syncSlot) > 0.5f; }
    bool followsGrid() const;
    void recalculate (int frame);
    void retireVoice();
    void startInterval (int frame);
    void startStep();
    void launchVoice();
    Stereo play (Voice&);
    Stereo nextRepeat (Stereo x, int frame);

    LongRing<Stereo> liveLine, frozenLine;
    Voice voice, oldVoice;
    OnePole<Stereo> bass[2];
    Glide dry, wet;
    float interval = 0.0f, step = 0.0f, fadeLength = 1.0f, gateClosesAt = 0.0f, gateStep = 0.0f; // in frames
    float framesToInterval = 0.0f, framesToStep = 0.0f, crossfade = 1.0f, decayPerStep = 1.0f, speedUpPerStep = 0.0f;
    int stepNumber = 0;
    bool timingIsStale = true;
};
} // namespace Belvik::Qz4M
