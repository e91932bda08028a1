#include "engine/plugins/MidiPlayer.h"

#include "engine/plugins/MidiMessage.h"

namespace Vto
{

VtoMidiPlayer::VtoMidiPlayer (VtoInstrument* instrument, std::string const& uid, VtoPluginInfo const& info)
    : VtoPlugin (instrument, uid, info)
{
    addParameter (unused1, "unused");
    addParameter (unused2, "unused");
    processingLevel = 1;
}

bool VtoMidiPlayer::handleMidiEvent (VstMidiEvent& event)
{
    followBypass(); // or the answers to this event would go with the stale ones

    auto const manager = voices.read();
    auto* voice = manager ? static_cast<MidiPlayerVoice*> (manager->getActiveVoice (0)) : nullptr;
    return voice == nullptr || voice->handleMidiEvent (event);
}

bool VtoMidiPlayer::scheduleEvent (uint8_t status, uint8_t data1, uint8_t data2, uint8_t data3, int sampleOffset)
{
    if (MidiEventsScheduler::scheduleEvent (status, data1, data2, data3, sampleOffset))
        return true;

    uint8_t const bytes[] { status, data1, data2 };
    MidiMessage const refused { bytes };
    due.add (bytes);

    // A note-on that still waits would come after its own end.
    for (size_t place = 0; place < count && refused.isNoteOff(); ++place)
        if (auto* other = waiting (place).midiData; other[0] == (0x90 | refused.channel()) && other[1] == data1)
            other[0] = 0x80 | refused.channel();

    return false;
}

bool VtoMidiPlayer::pass (VstMidiEvent& event)
{
    followBypass();

    uint8_t const asItCame[] { event.midiData[0], event.midiData[1], event.midiData[2] };
    MidiMessage const message { asItCame };
    bool passes = true;

    if (bypassed)
        passBypassed (event);
    else
        passes = handleMidiEvent (event);

    if (bypassed || ! message.isNoteOn() || ! letsNotesRing())
        passes = passed.follow (asItCame, event.midiData, passes, due);

    if (passes)
        noteSent (event.midiData, false);

    if (message.isAllNotesOff())
        releaseKeys (message, passes);

    received.follow (message);
    return passes;
}

// Some hosts stop with "all notes off" in place of the note-offs, without which a player would go on, and a note that
// it has delayed would never end.
void VtoMidiPlayer::releaseKeys (MidiMessage allNotesOff, bool passes)
{
    for (int key = 0; key < KeysDown::numKeys; ++key)
    {
        if (! received.has (allNotesOff.channel(), key))
            continue;

        uint8_t const bytes[] { (uint8_t) (0x80 | allNotesOff.channel()), (uint8_t) key, 0 };
        VstMidiEvent noteOff;
        Ostrak::initVstMidiEvent (noteOff, bytes);

        if (pass (noteOff) && ! passes) // else the message itself ends the note further down
            due.add (noteOff.midiData);
    }
}

void VtoMidiPlayer::passBypassed (VstMidiEvent const& event)
{
    if (MidiMessage { event.midiData }.isNoteOff())
        forEachActiveVoice ([&] (VtoVoice& v) { static_cast<MidiPlayerVoice&> (v).noteOffWhileBypassed (event); });
}

int VtoMidiPlayer::framesToNextEvent (int now)
{
    if (bypassed)
        return never;

    auto const* waiting = peekEvent();
    int frames = waiting != nullptr ? std::max (waiting->deltaFrames - now, 1) : never;

    forEachActiveVoice ([&frames] (VtoVoice& voice)
                        { frames = std::min (frames, static_cast<MidiPlayerVoice&> (voice).framesToNextEvent()); });

    return frames;
}

void VtoMidiPlayer::noteSent (uint8_t const* bytes, bool isOwn)
{
    MidiMessage const message { bytes };
    sent.follow (message);

    if (message.isNoteOff())
    {
        sounding.removeNoteOffFor (bytes);
    }
    else if (message.isNoteOn())
    {
        due.removeNoteOffFor (bytes); // which would cut the new note

        if (isOwn)
            sounding.addNoteOffFor (bytes);
    }
}

void VtoMidiPlayer::releaseNotes()
{
    for (VstMidiEvent event; sounding.take (event);)
        due.add (event.midiData);

    for (; auto const* event = peekEvent(); popEvent())
        due.add (event->midiData);
}

void VtoMidiPlayer::suspend()
{
    releaseNotes();
    VtoPlugin::suspend();
}

void VtoMidiPlayer::bypassChanged (bool complete)
{
    releaseNotes();
    VtoPlugin::bypassChanged (complete);
}

VtoMidiPlayer::MidiPlayerVoice::MidiPlayerVoice (VtoMidiPlayer* player) : VtoVoice (player) {}

void VtoMidiPlayer::MidiPlayerVoice::start()
{
    static_cast<VtoMidiPlayer*> (getPlugin())->releaseNotes();
    VtoVoice::start();
}

bool MidiPlayerRack::processMidiEvent (VstMidiEvent& event, size_t first)
{
    auto const players = members();

    if (first == 0)
        heard.follow ({ event.midiData });

    for (size_t i = first; i < players.size(); ++i)
        if (! players.begin()[i]->pass (event))
            return false;

    if (MidiMessage { event.midiData }.isNoteOn())
        leftBehind.removeNoteOffFor (event.midiData);

    return true;
}

bool MidiPlayerRack::hasPendingEvents() const
{
    auto const players = members();

    return std::any_of (players.begin(), players.end(),
                        [] (VtoMidiPlayer* player) { return ! player->bypassed && player->hasPendingEvents(); });
}

std::optional<size_t> MidiPlayerRack::takeDueEvent (Members const& players, VstMidiEvent& event, int now)
{
    for (size_t i = 0; i < players.size(); ++i)
    {
        auto& player = *players.begin()[i];
        player.followBypass();

        if (! player.due.take (event))
        {
            auto const* next = player.bypassed ? nullptr : player.peekEvent();

            if (next == nullptr || next->deltaFrames > now)
                continue;

            event = *next;
            player.popEvent();
        }

        event.deltaFrames = now;
        player.noteSent (event.midiData, true);
        return i;
    }

    return {};
}

void MidiPlayerRack::memberJoined (VtoMidiPlayer& player)
{
    RenderHold const hold (instrument);
    auto const players = members();
    auto const place = std::find (players.begin(), players.end(), &player);
    player.sent = place == players.begin() ? heard : place[-1]->sent;
    player.received = player.sent;
    player.passed.expect (player.sent);
}

void MidiPlayerRack::repeatPedals (Ostrak::MidiEventsProcessor& owner) const
{
    for (uint8_t channel = 0; channel < KeysDown::numChannels; ++channel)
    {
        uint8_t bytes[] { (uint8_t) (0xb0 | channel), 64, 127 };

        if (heard.has (channel, KeysDown::pedal))
            owner.processMidiEvent (bytes);
    }
}

void MidiPlayerRack::memberLeaves (VtoMidiPlayer& player)
{
    RenderHold const hold (instrument);
    auto const players = members();
    auto const next = (size_t) (std::find (players.begin(), players.end(), &player) - players.begin()) + 1;

    player.releaseNotes();
    player.passed.releaseMoved (player.due);

    for (VstMidiEvent event; player.due.take (event);)
        if (processMidiEvent (event, next))
            leftBehind.add (event.midiData);
}

VtoUtility::VtoUtility (VtoInstrument* instrument, std::string const& uid, VtoPluginInfo const& info)
    : VtoPlugin (instrument, uid, info)
{
    processingLevel = 1;
}

} // namespace Vto
