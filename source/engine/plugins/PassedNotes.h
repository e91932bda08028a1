// The notes that got past a MIDI player, kept so that each ends when its key goes up.
#pragma once

#include "engine/plugins/MidiMessage.h"
#include "engine/plugins/NoteReleases.h"

#include <bitset>
#include <optional>

namespace Vto
{

/** The keys and pedals that went down somewhere between two players, and have not come up yet. */
class KeysDown
{
public:
    static constexpr int numChannels = 16, numKeys = 128, pedal = numKeys;

    void follow (MidiMessage message)
    {
        auto& down = keys[message.channel()];

        if (message.putsDown() || message.letsGo())
            down.set (placeOf (message), message.putsDown());
        else if (message.isAllNotesOff())
            down = std::bitset<numKeys + 1>().set (pedal, down[pedal]);
    }

    bool has (int channel, int place) const { return keys[channel][(size_t) place]; }
    static size_t placeOf (MidiMessage message) { return message.isController() ? pedal : message.bytes[1] & 0x7f; }

private:
    std::bitset<numKeys + 1> keys[numChannels];
};

/** A value that moves under a held key may part the note-off from its note-on: a filter keeps it, a transposer sends it
    elsewhere. The sustain pedal counts as a key. */
class PassedNotes
{
public:
    /** Takes a message as it came and as the player left it, and answers whether it goes on. The release of a note that
        got past ends that note, though the player kept it or sent it elsewhere. */
    bool follow (uint8_t const* came, uint8_t* sent, bool passes, NoteReleases& due);

    /** For a player that comes when these are down already. */
    void expect (KeysDown const& down);

    /** For a player that leaves: without it, the keys of the notes that it has moved would end others. */
    void releaseMoved (NoteReleases& due) const;

private:
    std::optional<uint8_t> sentAs[KeysDown::numChannels][KeysDown::numKeys + 1];
};

} // namespace Vto
