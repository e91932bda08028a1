#include "engine/plugins/NoteReleases.h"

#include "engine/plugins/MidiMessage.h"

#include <algorithm>

namespace Vto
{

void NoteReleases::add (uint8_t const* bytes)
{
    MidiMessage const message { bytes };

    if (message.isNoteOff())
    {
        put (message.channel(), bytes[1] & 0x7f, bytes[2]);
    }
    else if (message.endsNotes())
    {
        auto const place = std::find (std::begin (controllers), std::end (controllers), bytes[1]) - controllers;
        put (message.channel(), numKeys + (size_t) place, bytes[2]);
    }
}

void NoteReleases::addNoteOffFor (uint8_t const* noteOn)
{
    put (MidiMessage { noteOn }.channel(), noteOn[1] & 0x7f, 0);
}

bool NoteReleases::removeNoteOffFor (uint8_t const* note)
{
    if (std::exchange (slots[MidiMessage { note }.channel() * slotsPerChannel + (note[1] & 0x7f)], 0) == 0)
        return false;

    --count;
    return true;
}

void NoteReleases::put (uint8_t channel, size_t slot, uint8_t value)
{
    if (std::exchange (slots[channel * slotsPerChannel + slot], (uint8_t) ((value & 0x7f) + 1)) == 0)
        ++count;
}

bool NoteReleases::takeFirst (VstMidiEvent& event)
{
    auto const found = std::find_if (slots.begin(), slots.end(), [] (uint8_t slot) { return slot != 0; });
    auto const place = (size_t) (found - slots.begin()), slot = place % slotsPerChannel;
    bool const isKey = slot < numKeys;

    uint8_t const bytes[] { (uint8_t) ((isKey ? 0x80 : 0xb0) | place / slotsPerChannel),
                            isKey ? (uint8_t) slot : controllers[slot - numKeys], (uint8_t) (*found - 1) };
    Ostrak::initVstMidiEvent (event, bytes);
    *found = 0;
    --count;
    return true;
}

} // namespace Vto
