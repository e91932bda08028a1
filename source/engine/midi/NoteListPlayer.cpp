#include "engine/midi/NoteListPlayer.h"

namespace Vto
{
namespace
{
using List = ArpNoteListManager;

constexpr int slowestTempo = 20, fastestTempo = 299;
} // namespace

NoteListPlayer::NoteListPlayer (VtoInstrument* instrument, std::string const& uid, VtoPluginInfo const& info)
    : VtoMidiPlayer (instrument, uid, info)
{
    addSwitch (onOff, "OnOff", 1);
    addParameter (tempo, "Tempo", 0.5f, numberText (slowestTempo, fastestTempo + 1)); // shows one more than it plays
    addParameter (lowKey, "Low Key", 0, numberText (0, 127));
    addParameter (highKey, "High Key", 1, numberText (0, 127));
    addParameter (latchMode, "Latch Mode", 0,
                  choiceText ({ "Keys", "Overplay", "Arpeg", "Add", "Automatic", "Pedals" }));
    addParameter (
        playOrder, "Play Order", 0,
        choiceText ({ "Played", "Up", "Down", "Up/Down", "Up/Down Repeat", "Random", "Shuffle", "Walk", "Last" }));
}

void NoteListPlayer::addSwitch (int index, std::string const& name, float defaultValue)
{
    addParameter (index, name, defaultValue, [] (float v) { return isOn (v) ? "On" : "Off"; });
}

void NoteListPlayer::addShiftParameters (int first)
{
    firstShiftParameter = first;

    addParameter (first + noteShift, "Note Shift", 0.5f, numberText (-widestNoteShift, widestNoteShift));
    addParameter (first + shiftLimit, "Shift Limit", 0.2727f, numberText (0, widestShiftLimit));
    addParameter (
        first + limitOption, "Limit Option", 0.4285f,
        choiceText ({ "Stop", "Reset", "Unipolar", "Bipolar", "Float Reset", "Float Unipolar", "Float Bipolar" }));
    addSwitch (first + glissando, "Glissando");
    addParameter (first + latch1, "Latch1", 0, numberText (0, 127));
    addParameter (first + latch2, "Latch2", 0, numberText (0, 127));
}

void NoteListPlayer::quantizeParameter (int index, float& value)
{
    if (index == lowKey || index == highKey)
        value = valueOfDataByte (dataByteAt (value));
    else
        VtoMidiPlayer::quantizeParameter (index, value);
}

bool NoteListPlayer::hasPendingEvents()
{
    bool busy = VtoMidiPlayer::hasPendingEvents();
    forEachActiveVoice ([&] (VtoVoice& voice) { busy = busy || static_cast<NoteListVoice&> (voice).isBusy(); });
    return busy;
}

// The voice

void NoteListPlayer::NoteListVoice::handleParameterChange (int index, float value)
{
    switch (index)
    {
        case onOff: return setRunning (isOn (value));
        case lowKey: noteList.lowKey = dataByteAt (value); return;
        case highKey: noteList.highKey = dataByteAt (value); return;
        case latchMode: return noteList.setLatchMode ((List::LatchMode) choose (value, List::numLatchModes));
        case playOrder: noteList.playOrder = (List::PlayOrder) choose (value, List::numPlayOrders); return;
        default: return handleShiftParameter (index - player.firstShiftParameter, value);
    }
}

void NoteListPlayer::NoteListVoice::handleShiftParameter (int which, float value)
{
    auto& shift = noteList.shift;

    switch (which)
    {
        case noteShift: shift.step = choose (value, 2 * widestNoteShift + 1) - widestNoteShift; break;
        case shiftLimit: shift.limit = choose (value, widestShiftLimit + 1); break;
        case limitOption: shift.option = (ArpShift::LimitOption) choose (value, ArpShift::numLimitOptions); break;
        case glissando: noteList.glissando = isOn (value); break;
        case latch1: noteList.setLatch1Pedal (dataByteAt (value)); break;
        case latch2: noteList.setLatch2Pedal (dataByteAt (value)); break;
        default: break;
    }
}

float NoteListPlayer::NoteListVoice::framesPerTick() const
{
    constexpr float ticksPerBeat = 96;

    int const freeTempo = slowestTempo + choose (paramValue (tempo), fastestTempo - slowestTempo + 1);
    float const bpm = player.tempoSyncOn ? player.getTempo() : (float) freeTempo;
    return player.getSampleRate() * 60 / bpm / getTempoRatio() / ticksPerBeat;
}

bool NoteListPlayer::NoteListVoice::handleMidiEvent (VstMidiEvent& event)
{
    return isNoteOn (event) ? handleNoteOn (event) : ! isNoteOff (event) || handleNoteOff (event);
}

bool NoteListPlayer::NoteListVoice::handleNoteOn (VstMidiEvent const& event)
{
    auto const note = keyOf (event);
    noteList.setKeyVelocity (note, velocityOf (event));

    bool const isTaken = running && noteList.takesKey (note);

    if (isTaken && noteList.noteOn (note, velocityOf (event)))
        firstNoteArrived();

    return ! isTaken || noteList.passesNoteOn();
}

bool NoteListPlayer::NoteListVoice::handleNoteOff (VstMidiEvent const& event)
{
    auto const note = keyOf (event);
    noteList.setKeyVelocity (note, 0);
    return ! running || noteList.noteOff (note);
}

} // namespace Vto
