// What the MIDI players share about messages and keys.
#pragma once

#include "engine/plugins/MidiMessage.h"
#include "engine/plugins/MidiPlayer.h"

#include <optional>

namespace Vto
{

/** The upper half of a status byte. */
namespace MidiKind
{
enum : uint8_t
{
    noteOff = 0x80,
    noteOn = 0x90,
    polyPressure = 0xa0,
    controller = 0xb0,
    programChange = 0xc0,
    channelPressure = 0xd0,
    system = 0xf0
};
}

constexpr int numKeys = 128, numMidiChannels = 16;

inline int kindOf (VstMidiEvent const& event) { return event.midiData[0] & 0xf0; }
inline int channelOf (VstMidiEvent const& event) { return event.midiData[0] & 0x0f; }
inline uint8_t keyOf (VstMidiEvent const& event) { return event.midiData[1] & 0x7f; }
inline uint8_t velocityOf (VstMidiEvent const& event) { return event.midiData[2] & 0x7f; }

/** A note-on without velocity counts as a note-off. */
inline bool isNoteOn (VstMidiEvent const& event) { return MidiMessage { event.midiData }.isNoteOn(); }
inline bool isNoteOff (VstMidiEvent const& event) { return MidiMessage { event.midiData }.isNoteOff(); }
inline bool isNote (VstMidiEvent const& event) { return isNoteOn (event) || isNoteOff (event); }

inline bool isKey (int number) { return number >= 0 && number < numKeys; }
inline uint8_t nearestKey (int64_t number) { return (uint8_t) std::clamp<int64_t> (number, 0, numKeys - 1); }

/** Keys, velocities and controller values as parameters. */
inline uint8_t dataByteAt (float v) { return (uint8_t) choose (v, 128); }
inline float valueOfDataByte (int byte) { return (float) byte / 127; }

/** A parameter's text function that shows the whole number which choose() selects from a range. */
inline std::function<std::string (float)> numberText (int lowest, int highest)
{
    return [=] (float v) { return std::to_string (lowest + choose (v, highest - lowest + 1)); };
}

/** What a player did with the note-on of each key, so that the note-off follows it although parameters have moved. */
template <class Treatment>
class KeyMemory
{
public:
    /** The treatment of this note message: the present one, unless the key's note has had another. */
    Treatment follow (VstMidiEvent const& note, Treatment const& present)
    {
        auto& key = keys[channelOf (note)][keyOf (note)];

        if (isNoteOn (note) && ! key.isDown)
            key.treatment = present;

        key.isDown = isNoteOn (note);
        return key.treatment.value_or (present);
    }

    void forget (VstMidiEvent const& noteOff) { keys[channelOf (noteOff)][keyOf (noteOff)] = {}; }

private:
    struct Key
    {
        std::optional<Treatment> treatment;
        bool isDown = false;
    };

    Key keys[numMidiChannels][numKeys];
};

} // namespace Vto
