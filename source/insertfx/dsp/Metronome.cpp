/*
 * Keeps sixteen phase ramps, one per note duration, in step with a shared tempo. MetronomeSetBPM
 * turns the tempo into increments and lengths, which MetronomeUpdate and the getters then read by
 * index. MetronomeResetAtTimecode merely notes a request; a later MetronomeUpdate carries it out.
 */
#include "insertfx/dsp/Metronome.h"

#include "insertfx/dsp/Block.h"

namespace
{
struct NoteDuration
{
    const char* text;
    float beats;
};

// Whole numbers count bars. A dot marks three quarters of the plain note, so the list runs from long to short.
constexpr NoteDuration notes[METRONOME_NOTE_COUNT] = {
    { "None", 1.0f },   { "8", 32.0f },    { "6", 24.0f },       { "4", 16.0f },     { "3", 12.0f },    { "2", 8.0f },
    { "1", 4.0f },      { "1/2", 2.0f },   { "1/2.", 1.5f },     { "1/4", 1.0f },    { "1/4.", 0.75f }, { "1/8", 0.5f },
    { "1/8.", 0.375f }, { "1/16", 0.25f }, { "1/16.", 0.1875f }, { "1/32", 0.125f },
};

// Dropping both requests along with the phases makes a reset fire once; a request left standing
// would send each later update back here and hold the phases at 0.
void restart (Metronome& clock)
{
    clock.resetTimecode = 0;
    clock.resetPending = 0;
    std::fill (std::begin (clock.phase), std::end (clock.phase), 0.0f);
}
} // namespace

void MetronomeInitialize (Metronome* m, float sampleRate)
{
    restart (*m);
    MetronomeSetBPM (m, 1200, sampleRate);
}

// At 120 BPM and 48000 Hz a beat is 24000 samples, so "1/8" with 0.5 beats lasts 12000 samples and
// advances by 1/12000 per sample.
void MetronomeSetBPM (Metronome* m, int bpmTimesTen, float sampleRate)
{
    m->bpm = float (bpmTimesTen) / 10.0f;
    const float beatsPerSample = (1.0f / 60.0f) / sampleRate * m->bpm;
    const float samplesPerBeat = sampleRate * 60.0f / m->bpm;

    for (int i = 0; i < METRONOME_NOTE_COUNT; ++i)
    {
        // "None" turns once a second whatever the tempo.
        m->incrementPerSample[i] = i == 0 ? 1.0f / sampleRate : beatsPerSample * (1.0f / notes[i].beats);
        m->incrementPerBlock[i] = m->incrementPerSample[i] * InsertFx::blockSize;
        // "None" has 1.0 beats in the list, so its length does follow the tempo, unlike its phase.
        m->durationSamples[i] = samplesPerBeat * notes[i].beats;
    }
}

void MetronomeUpdate (Metronome* m, unsigned timecode)
{
    if (m->resetPending != 0 || (m->resetTimecode != 0 && timecode >= unsigned (m->resetTimecode)))
    {
        restart (*m);
        return;
    }

    for (int i = 0; i < METRONOME_NOTE_COUNT; ++i)
    {
        // Subtracting 1 instead of clearing keeps the overshoot, so no time is lost at the wrap.
        // One subtraction is enough while a block advances the phase by less than a full turn.
        const float phase = m->phase[i] + m->incrementPerBlock[i];
        m->phase[i] = phase >= 1.0f ? phase - 1.0f : phase;
    }
}

void MetronomeResetAtTimecode (Metronome* m, int timecode)
{
    if (timecode == 0)
        m->resetPending = 1;
    else
        m->resetTimecode = timecode;
}

void MetronomeGetPhase (Metronome* m, int index, float* phase)
{
    if (index != 0)
        *phase = m->phase[index];
}

void MetronomeGetPhaseAndIncrement (Metronome* m, int index, float* phase, float* increment)
{
    if (index != 0)
    {
        *phase = m->phase[index];
        *increment = m->incrementPerSample[index];
    }
}

float MetronomeGetIncrementPerBuffer (Metronome* m, int index) { return m->incrementPerBlock[index]; }

float MetronomeGetBeatDuration (Metronome* m, int index) { return m->durationSamples[index]; }

const char* MetronomeNoteDurationToText (int index)
{
    return index >= 0 && index < METRONOME_NOTE_COUNT ? notes[index].text : "-";
}
