#include "engine/sampler/PlainWavStream.h"

#include <fmt/format.h>

namespace Vto
{
namespace
{
constexpr int chunkHeaderSize = 8, firstChunk = 12;

std::string readBytes (juce::InputStream& file, juce::int64 count)
{
    std::string bytes ((size_t) count, 0);
    file.read (bytes.data(), (int) count);
    return bytes;
}

std::string chunkHeader (std::string const& name, uint32_t length)
{
    length = juce::ByteOrder::swapIfBigEndian (length);
    return name + std::string ((char const*) &length, sizeof length);
}

std::string chunk (std::string const& name, std::string const& body)
{
    return chunkHeader (name, (uint32_t) body.size()) + body + std::string (body.size() & 1, 0);
}

/** What is needed of the file, and where its frames lie. */
struct Layout
{
    std::string format, sampler;
    juce::int64 dataStart = 0, dataLength = 0;
};

// The sizes are written last. A recorder that crashed, or that wrote into a pipe, leaves 0 or a placeholder, and a file
// may have been cut: the frames go on for as long as there are bytes.
Layout layoutOf (juce::InputStream& file)
{
    constexpr juce::int64 mostKept = 4096; // of a chunk: over a hundred loops
    Layout layout;

    if (! file.setPosition (0) || readBytes (file, 4) != "RIFF")
        return layout;

    auto const fileEnd = file.getTotalLength();
    auto const saidEnd = chunkHeaderSize + (juce::int64) (uint32_t) file.readInt();
    bool const isFinished = saidEnd > firstChunk && saidEnd <= fileEnd;
    auto const riffEnd = isFinished ? saidEnd : fileEnd;

    if (readBytes (file, 4) != "WAVE")
        return layout;

    for (juce::int64 next = firstChunk; next < riffEnd && next + chunkHeaderSize <= fileEnd;)
    {
        file.setPosition (next);
        auto const name = readBytes (file, 4);
        juce::int64 const start = next + chunkHeaderSize, length = (uint32_t) file.readInt(), rest = fileEnd - start;

        if (name == "data")
        {
            bool const isUnknown = length == 0 && (! isFinished || start >= riffEnd);
            layout.dataStart = start;
            layout.dataLength = std::min<juce::int64> (isUnknown ? UINT32_MAX : length, rest);

            if (isUnknown)
                break;
        }

        if (length > rest)
            break;

        if (name == "fmt ")
            layout.format = readBytes (file, std::min (length, mostKept));
        else if (name == "smpl")
            layout.sampler = chunk (name, readBytes (file, std::min (length, mostKept)));

        next = start + length + (length & 1);
    }

    return layout;
}

/** Names what JUCE cannot decode; empty for all others. */
std::string problemOf (std::string const& format)
{
    constexpr size_t leastSize = 16, channelsAt = 2, bitsAt = 14, extendedEncodingAt = 24;
    constexpr int mostChannels = 256; // JUCE never finishes a frame that is wider than its buffer
    constexpr int pcm = 1, floatingPoint = 3, extended = 0xfffe;

    if (format.size() < leastSize)
        return "an unknown format";

    auto const numberAt = [&] (size_t at) { return (int) juce::ByteOrder::littleEndianShort (&format[at]); };
    int const bits = numberAt (bitsAt), channels = numberAt (channelsAt);
    int encoding = numberAt (0);

    if (encoding == extended && format.size() > extendedEncodingAt + 1)
        encoding = numberAt (extendedEncodingAt);

    switch (encoding)
    {
        case pcm:
        case floatingPoint: break;
        case 2:
        case 17: return "ADPCM";
        case 6: return "A-law";
        case 7: return "mu-law";
        default: return fmt::format ("encoding {}", encoding);
    }

    if (bits % 8 != 0 || bits > 32)
        return fmt::format ("{}-bit {}", bits, encoding == pcm ? "PCM" : "float");

    return channels > mostChannels ? fmt::format ("{} channels", channels) : "";
}
} // namespace

std::string PlainWavStream::findUnplayableFormat (juce::InputStream& file)
{
    auto const layout = layoutOf (file);
    return layout.dataLength > 0 ? problemOf (layout.format) : std::string();
}

std::unique_ptr<PlainWavStream> PlainWavStream::of (std::unique_ptr<juce::InputStream> file)
{
    auto const layout = layoutOf (*file);

    if (layout.dataLength == 0 || ! problemOf (layout.format).empty())
        return nullptr;

    auto plain = std::make_unique<PlainWavStream>();
    plain->header = chunkHeader ("RIFF", UINT32_MAX) + "WAVE" + chunk ("fmt ", layout.format) + layout.sampler
                    + chunkHeader ("data", (uint32_t) layout.dataLength);
    plain->dataStart = layout.dataStart;
    plain->dataLength = layout.dataLength;
    plain->file = std::move (file);
    return plain;
}

// The file follows only when it is read: a compressed one has to be unpacked all the way.
bool PlainWavStream::setPosition (juce::int64 to)
{
    position = std::clamp<juce::int64> (to, 0, getTotalLength());
    return true;
}

int PlainWavStream::read (void* buffer, int numBytes)
{
    auto const wanted = (int) std::min<juce::int64> (numBytes, getTotalLength() - position);
    int done = 0;

    if (position < (juce::int64) header.size())
        done = (int) header.copy ((char*) buffer, (size_t) wanted, (size_t) position);

    if (done < wanted && file->setPosition (dataStart + position + done - (juce::int64) header.size()))
        done += std::max (file->read ((char*) buffer + done, wanted - done), 0);

    position += done;
    return done;
}
} // namespace Vto
