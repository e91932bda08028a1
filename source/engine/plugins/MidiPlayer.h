// The two kinds of plug-in without audio: MIDI players, with their rack, and utilities.
#pragma once

#include "engine/plugins/PassedNotes.h"
#include "engine/plugins/Plugin.h"
#include "engine/plugins/Rack.h"

#include <limits>
#include <optional>

namespace Vto
{

/** When a player is bypassed or removed, its rack ends the notes that the player began, and drops what else waits.
    A note that got past it ends with its key, whatever the player makes of the note-off. */
class VtoMidiPlayer : public VtoPlugin, public Ostrak::MidiEventsScheduler
{
public:
    class MidiPlayerVoice;

    static constexpr int never = std::numeric_limits<int>::max();

    enum
    {
        unused1 = VtoPlugin::firstOwnParameter,
        unused2,
        firstOwnParameter
    };

    VtoMidiPlayer (VtoInstrument* instrument, std::string const& uid, VtoPluginInfo const& info);

    /** True without a voice. */
    bool handleMidiEvent (VstMidiEvent& event);

    /** A note-off that finds the queue full is refused as well, but its note ends at once. */
    bool scheduleEvent (uint8_t status, uint8_t data1, uint8_t data2, uint8_t data3, int sampleOffset) override;

    void suspend() override;
    bool processReplacingRange (float**, float**, int, int) override { return true; }

protected:
    void bypassChanged (bool complete) override;

    /** Ends the notes that it began, and drops what else waits. Rendering thread, or under a RenderHold. */
    void releaseNotes();

    /** True while it is set to keep note-offs from notes that it lets through: those are to ring on. */
    virtual bool letsNotesRing() { return false; }

private:
    friend class MidiPlayerRack;

    /** Takes the event, or leaves it alone while bypassed. False: kept from the players that follow. */
    bool pass (VstMidiEvent& event);
    void passBypassed (VstMidiEvent const& event);
    void releaseKeys (MidiMessage allNotesOff, bool passes);
    void noteSent (uint8_t const* bytes, bool isOwn);
    int framesToNextEvent (int now);

    NoteReleases sounding; // what its own notes will need
    PassedNotes passed;
    KeysDown received, sent;
    NoteReleases due; // what goes out next, also while bypassed
};

class VtoMidiPlayer::MidiPlayerVoice : public VtoVoice
{
public:
    explicit MidiPlayerVoice (VtoMidiPlayer* player);

    /** Ends the notes of the voice before it, of which this one knows nothing. */
    void start() override;
    bool process (float**, float**, int, int) override { return true; }

    /** From 1: after how many frames it may next play something of its own. No call of process goes beyond that, so
        what it schedules there is due where the call ends. */
    virtual int framesToNextEvent() const { return VtoMidiPlayer::never; }

    /** False keeps the event from the players that follow. */
    virtual bool handleMidiEvent (VstMidiEvent& event) = 0;

    /** All that a bypassed player hears, so that it does not come back holding keys that have gone up. */
    virtual void noteOffWhileBypassed (VstMidiEvent const&) {}
};

class MidiPlayerRack : public Rack<VtoMidiPlayer>
{
public:
    using Rack::Rack;

    /** False: a player kept it. */
    bool processMidiEvent (VstMidiEvent& event, size_t first = 0);
    bool hasPendingEvents() const;

    /** Tells a member that has just been added which keys are down: it must let their ends through as they come. */
    void memberJoined (VtoMidiPlayer& player);

    /** Tells a layer or an instrument again which pedals are down: what has come since would hold no note. */
    void repeatPedals (Ostrak::MidiEventsProcessor& owner) const;

    /** The piece loop of instrument and layer. All players run from event to event, so that each hears those before it
        at their frame; for each event that gets past them all, it calls renderPiece (from, frames) up to that frame,
        then deliver (event). */
    template <class Render, class Deliver>
    void process (float** out, int frames, Render renderPiece, Deliver deliver);

    /** What such a call would deliver ahead of its first frame, or of a later one. Answers for how long, from 1,
        nothing more of the players' own can be due. */
    template <class Deliver>
    int deliverDue (Members const& players, Deliver deliver, int now = 0);

private:
    /** Takes an event that is due, and answers its player's position. */
    std::optional<size_t> takeDueEvent (Members const& players, VstMidiEvent& event, int now);
    void memberLeaves (VtoMidiPlayer& player) override;

    KeysDown heard;
    NoteReleases leftBehind; // by removed players; these have passed the others already
};

template <class Deliver>
int MidiPlayerRack::deliverDue (Members const& players, Deliver deliver, int now)
{
    VstMidiEvent event;

    while (leftBehind.take (event))
        deliver (event);

    while (auto const source = takeDueEvent (players, event, now))
        if (processMidiEvent (event, *source + 1))
            deliver (event);

    int frames = VtoMidiPlayer::never;

    for (auto* player : players)
        frames = std::min (frames, player->framesToNextEvent (now));

    return frames;
}

template <class Render, class Deliver>
void MidiPlayerRack::process (float** out, int frames, Render renderPiece, Deliver deliver)
{
    auto const players = members();
    int rendered = 0;

    auto renderUpTo = [&] (int end)
    {
        if (end > rendered)
            renderPiece (rendered, end - rendered);

        rendered = end;
    };

    for (int now = 0, next; now < frames; now = next)
    {
        auto deliverNow = [&] (VstMidiEvent& event)
        {
            renderUpTo (now);
            deliver (event);
        };

        next = now + std::min (frames - now, deliverDue (players, deliverNow, now));

        for (auto* player : players)
            if (! player->bypassed)
                player->processRange (out, out, 0, next - now);
    }

    renderUpTo (frames);

    for (auto* player : players)
        player->advance (frames);
}

class VtoUtility : public VtoPlugin
{
public:
    class UtilityVoice;

    VtoUtility (VtoInstrument* instrument, std::string const& uid, VtoPluginInfo const& info);

    bool processReplacingRange (float**, float**, int, int) override { return true; }
};

class VtoUtility::UtilityVoice : public VtoVoice
{
public:
    explicit UtilityVoice (VtoUtility* utility) : VtoVoice (utility) {}

    bool process (float**, float**, int, int) override { return true; }
};

} // namespace Vto
