// The messages that end notes, kept until they can be delivered: losing one would leave a note hanging.
#pragma once

#include "engine/framework/Midi.h"

#include <array>

namespace Vto
{

/** Has room for every note-off, pedal release and all-notes-off of every channel, once. */
class NoteReleases
{
public:
    /** Any other message is ignored. */
    void add (uint8_t const* bytes);

    /** The note-off that this note-on will need. */
    void addNoteOffFor (uint8_t const* noteOn);

    /** Forgets the note-off for the key of this note-on or note-off. False when there was none. */
    bool removeNoteOffFor (uint8_t const* note);

    /** Takes one out, each channel's note-offs before its controllers. False when there is none. */
    bool take (VstMidiEvent& event) { return count != 0 && takeFirst (event); }

    void clear() { *this = {}; }

private:
    static constexpr size_t numKeys = 128;
    static constexpr uint8_t controllers[] { 64, 120, 123 }; // pedal, all sound off, all notes off
    static constexpr size_t slotsPerChannel = numKeys + std::size (controllers);

    void put (uint8_t channel, size_t slot, uint8_t value);
    bool takeFirst (VstMidiEvent& event);

    std::array<uint8_t, 16 * slotsPerChannel> slots {}; // the message's last byte plus 1; 0 for none
    int count = 0;
};

} // namespace Vto
