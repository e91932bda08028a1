#include "engine/plugins/PassedNotes.h"

#include <algorithm>
#include <utility>

namespace Vto
{

bool PassedNotes::follow (uint8_t const* came, uint8_t* sent, bool passes, NoteReleases& due)
{
    MidiMessage const message { came };

    if (! message.letsGo() && ! (message.putsDown() && passes))
        return passes;

    auto& number = sentAs[message.channel()][KeysDown::placeOf (message)];
    auto const former = std::exchange (number, std::nullopt);

    if (passes && MidiMessage { sent }.putsDown())
        number = sent[1];

    if (! former || (passes && sent[1] == *former))
        return passes;

    uint8_t const release[] { came[0], *former, message.letsGo() ? came[2] : (uint8_t) 0 };

    if (message.letsGo())
        std::copy (std::begin (release), std::end (release), sent);
    else
        due.add (release); // the key was struck again, and is another note now

    return true;
}

void PassedNotes::expect (KeysDown const& down)
{
    constexpr uint8_t pedalController = 64;

    for (int channel = 0; channel < KeysDown::numChannels; ++channel)
        for (int place = 0; place <= KeysDown::numKeys; ++place)
            if (down.has (channel, place))
                sentAs[channel][place] = (uint8_t) (place == KeysDown::pedal ? pedalController : place);
}

void PassedNotes::releaseMoved (NoteReleases& due) const
{
    for (int channel = 0; channel < KeysDown::numChannels; ++channel)
    {
        for (int key = 0; key < KeysDown::numKeys; ++key)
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
