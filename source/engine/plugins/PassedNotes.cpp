#include "engine/plugins/PassedNotes.h"

#include "engine/plugins/MidiMessage.h"

#include <algorithm>
#include <utility>

namespace Vto
{
namespace
{
bool begins (MidiMessage message) { return message.isNoteOn() || message.isPedalPress(); }
bool ends (MidiMessage message) { return message.isNoteOff() || message.isPedalRelease(); }
} // namespace

bool PassedNotes::follow (uint8_t const* came, uint8_t* sent, bool passes, NoteReleases& due)
{
    MidiMessage const message { came };

    if (! ends (message) && ! (begins (message) && passes))
        return passes;

    auto& number = sentAs[message.channel()][message.isController() ? pedal : came[1] & 0x7f];
    auto const former = std::exchange (number, std::nullopt);

    if (passes && begins ({ sent }))
        number = sent[1];

    if (! former || (passes && sent[1] == *former))
        return passes;

    uint8_t const release[] { came[0], *former, ends (message) ? came[2] : (uint8_t) 0 };

    if (ends (message))
        std::copy (std::begin (release), std::end (release), sent);
    else
        due.add (release); // the key was struck again, and is another note now

    return true;
}

void PassedNotes::releaseMoved (NoteReleases& due) const
{
    for (int channel = 0; channel < numChannels; ++channel)
    {
        for (int key = 0; key < numKeys; ++key)
        {
            if (auto const number = sentAs[channel][key]; number && *number != key)
            {
                uint8_t const release[] { (uint8_t) (0x80 | channel), *number, 0 };
                due.add (release);
            }
        }
    }
}

} // namespace Vto
