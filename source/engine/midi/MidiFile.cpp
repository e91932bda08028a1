/*
 * Turns the bytes of a Standard MIDI File into events with absolute ticks. read() checks the size
 * and loads the file, parse() reads the header and walks the chunks, and a TrackReader for each
 * track appends to the one MidiFile that they share. The events thus stand track by track, not
 * merged by time. A broken header gives no file at all, while a broken track ends early and keeps
 * the events read until then.
 */
#include "engine/midi/MidiFile.h"

#include "engine/framework/Files.h"

#include <algorithm>
#include <filesystem>

namespace Vto
{
namespace
{
constexpr uint8_t statusBit = 0x80, sysex = 0xf0, sysexEscape = 0xf7, meta = 0xff;
constexpr uint8_t endOfTrack = 0x2f, setTempo = 0x51;

/** Reads nothing past its end: it gives zeros there, and has failed from then on. */
class ByteReader
{
public:
    explicit ByteReader (std::string_view bytes) : rest (bytes) {}

    bool isAtEnd() const { return rest.empty(); }
    uint8_t peek() const { return isAtEnd() ? 0 : (uint8_t) rest.front(); }

    /** As many of them as there are. */
    std::string_view take (size_t count)
    {
        failed = failed || count > rest.size();
        auto const taken = rest.substr (0, count);
        rest.remove_prefix (taken.size());
        return taken;
    }

    uint32_t bigEndian (size_t numBytes)
    {
        uint32_t number = 0;

        for (char const next : take (numBytes))
            number = number << 8 | (uint8_t) next;

        return number;
    }

    uint8_t byte() { return (uint8_t) bigEndian (1); }

    /** Seven bits a byte, in four bytes at most. */
    uint32_t variableLength()
    {
        // The top bit says that another byte follows: 0x81 0x48 gives 1 * 128 + 72 = 200.
        uint32_t number = 0;

        for (int i = 0; i < 4; ++i)
        {
            uint8_t const next = byte();
            number = number << 7 | (next & 0x7f);

            if (next < statusBit)
                return number;
        }
        failed = true;
        return 0;
    }

    bool failed = false;

private:
    std::string_view rest;
};

class TrackReader
{
public:
    TrackReader (std::string_view bytes, MidiFile& file, bool followsTempo)
        : in (bytes), file (file), followsTempo (followsTempo)
    {
    }

    void read()
    {
        for (bool goesOn = true; goesOn && ! in.isAtEnd();)
        {
            tick += in.variableLength();
            goesOn = readEvent();

            // Leaves before lastTick is touched, so an event that is cut off does not lengthen the
            // file; the end-of-track event does count.
            if (in.failed)
                return;

            file.lastTick = std::max (file.lastTick, tick);
        }
    }

private:
    bool readEvent()
    {
        // A data byte in place of a status repeats the status of the last channel message and is
        // left unread for readMessage(). Meta and sysex events do not change runningStatus; before
        // the first message it is 0, which fails below.
        uint8_t const status = in.peek() >= statusBit ? in.byte() : runningStatus;

        if (status == meta)
            return readMeta();

        if (status == sysex || status == sysexEscape)
            in.take (in.variableLength());
        else if (status >= statusBit && status < sysex)
            readMessage (status);
        else
            in.failed = true; // no telling where the next event begins

        return true;
    }

    void readMessage (uint8_t status)
    {
        bool const isShort = (status & 0xe0) == 0xc0; // program change and channel pressure
        uint8_t const first = in.byte(), second = isShort ? 0 : in.byte();
        runningStatus = status;

        // A data byte of 0x80 or more drops the message but not the track. Short messages get 0xff
        // as their second byte, a value that no real data byte can have.
        if (! in.failed && first < statusBit && second < statusBit)
            add ({ tick, 0, { status, first, isShort ? (uint8_t) 0xff : second } });
    }

    bool readMeta()
    {
        uint8_t const type = in.byte();
        auto const data = in.take (in.variableLength());

        // 500000 microseconds a quarter make 60e6 / 500000 = 120 beats a minute; a tempo of zero
        // is passed over, as it cannot be divided by.
        if (type == setTempo && data.size() == 3 && followsTempo && ! in.failed)
            if (auto const microseconds = ByteReader (data).bigEndian (3); microseconds != 0)
                add ({ tick, 0, {}, (float) (60e6 / microseconds) });

        return type != endOfTrack;
    }

    void add (MidiFile::Event event)
    {
        event.track = (uint16_t) file.numTracks;
        file.events.push_back (event);
    }

    ByteReader in;
    MidiFile& file;
    bool const followsTempo;
    int64_t tick = 0;
    uint8_t runningStatus = 0;
};
} // namespace

std::optional<MidiFile> MidiFile::parse (std::string_view bytes)
{
    ByteReader in (bytes);

    if (in.take (4) != "MThd")
        return {};

    // The stored length decides where the chunks begin, so a header with more than the six known
    // bytes is still passed over whole.
    ByteReader header (in.take (in.bigEndian (4)));
    header.take (2); // the format: the tracks play together in any case
    auto const tracksAnnounced = header.bigEndian (2);
    auto const division = (int) header.bigEndian (2);

    // A file in time code counts frames a second and ticks a frame; a second is then its quarter note.
    bool const isTimeCode = division >= 0x8000;
    MidiFile file;
    // In time code, 0xe728 means 256 - 231 = 25 frames of 40 ticks each, hence 1000 ticks a
    // quarter.
    file.ticksPerQuarter = isTimeCode ? (256 - (division >> 8)) * (division & 0xff) : division;

    if (header.failed || file.ticksPerQuarter == 0)
        return {};

    if (isTimeCode)
        file.events.push_back ({ 0, 0, {}, 60 });

    while (file.numTracks < tracksAnnounced && ! in.isAtEnd())
    {
        auto const type = in.take (4);
        // Chunks of another type are passed over by their length and do not count as tracks. One
        // that claims more than is left gets what there is.
        auto const chunk = in.take (in.bigEndian (4));

        if (type == "MTrk")
        {
            TrackReader (chunk, file, ! isTimeCode).read();
            ++file.numTracks;
        }
    }
    return file;
}

std::optional<MidiFile> MidiFile::read (std::string const& path)
{
    constexpr uintmax_t headerSize = 14, largest = 64 << 20;

    std::error_code error;
    auto const size = std::filesystem::file_size (path, error); // an error for all but regular files

    if (error || size < headerSize || size > largest)
        return {};

    auto const bytes = Ostrak::readWholeFile (path);
    return bytes ? parse (*bytes) : std::nullopt;
}

} // namespace Vto
