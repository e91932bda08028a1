#include "engine/sampler/PlainWavStream.h"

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

bool isUsualFormat (std::string const& format)
{
    constexpr size_t leastSize = 16, channelsAt = 2, bitsAt = 14;
    constexpr int mostChannels = 256; // JUCE never finishes a frame that is wider than its buffer

    if (format.size() < leastSize)
        return false;

    int const bits = juce::ByteOrder::littleEndianShort (&format[bitsAt]);
    return juce::ByteOrder::littleEndianShort (&format[channelsAt]) <= mostChannels && bits % 8 == 0 && bits <= 32;
}
} // namespace

std::unique_ptr<PlainWavStream> PlainWavStream::of (std::unique_ptr<juce::InputStream> file)
{
    constexpr juce::int64 mostKept = 4096; // of a chunk: over a hundred loops

    if (! file->setPosition (0) || readBytes (*file, 4) != "RIFF")
        return nullptr;

    auto const fileEnd = file->getTotalLength();
    auto const riffEnd = std::min (chunkHeaderSize + (juce::int64) (uint32_t) file->readInt(), fileEnd);

    if (readBytes (*file, 4) != "WAVE")
        return nullptr;

    auto plain = std::make_unique<PlainWavStream>();
    std::string format, sampler;

    for (juce::int64 next = firstChunk; next < riffEnd && next + chunkHeaderSize <= fileEnd;)
    {
        file->setPosition (next);
        auto const name = readBytes (*file, 4);
        juce::int64 const start = next + chunkHeaderSize, length = (uint32_t) file->readInt();

        if (start + length > fileEnd)
            return nullptr;

        if (name == "fmt ")
            format = readBytes (*file, std::min (length, mostKept));
        else if (name == "smpl")
            sampler = chunk (name, readBytes (*file, std::min (length, mostKept)));
        else if (name == "data")
            std::tie (plain->dataStart, plain->dataLength) = std::pair (start, length);

        next = start + length + (length & 1);
    }

    if (! isUsualFormat (format) || plain->dataLength == 0)
        return nullptr;

    plain->header = chunkHeader ("RIFF", UINT32_MAX) + "WAVE" + chunk ("fmt ", format) + sampler
                    + chunkHeader ("data", (uint32_t) plain->dataLength);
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
