#pragma once

#include "synthfx/core/StereoEffect.h"
#include "synthfx/dsp/Filters.h"
#include "synthfx/pitch/AutoTuneVoice.h"
#include "synthfx/pitch/Tuning.h"

namespace Belvik::Qz4M
{
/** Pulls a single voice to the nearest note of a scale. */
class AutoTune final : public StereoEffect, public AutoTuneVoiceUser
{
public:
    AutoTune (qvDSP_Parent*, HostContext*);

    /** 'note' answers the name of the note being sung, 'tune' the correction as a float within a semitone. */
    const void* getData (uint32_t code, int64_t* size) override;
    float getTargetFrequency (int voiceId, bool voiced, float frequency, float periodMs) override;

private:
    enum Slot
    {
        retuneTimeSlot,
        detectionSlot,
        rangeSlot,
        keySlot,
        scaleSlot,
        referenceSlot
    };

    void reset() override;
    void apply (int slot, float v) override;
    void render (Block) override;
    int chooseNote (float sung) const;

    VoiceHistory history;
    AutoTuneVoice voice { 0, *this, history };
    SmoothedBiquad brightener;
    tuning::IntervalGlide correction;
    float lastChoice = 0.0f; ///< the correction aimed at, in semitones
    int noteIndex = -1;
    float tuneReading = 0.0f;
    Text noteText {};
};
} // namespace Belvik::Qz4M
