// A WAV file as JUCE is shown it: the format, the sampler's chunk and the frames, and nothing else.
//
// JUCE parses every chunk that it knows and believes what they say. A damaged list of labels, a piece of XML or an odd
// format can hang it or crash it.
#pragma once

#include <juce_core/juce_core.h>

namespace Vto
{
class PlainWavStream : public juce::InputStream
{
public:
    /** Of a file that was cut short, or never finished, what is there. Null without frames, or in a format that cannot
       be played. */
    static std::unique_ptr<PlainWavStream> of (std::unique_ptr<juce::InputStream> file);

    /** The name of such a format, such as "ADPCM"; empty for what is playable or no WAV file at all. */
    static std::string findUnplayableFormat (juce::InputStream& file);

    juce::int64 getTotalLength() override { return (juce::int64) header.size() + dataLength; }
    juce::int64 getPosition() override { return position; }
    bool isExhausted() override { return position >= getTotalLength(); }
    bool setPosition (juce::int64 to) override;
    int read (void* buffer, int numBytes) override;

private:
    std::unique_ptr<juce::InputStream> file;
    std::string header; // all that comes before the frames
    juce::int64 dataStart = 0, dataLength = 0, position = 0;
};
} // namespace Vto
