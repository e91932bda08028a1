// Sound files made in memory.
#pragma once

#include "tools/support/Signals.h"

#include <juce_audio_formats/juce_audio_formats.h>

/** One signal for each channel. The values are those of JUCE's WAV writer, such as "MidiUnityNote". */
inline std::string encode (juce::AudioFormat&& format, std::vector<signals::Signal> const& channels, double rate,
                           int bits, juce::StringPairArray const& values = {})
{
    std::vector<float const*> rows;
    for (auto const& channel : channels)
        rows.push_back (channel.data());

    juce::MemoryBlock bytes;
    std::unique_ptr<juce::AudioFormatWriter> (format.createWriterFor (new juce::MemoryOutputStream (bytes, false), rate,
                                                                      (unsigned) rows.size(), bits, values, 0))
        ->writeFromFloatArrays (rows.data(), (int) rows.size(), (int) channels[0].size());
    return { bytes.begin(), bytes.end() };
}

/** In floating point, so every value comes back as it was. */
inline std::string wavOf (std::vector<signals::Signal> const& channels, double rate = 48000)
{
    return encode (juce::WavAudioFormat(), channels, rate, 32);
}

inline std::string flacOf (std::vector<signals::Signal> const& channels, double rate = 48000)
{
    return encode (juce::FlacAudioFormat(), channels, rate, 24);
}
