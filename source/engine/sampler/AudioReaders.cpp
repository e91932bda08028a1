/*
 * Turns a stream of sound data into a decoder, and its frames into interleaved floats.
 * createAudioReader picks the decoder by the first bytes and refuses what callers could not hold.
 * readInterleaved then copies a stretch of the result, piece by piece.
 */
#include "engine/sampler/AudioReaders.h"

#include "engine/sampler/FlacCheck.h"
#include "engine/sampler/PlainWavStream.h"

#include <filesystem>

namespace Vto
{
std::unique_ptr<juce::AudioFormatReader> createAudioReader (std::unique_ptr<juce::InputStream> stream, bool seenBefore)
{
    // The fifth byte stays zero and ends the text that is compared below.
    char signature[5] {};
    if (stream == nullptr || stream->read (signature, 4) != 4)
        return nullptr;

    std::unique_ptr<juce::AudioFormatReader> reader;

    if (std::string_view (signature) == "fLaC")
    {
        // The signature and the check have both moved the stream, so it is rewound before JUCE
        // reads the header.
        if ((seenBefore || flacMatchesItsHeader (*stream)) && stream->setPosition (0))
            reader.reset (juce::FlacAudioFormat().createReaderFor (stream.release(), true));
    }
    else if (auto wav = PlainWavStream::of (std::move (stream)))
    {
        reader.reset (juce::WavAudioFormat().createReaderFor (wav.release(), true));
    }

    // readMetaData keeps the length in 32 bits, so a longer file is refused here.
    bool const playable = reader != nullptr && reader->numChannels >= 1 && reader->sampleRate >= 1
                          && reader->lengthInSamples >= 1 && reader->lengthInSamples <= INT32_MAX;
    return playable ? std::move (reader) : nullptr;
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
    // For a mono file and two channels this is 1, and the index below then picks row 0 for the
    // right channel too.
    int const numRead = std::min (channels, (int) reader.numChannels);

    for (int64_t done = 0; done < frames; done += pieceLength)
    {
        auto const length = (int) std::min<int64_t> (frames - done, pieceLength);
        bool const read = reader.read (rows, numRead, position + done, length);

        for (int i = 0; i < length; ++i)
            for (int channel = 0; channel < channels; ++channel)
            {
                // A piece that fails is silent as a whole. A NaN fails the comparison below and
                // becomes 0 as well.
                float const value = read ? piece[std::min (channel, numRead - 1)][i] : 0;
                *out++ = std::abs (value) < loudest ? value : 0;
            }
    }
}
} // namespace Vto
