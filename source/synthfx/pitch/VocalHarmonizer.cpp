/*
 * Sings four harmonies to the mono sum of the input and mixes them with it. `apply()` turns
 * parameters into targets, mostly through `updateSinger()`, and `settle()` jumps to them before
 * playing. `render()` writes the shared history, takes a frame from each singer's voice, delays
 * and pans it, and sends the sum through the equaliser. The voices ask `getTargetFrequency()` for
 * their pitch; there `getInterval()` chooses the interval and the singer's glide follows it. MIDI
 * notes only feed the chord name that `getData()` hands out; they do not steer the harmonies.
 */
#include "synthfx/pitch/VocalHarmonizer.h"

namespace Belvik::Qz4M
{
namespace
{
const qvParameterTypeExp smoothTime { "ms", "%.0f", 5.0f, 200.0f };
const qvParameterTypeString modes { "Scale|Chroma|Fixed" };
// The steps marked "-" are the upward ones less an octave, not mirrored intervals: "3rd-" is 3 -
// 12 = -9, the third above the note an octave down. Names and numbers must stay in the same order.
const qvParameterTypeNumberList scaleSteps {
    "Oct+|7th+|6th+|5th+|4th+|3rd+|2nd+|Unison|7th-|6th-|5th-|4th-|3rd-|2nd-|Oct-",
    { 12, 10, 8, 7, 5, 3, 1, 0, -2, -4, -5, -7, -9, -11, -12 }
};
// Both this list and the next run downwards by semitones without a gap, because `updateSinger()`
// gets the note by subtracting the index from the highest entry.
const qvParameterTypeString semitoneSteps {
    "+24|+23|+22|+21|+20|+19|+18|+17|+16|+15|+14|+13|+12|+11|+10|+9|+8|+7|+6|+5|+4|+3|+2|+1|0|"
    "-1|-2|-3|-4|-5|-6|-7|-8|-9|-10|-11|-12|-13|-14|-15|-16|-17|-18|-19|-20|-21|-22|-23|-24"
};
const qvParameterTypeString fixedNotes {
    "G#6|G6|F#6|F6|E6|D#6|D6|C#6|C6|B5|A#5|A5|G#5|G5|F#5|F5|E5|D#5|D5|C#5|C5|B4|A#4|A4|G#4|G4|F#4|F4|E4|D#4|D4|C#4|C4|"
    "B3|A#3|A3|G#3|G3|F#3|F3|E3|D#3|D3|C#3|C3|B2|A#2|A2|G#2|G2|F#2|F2|E2|D#2|D2|C#2|C2|B1|A#1|A1|G#1|G1"
};
const qvParameterTypeFloat formantShift { "%.1f", "", -7.0f, 7.0f };
const qvParameterTypeSquared freeDelay { "%.1f", "ms", 0.0f, 1000.0f };
// The numbers are beats, with a quarter note as 1, so "1/8D" is 0.75 and "4/4" is 4.
const qvParameterTypeNumberList syncedDelay {
    "0|1/64|1/32T|1/64D|1/32|1/16T|1/32D|1/16|1/8T|1/16D|1/8|1/4T|1/8D|1/4|1/2T|1/4D|1/2|5/8|3/4|7/8|4/4",
    { 0.0f,     0.0625f, 1.0f / 12, 0.09375f, 0.125f, 1.0f / 6, 0.1875f, 0.25f, 1.0f / 3, 0.375f, 0.5f,
      2.0f / 3, 0.75f,   1.0f,      4.0f / 3, 1.5f,   2.0f,     2.5f,    3.0f,  3.5f,     4.0f }
};
const qvParameterTypeFloat bandGain { "%.1f", "dB", -12.0f, 12.0f };
const qvParameterTypeFloat highFrequency { "%.0f", "Hz", 1000.0f, 20000.0f };
const qvParameterTypeFloat midFrequency { "%.0f", "Hz", 200.0f, 4000.0f };
const qvParameterTypeFloat lowFrequency { "%.0f", "Hz", 20.0f, 800.0f };

constexpr float driftSeconds[] { 2.0f, 3.0f, 4.0f, 1.5f };
constexpr float longestDelaySeconds = 3.0f;
// These belong to the first entries of the lists above: index 0 is +24 or G#6. A4 has index 23,
// which gives 59 - 23 = 36, and the origin of -36 brings that to 0, the reference itself.
constexpr int highestStep = 24, highestFixedNote = 59;
constexpr int fixedNoteOrigin = -36; // fixed notes count from the A three octaves below the reference
} // namespace

VocalHarmonizer::VocalHarmonizer (qvDSP_Parent* parent, HostContext* hostContext) : StereoEffect (parent, hostContext)
{
    // The types given here for notes and delays are only the first ones; `updateSinger()`
    // exchanges them as mode and sync change.
    static const ParameterDescriptor table[] {
        { rangeSlot, "Range", "Voice Range", &tuning::ranges, 0.5f },
        { keySlot, "Key", "Key", &tuning::keys, 0.64f },
        { scaleSlot, "Scale", "Scale", &tuning::scales, 0.08f },
        { timeHumanizeSlot, "TimeHumanize", "Timing Humanize", &types::percent, 0.4f },
        { tuneHumanizeSlot, "TuneHumanize", "Tuning Humanize", &types::percent, 0.2f },
        { smoothSlot, "Smooth", "Smooth", &smoothTime, 0.5f },
        { referenceSlot, "Reference", "Reference", &tuning::reference, 0.5f },
        { syncSlot, "Sync", "Delay Sync", &types::onOff, 1.0f },
        { rootSplitSlot, "RootOctSplit", "Root Mode Split", &tuning::keys, 0.64f },
        { leadSlot, "LeadVol", "LeadVol", &types::dB0, 1.0f },
        { harmonySlot, "HarmVol", "HarmVol", &types::dB0, 0.7f },
        { onSlots, "On1", "On 1", &types::onOff, 1.0f },
        { onSlots + 1, "On2", "On 2", &types::onOff, 1.0f },
        { onSlots + 2, "On3", "On 3", &types::onOff, 1.0f },
        { onSlots + 3, "On4", "On 4", &types::onOff, 1.0f },
        { modeSlots, "Mode1", "Mode 1", &modes, 0.0f },
        { modeSlots + 1, "Mode2", "Mode 2", &modes, 0.0f },
        { modeSlots + 2, "Mode3", "Mode 3", &modes, 0.0f },
        { modeSlots + 3, "Mode4", "Mode 4", &modes, 0.0f },
        { noteSlots, "Note1", "Note 1", &scaleSteps, 0.36f },
        { noteSlots + 1, "Note2", "Note 2", &scaleSteps, 0.36f },
        { noteSlots + 2, "Note3", "Note 3", &scaleSteps, 0.72f },
        { noteSlots + 3, "Note4", "Note 4", &scaleSteps, 0.72f },
        { volumeSlots, "Vol1", "Vol 1", &types::dB0, 1.0f },
        { volumeSlots + 1, "Vol2", "Vol 2", &types::dB0, 1.0f },
        { volumeSlots + 2, "Vol3", "Vol 3", &types::dB0, 1.0f },
        { volumeSlots + 3, "Vol4", "Vol 4", &types::dB0, 1.0f },
        { panSlots, "Pan1", "Pan 1", &types::pan, 0.0f },
        { panSlots + 1, "Pan2", "Pan 2", &types::pan, 1.0f },
        { panSlots + 2, "Pan3", "Pan 3", &types::pan, 0.0f },
        { panSlots + 3, "Pan4", "Pan 4", &types::pan, 1.0f },
        { formantSlots, "Formant1", "Formant 1", &formantShift, 0.5f },
        { formantSlots + 1, "Formant2", "Formant 2", &formantShift, 0.5f },
        { formantSlots + 2, "Formant3", "Formant 3", &formantShift, 0.5f },
        { formantSlots + 3, "Formant4", "Formant 4", &formantShift, 0.5f },
        { delaySlots, "Delay1", "Delay 1", &syncedDelay, 0.0f },
        { delaySlots + 1, "Delay2", "Delay 2", &syncedDelay, 0.0f },
        { delaySlots + 2, "Delay3", "Delay 3", &syncedDelay, 0.0f },
        { delaySlots + 3, "Delay4", "Delay 4", &syncedDelay, 0.0f },
        { eqOnSlot, "EQOn", "EQ On", &types::onOff, 0.0f },
        { bandSlots, "EQHigh", "EQ High", &bandGain, 0.5f },
        { bandSlots + 1, "EQHighF", "EQ High F", &highFrequency, 0.5f },
        { bandSlots + 2, "EQMid", "EQ Mid", &bandGain, 0.5f },
        { bandSlots + 3, "EQMidF", "EQ Mid Freq", &midFrequency, 0.5f },
        { bandSlots + 4, "EQLow", "EQ Low", &bandGain, 0.5f },
        { bandSlots + 5, "EQLowF", "EQ Low Freq", &lowFrequency, 0.5f },
    };

    setParameterTable (table);
    addGlides (lead, harmony, eqMix);

    for (auto& singer : singers)
    {
        addGlides (singer.left, singer.right);
        singer.voice.setFormantMode (true);
        singer.voice.setRefinePeriod (false);
        singer.voice.setDetection (0);
    }
}

const void* VocalHarmonizer::getData (uint32_t code, int64_t* size)
{
    if (code == fourCC ("gTxt"))
    {
        *size = sizeof (chordText);
        return chordText;
    }

    if (code == fourCC ("tune"))
    {
        // The reading is kept in a member because the caller gets a pointer to it, which must
        // outlive this call.
        tuneReading = clip (2.0f * deviation);
        *size = sizeof (tuneReading);
        return &tuneReading;
    }

    return StereoEffect::getData (code, size);
}

// Answers true only when a note starts. Releases and the two controllers that silence all notes
// also refresh the chord name but answer false; other messages leave it alone.
bool VocalHarmonizer::handleMidiEvent (const uint8_t* message)
{
    constexpr int noteOff = 0x8, noteOn = 0x9, controller = 0xB, allSoundOff = 120, allNotesOff = 123;
    const int status = message[0] >> 4;
    // A note-on with velocity 0 counts as a release, as MIDI has it: 0x90, 60, 0 ends note 60.
    // Setting bit 3 of the status lets 0x1 pass for 0x9 too.
    const bool isNoteOnStatus = (status | 0x8) == noteOn, startsNote = isNoteOnStatus && message[2] != 0;

    if (startsNote)
        chords.noteOn (message[1]);
    else if (isNoteOnStatus || status == noteOff)
        chords.noteOff (message[1]);
    else if (status == controller && (message[1] == allSoundOff || message[1] == allNotesOff))
        chords.allNotesOff();
    else
        return false;

    chords.getName (&chordText);
    return startsNote;
}

void VocalHarmonizer::contextChanged (int32_t flags, double)
{
    // Synced delays are stored in frames, so a new tempo makes them wrong until they are worked
    // out again. Reapplying the sync slot gets there, as `apply()` sends it to `updateSinger()`
    // for each singer.
    if ((flags & tempoChangedFlag) != 0)
        reapply (syncSlot);
}

// Note slots answer true as well as delay slots, whatever the sync switch says. These are the two
// groups whose display type `updateSinger()` exchanges.
bool VocalHarmonizer::isTempoSynced (int64_t slot)
{
    return (slot >= noteSlots && slot < volumeSlots) || (slot >= delaySlots && slot < eqOnSlot);
}

void VocalHarmonizer::reset()
{
    history.prepare (sampleRate, 0.4f);

    for (size_t i = 0; i < singers.size(); ++i)
    {
        singers[i].voice.prepare (sampleRate, driftSeconds[i]);
        singers[i].delay.setup (sampleRate, longestDelaySeconds, 0.02f);
    }

    // About one tick per millisecond: 48 frames at 48 kHz.
    bandClock = { int (0.001f * sampleRate) };
    deviation = 0.0f;
    // The tail has to cover the history and, behind it, the longest delay a singer can have.
    tailLength = history.full.size() + singers[0].delay.getLongestDelay();
}

void VocalHarmonizer::apply (int slot, float v)
{
    if (slot == rangeSlot)
    {
        for (auto& singer : singers)
            singer.voice.setRange (tuning::rangeBounds[indexOf (slot)].lowHz,
                                   tuning::rangeBounds[indexOf (slot)].highHz);
    }
    else if (slot == leadSlot || slot == harmonySlot)
    {
        (slot == leadSlot ? lead : harmony).target = v * v;
    }
    else if (slot == eqOnSlot)
    {
        eqMix.target = v > 0.5f ? 1.0f : 0.0f;
    }
    else if (slot >= bandSlots)
    {
        // Gain and frequency alternate, so halving finds the band from either: `bandSlots + 3`
        // gives band 1 with its gain at `bandSlots + 2`. Both values are read again whichever of
        // them changed.
        const int band = (slot - bandSlots) / 2, gainSlot = bandSlots + 2 * band;
        bands[size_t (band)].target = Stereo { gainOf (gainSlot), displayOf (gainSlot + 1) };
    }
    else
    {
        // The remaining slots, shared or per voice, end here. Refreshing all singers is enough, as
        // `updateSinger()` reads each value it needs afresh.
        for (int i = 0; i < voiceCount; ++i)
            updateSinger (i);
    }
}

void VocalHarmonizer::updateSinger (int index)
{
    Singer& singer = singers[size_t (index)];
    singer.voice.setDelayModulation (valueOf (timeHumanizeSlot));
    singer.voice.setPitchVariation (valueOf (tuneHumanizeSlot));
    singer.voice.setFormantFactor (tuning::toRatio (displayOf (formantSlots + index)));
    // The glide derives its slower time for held notes from this: 20 ms becomes 80 ms, while 200
    // ms stays 200 ms.
    singer.interval.setTime (displayOf (smoothSlot));

    // A singer that is switched off only gets a level of 0. Its voice and delay keep running, so
    // it comes back in step with the others.
    const float level = valueOf (onSlots + index) > 0.5f ? square (valueOf (volumeSlots + index)) : 0.0f;
    unpack (level * balanceLaw (valueOf (panSlots + index)), &singer.left.target, &singer.right.target);

    const qvParameterType* const noteTypes[] { &scaleSteps, &semitoneSteps, &fixedNotes };
    const int noteSlot = noteSlots + index;
    singer.mode = indexOf (modeSlots + index);
    // The list has to be exchanged before the slot is read below, since `indexOf()` is not told
    // which list to count in.
    showAs (noteSlot, *noteTypes[singer.mode]);
    singer.note = singer.mode == scaleMode
                      ? int (scaleSteps.getNumber (valueOf (noteSlot)))
                      : (singer.mode == fixedMode ? highestFixedNote : highestStep) - indexOf (noteSlot);

    const int delaySlot = delaySlots + index;
    const bool isSynced = valueOf (syncSlot) > 0.5f;
    isSynced ? showAs (delaySlot, syncedDelay) : showAs (delaySlot, freeDelay);
    const float delay =
        isSynced ? getSamplesPerBeat() * syncedDelay.getNumber (valueOf (delaySlot)) : framesOf (delaySlot);
    // A long beat value can ask for more than the line holds: 4/4 at 60 beats per minute is 4
    // seconds, against a limit of 3.
    singer.delay.setDelay (int (halvedToFit (delay, longestDelaySeconds * sampleRate)));
}

void VocalHarmonizer::settle()
{
    for (auto& singer : singers)
    {
        singer.delay.snap();
        singer.interval.endNote();
        // Starting on the interval avoids a slide up from unison. In fixed mode the interval
        // depends on the note sung, which is not known yet, so it starts at 0.
        singer.interval.semitones = singer.mode == fixedMode ? 0.0f : float (singer.note);
    }

    for (auto& band : bands)
    {
        band.current = band.target;
        design (band, true);
    }
}

void VocalHarmonizer::design (Band& band, bool reset) const
{
    // The square root of the gain goes in: 12 dB is a gain of about 3.98, which gives about 2.0.
    band.filter.setPeaking (reset, band.current[1], std::sqrt (band.current[0]), 0.8f, 1.0f, sampleRate);
}

void VocalHarmonizer::glideBands()
{
    for (auto& band : bands)
    {
        // Each tick covers a fifth of what is left, so a gain going from 1 to 2 passes 1.2, 1.36
        // and 1.488. The exchange keeps the old values, so that a band at rest is not designed
        // again.
        const Stereo before = std::exchange (band.current, lerp (band.current, band.target, 0.2f));

        if (peak (band.current - before) > 0.0f)
            design (band, false);
    }
}

float VocalHarmonizer::getInterval (const Singer& singer, float frequency) const
{
    const float sung = tuning::toSemitones (frequency / displayOf (referenceSlot));

    // Subtracting the sung pitch cancels it, so the harmony stays on its note however the singer
    // moves. For A4 and a singer 9 semitones below the reference this gives 0 - (-9) = 9.
    if (singer.mode == fixedMode)
        return float (singer.note + fixedNoteOrigin) - sung;

    // The steps are the smaller of their kind; where that is not in the scale, the larger one is.
    const int note = tuning::getNearestNote (sung) + singer.note;
    // Keys and notes both count from A, so they can be compared directly. In C major (key 3) a
    // sung C is 3; a third makes it 6, three above the key and outside the scale, so the answer is
    // 4 and the harmony E. From D, 5 + 3 = 8 is F, inside, and the answer stays 3.
    const bool isOutside =
        singer.mode == scaleMode && tuning::getOffsetToScale (note, indexOf (keySlot), indexOf (scaleSlot)) != 0;
    return float (singer.note + (isOutside ? 1 : 0));
}

float VocalHarmonizer::getTargetFrequency (int voiceId, bool voiced, float frequency, float periodMs)
{
    Singer& singer = singers[size_t (voiceId)];

    if (! voiced)
    {
        // Unvoiced sound passes at its own pitch and makes the next note begin with the quick
        // glide. The interval reached so far is kept as the starting point.
        singer.interval.endNote();
        return frequency;
    }

    const float ratio = singer.interval.follow (getInterval (singer, frequency), periodMs);
    // The singers share this value, so the last one that was called with a voiced sound leaves its
    // own.
    deviation = singer.interval.semitones - float (singer.note);
    return frequency * ratio;
}

void VocalHarmonizer::render (Block block)
{
    block.transform (
        [this] (Stereo x)
        {
            if (bandClock.tick())
                glideBands();

            // The voices hold a reference to this history, so the new frame has to be in it before
            // they run.
            history.write (mid (x));
            Stereo choir {};

            for (auto& singer : singers)
                choir += Stereo { singer.left.next(), singer.right.next() }
                         * singer.delay.process (singer.voice.processSample());

            Stereo equalised = choir;

            // The filters run even when the equaliser is off, so that `eqMix` fades to a signal
            // whose filter states are already up to date.
            for (auto& band : bands)
                equalised = band.filter.processFixed (equalised);

            return lerp (choir, equalised, eqMix.next()) * harmony.next() + x * lead.next();
        });
}
} // namespace Belvik::Qz4M
