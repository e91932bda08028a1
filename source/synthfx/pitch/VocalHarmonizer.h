/*
 * Declares an effect that adds harmonies to a sung line, with its parameter slots and the state of
 * its singers and equaliser bands. The singers' voices read one history owned by the effect and
 * call back into it for their target pitch, so they depend on the effect staying where it is.
 * Parameter changes set targets in singers and bands, and rendering moves towards them.
 */
#pragma once

#include "synthfx/core/StereoEffect.h"
#include "synthfx/dsp/CrossfadeDelay.h"
#include "synthfx/dsp/Filters.h"
#include "synthfx/dsp/Generators.h"
#include "synthfx/pitch/AutoTuneVoice.h"
#include "synthfx/pitch/CurrentOrLastTriad.h"
#include "synthfx/pitch/Tuning.h"

namespace Belvik::Qz4M
{
/** Adds four harmony voices to a single one. */
class VocalHarmonizer final : public StereoEffect, public AutoTuneVoiceUser
{
public:
    VocalHarmonizer (qvDSP_Parent*, HostContext*);

    /** 'gTxt' answers the chord played by MIDI, 'tune' how far the last voice is from its interval as a float. */
    const void* getData (uint32_t code, int64_t* size) override;
    bool handleMidiEvent (const uint8_t* message) override;
    void contextChanged (int32_t flags, double value = 0.0) override;
    bool isTempoSynced (int64_t slot) override;
    float getTargetFrequency (int voiceId, bool voiced, float frequency, float periodMs) override;

private:
    static constexpr int voiceCount = 4;

    /** From `onSlots` to `delaySlots` each has one for every voice. */
    enum Slot
    {
        // The order matters, because the code tests ranges: whatever `apply()` does not pick out
        // below `bandSlots` goes to the singers, and whatever lies from there on is taken as a
        // band.
        rangeSlot,
        keySlot,
        scaleSlot,
        timeHumanizeSlot,
        tuneHumanizeSlot,
        smoothSlot,
        referenceSlot,
        syncSlot,
        rootSplitSlot,
        leadSlot,
        harmonySlot,
        onSlots,
        modeSlots = onSlots + voiceCount,
        noteSlots = modeSlots + voiceCount,
        volumeSlots = noteSlots + voiceCount,
        panSlots = volumeSlots + voiceCount,
        formantSlots = panSlots + voiceCount,
        delaySlots = formantSlots + voiceCount,
        eqOnSlot = delaySlots + voiceCount,
        bandSlots ///< gain and frequency of three bands
    };

    // Follows the order of the mode list and of the note types in `updateSinger()`, which are both
    // indexed with it.
    enum Mode
    {
        scaleMode,
        chromaticMode,
        fixedMode
    };

    struct Singer
    {
        // The id must be the singer's place in the array, as `getTargetFrequency()` uses it as an
        // index.
        Singer (int id, VocalHarmonizer& owner) : voice (id, owner, owner.history) {}

        AutoTuneVoice voice;
        CrossfadeDelay<float> delay;
        tuning::IntervalGlide interval;
        int mode = scaleMode, note = 0;
        Glide left, right;
    };

    struct Band
    {
        SmoothedBiquad filter;
        Stereo target {}, current {}; ///< gain and frequency
    };

    void reset() override;
    void apply (int slot, float v) override;
    void settle() override;
    void render (Block) override;
    void updateSinger (int index);
    void design (Band&, bool reset) const;
    void glideBands();
    float getInterval (const Singer&, float frequency) const;

    // Declared before the singers because their voices take a reference to it; it is thus built
    // first and destroyed last.
    VoiceHistory history;
    std::array<Singer, voiceCount> singers { { { 0, *this }, { 1, *this }, { 2, *this }, { 3, *this } } };
    std::array<Band, 3> bands;
    ControlClock bandClock;
    Glide lead, harmony, eqMix;

    CurrentOrLastTriad chords;
    // Lives in the object because `getData()` hands out its address.
    CurrentOrLastTriad::Name chordText {};
    float deviation = 0.0f, tuneReading = 0.0f;
};
} // namespace Belvik::Qz4M
