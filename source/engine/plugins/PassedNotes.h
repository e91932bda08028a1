// The notes that got past a MIDI player, kept so that each ends when its key goes up.
#pragma once

#include "engine/plugins/NoteReleases.h"

#include <optional>

namespace Vto
{

/** A value that moves under a held key may part the note-off from its note-on: a filter keeps it, a transposer sends it
    elsewhere. The sustain pedal counts as a key. */
class PassedNotes
{
public:
    /** Takes a message as it came and as the player left it, and answers whether it goes on. The release of a note that
        got past ends that note, though the player kept it or sent it elsewhere. */
    bool follow (uint8_t const* came, uint8_t* sent, bool passes, NoteReleases& due);

    /** For a player that leaves: without it, the keys of the notes that it has moved would end others. */
    void releaseMoved (NoteReleases& due) const;

private:
    static constexpr int numChannels = 16, numKeys = 128, pedal = numKeys;

    std::optional<uint8_t> sentAs[numChannels][numKeys + 1];
};

} // namespace Vto
