#pragma once

#include <cstdint>

namespace Vto
{
/** Names for the few things that routing asks of three MIDI bytes. */
struct MidiMessage
{
    uint8_t const* bytes;

    uint8_t channel() const { return bytes[0] & 0x0f; }
    bool isNoteOn() const { return kind() == 0x90 && bytes[2] > 0; }
    bool isNoteOff() const { return kind() == 0x80 || (kind() == 0x90 && bytes[2] == 0); }
    bool isController() const { return kind() == 0xb0; }
    bool isPressure() const { return kind() == 0xd0; }
    bool isBend() const { return kind() == 0xe0; }
    bool isPedalPress() const { return isPedal() && bytes[2] >= 64; }
    bool isPedalRelease() const { return isPedal() && bytes[2] < 64; }
    bool putsDown() const { return isNoteOn() || isPedalPress(); } // a key or the pedal
    bool letsGo() const { return isNoteOff() || isPedalRelease(); }
    bool isAllNotesOff() const { return isController() && (bytes[1] == 120 || bytes[1] == 123); }
    bool endsNotes() const { return letsGo() || isAllNotesOff(); }

private:
    uint8_t kind() const { return bytes[0] & 0xf0; }
    bool isPedal() const { return isController() && bytes[1] == 64; }
};
} // namespace Vto
