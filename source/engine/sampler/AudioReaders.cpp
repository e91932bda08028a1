#include "engine/sampler/AudioReaders.h"

#include <filesystem>

namespace Vto
{
namespace
{
// JUCE believes a chunk's length, and searches a list of labels that is cut short for ever.
bool hasWholeChunks (juce::InputStream& wav)
{
    constexpr int chunkHeaderSize = 8, firstChunk = 12;

    auto const endOfChunk = [&] (juce::int64 start)
    { return start + chunkHeaderSize + (wav.setPosition (start + 4) ? (uint32_t) wav.readInt() : 0); };

    auto const fileEnd = wav.getTotalLength(), riffEnd = std::min (endOfChunk (0), fileEnd);

    for (juce::int64 position = firstChunk; position < riffEnd && position + chunkHeaderSize <= fileEnd;)
    {
        auto const end = endOfChunk (position);
        if (end > fileEnd)
            return false;
        position = end + (end & 1);
    }
    return true;
}

bool isPlayable (juce::AudioFormatReader const& reader)
{
    constexpr unsigned mostChannels = 256; // JUCE never finishes a frame that is wider than its buffer

    return reader.numChannels >= 1 && reader.numChannels <= mostChannels && reader.sampleRate >= 1
           && reader.lengthInSamples >= 1 && reader.lengthInSamples <= INT32_MAX;
}
} // namespace

std::unique_ptr<juce::AudioFormatReader> createAudioReader (std::unique_ptr<juce::InputStream> stream)
{
    char signature[5] {};
    if (stream == nullptr || stream->read (signature, 4) != 4)
        return nullptr;

    bool const isFlac = std::string_view (signature) == "fLaC";
    bool const isWav = std::string_view (signature) == "RIFF" && hasWholeChunks (*stream);
    if (! (isFlac || isWav) || ! stream->setPosition (0))
        return nullptr;

    std::unique_ptr<juce::AudioFormatReader> reader (
        isFlac ? juce::FlacAudioFormat().createReaderFor (stream.release(), true)
               : juce::WavAudioFormat().createReaderFor (stream.release(), true));

    if (reader == nullptr || ! isPlayable (*reader) || (isWav && reader->bitsPerSample % 8 != 0))
        return nullptr;
    return reader;
}

std::unique_ptr<juce::InputStream> openOnDisk (std::string const& path)
{
    std::error_code ignored;
    if (! std::filesystem::path (path).is_absolute() || ! std::filesystem::is_regular_file (path, ignored))
        return nullptr;
    return juce::File (juce::String (path)).createInputStream();
}

void readInterleaved (juce::AudioFormatReader& reader, int64_t position, int64_t frames, int channels, float* out)
{
    constexpr int pieceLength = 4096;
    constexpr float loudest = 1e9f; // a file of floats may hold anything, and sums of it must stay finite
    float piece[2][pieceLength];
    float* const rows[] { piece[0], piece[1] };
    int const numRead = std::min (channels, (int) reader.numChannels);

    for (int64_t done = 0; done < frames; done += pieceLength)
    {
        auto const length = (int) std::min<int64_t> (frames - done, pieceLength);
        bool const read = reader.read (rows, numRead, position + done, length);

        for (int i = 0; i < length; ++i)
            for (int channel = 0; channel < channels; ++channel)
            {
                float const value = read ? piece[std::min (channel, numRead - 1)][i] : 0;
                *out++ = std::abs (value) < loudest ? value : 0;
            }
    }
}
} // namespace Vto
