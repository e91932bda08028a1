#pragma once

#include "engine/plugins/MidiMessage.h"
#include "engine/plugins/NoteReleases.h"

#include <algorithm>
#include <array>

namespace Vto
{
/** What the player did while nothing could be played: which keys went up, and where pedals, wheels and pressure stand
    by now. New notes are not kept, they would come late. */
class MissedMidi
{
public:
    void add (uint8_t const* bytes)
    {
        releases.add (bytes);

        if (MidiMessage const message { bytes }; message.isController() && bytes[1] < firstModeMessage)
            keep (message.channel() * slotsPerChannel + bytes[1], bytes);
        else if (message.isPressure() || message.isBend())
            keep (message.channel() * slotsPerChannel + firstModeMessage + (message.isBend() ? 1 : 0), bytes);
    }

    /** Takes one out, the ends of notes first. False when there is none. */
    bool take (VstMidiEvent& event)
    {
        if (releases.take (event))
            return true;

        if (numKept == 0)
            return false;

        auto const found = std::find_if (kept.begin(), kept.end(), [] (Bytes const& bytes) { return bytes[0] != 0; });
        Ostrak::initVstMidiEvent (event, found->data());
        *found = {};
        --numKept;
        return true;
    }

private:
    using Bytes = std::array<uint8_t, 3>;
    static constexpr int firstModeMessage = 120, slotsPerChannel = firstModeMessage + 2;

    void keep (int slot, uint8_t const* bytes)
    {
        numKept += kept[(size_t) slot][0] == 0 ? 1 : 0;
        kept[(size_t) slot] = { bytes[0], bytes[1], bytes[2] };
    }

    NoteReleases releases;
    std::array<Bytes, 16 * slotsPerChannel> kept {}; // the last of each kind
    int numKept = 0;
};
} // namespace Vto
