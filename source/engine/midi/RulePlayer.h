// The base of the players that apply one rule to each message, by the values of its moment.
#pragma once

#include "engine/midi/Keys.h"

#include <bitset>

namespace Vto
{

/** They keep no record of their notes: a value that moves between a note-on and its note-off parts the two.
    A bypass does not, as a note that began during one ends untouched. */
class RulePlayer : public VtoMidiPlayer
{
public:
    using VtoMidiPlayer::VtoMidiPlayer;

    class RuleVoice : public MidiPlayerVoice
    {
    public:
        explicit RuleVoice (RulePlayer* player) : MidiPlayerVoice (player), unheardKeys (player->unheardKeys) {}

        /** False keeps the event from the players that follow. */
        virtual bool applyRule (VstMidiEvent& event) = 0;

        bool handleMidiEvent (VstMidiEvent& event) final
        {
            auto const key = (size_t) (channelOf (event) * numKeys + keyOf (event));

            if (isNoteOn (event))
                unheardKeys.reset (key);

            return (isNoteOff (event) && unheardKeys[key]) || applyRule (event);
        }

        void bypassChanged (bool) final { unheardKeys.set(); }

    private:
        std::bitset<numMidiChannels * numKeys>& unheardKeys;
    };

private:
    std::bitset<numMidiChannels * numKeys> unheardKeys; // not struck since the last bypass; outlives the voices
};

} // namespace Vto
