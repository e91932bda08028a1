// The two kinds of plug-in without audio: MIDI players, with their rack, and utilities.
#pragma once

#include "engine/plugins/PassedNotes.h"
#include "engine/plugins/Plugin.h"
#include "engine/plugins/Rack.h"

#include <optional>

namespace Vto
{

/** When a player is bypassed or removed, its rack ends the notes that the player began, and drops what else waits.
    A note that got past it ends with its key, whatever the player makes of the note-off. */
class VtoMidiPlayer : public VtoPlugin, public Ostrak::MidiEventsScheduler
{
public:
    class MidiPlayerVoice;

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
    void noteSent (uint8_t const* bytes, bool isOwn);

    NoteReleases sounding; // what its own notes will need
    PassedNotes passed;
    NoteReleases due; // what goes out next, also while bypassed
};

class VtoMidiPlayer::MidiPlayerVoice : public VtoVoice
{
public:
    explicit MidiPlayerVoice (VtoMidiPlayer* player);

    /** Ends the notes of the voice before it, of which this one knows nothing. */
    void start() override;
    bool process (float**, float**, int, int) override { return true; }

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

    /** The piece loop of instrument and layer: the players' own work; then, for each event that they scheduled,
        renderPiece (from, frames) before it and deliver (event); the last piece; the ageing of the queues. */
    template <class Render, class Deliver>
    void process (float** out, int frames, Render renderPiece, Deliver deliver);

private:
    /** Takes the earliest event that is due within these frames, and answers its player's position. */
    std::optional<size_t> takeScheduledEvent (VstMidiEvent& event, int frames);
    void memberLeaves (VtoMidiPlayer& player) override;

    NoteReleases leftBehind; // by removed players; these have passed the others already
};

template <class Render, class Deliver>
void MidiPlayerRack::process (float** out, int frames, Render renderPiece, Deliver deliver)
{
    auto const players = members();
    int position = 0;

    for (VstMidiEvent event; leftBehind.take (event);)
        deliver (event);

    auto renderUpTo = [&] (int end)
    {
        if (end <= position) // a player may answer an event with one that lies before it
            return;

        renderPiece (position, end - position);
        position = end;
    };

    for (auto* player : players)
    {
        player->followBypass();

        if (! player->bypassed)
            player->processRange (out, out, 0, frames);
    }

    for (VstMidiEvent event; auto const source = takeScheduledEvent (event, frames);)
    {
        int const due = event.deltaFrames;

        if (processMidiEvent (event, *source + 1))
        {
            renderUpTo (due);
            deliver (event);
        }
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
