// Reads a Standard MIDI File. Events of equal time keep their order, which a general reader does not promise.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace Vto
{

struct MidiFile
{
    /** A channel message, or a change of tempo. */
    struct Event
    {
        int64_t tick = 0; // from the start of the file
        uint16_t track = 0;
        uint8_t bytes[3] {}; // 0xff in place of a second data byte that the message does not have
        float tempo = 0;     // beats a minute; 0 in a message
    };

    /** Nothing for what is no such file. Of a damaged track, the part before the damage is kept. */
    static std::optional<MidiFile> parse (std::string_view bytes);

    /** Opens only a regular file: a pipe or a device might never end. */
    static std::optional<MidiFile> read (std::string const& path);

    std::vector<Event> events; // track after track
    size_t numTracks = 0;
    int ticksPerQuarter = 96;
    int64_t lastTick = 0; // the end of the longest track
};

} // namespace Vto
