// WAV and FLAC data, decoded by JUCE.
#pragma once

#include <juce_audio_formats/juce_audio_formats.h>

namespace Vto
{
/** FLAC by its signature, else WAV. Null for a null stream and for data that is neither, or damaged, or empty.
    Data that was seen before is spared the search for its last frame. */
std::unique_ptr<juce::AudioFormatReader> createAudioReader (std::unique_ptr<juce::InputStream> stream,
                                                            bool seenBefore = false);

/** Null unless the path is absolute and names a regular file. */
std::unique_ptr<juce::InputStream> openOnDisk (std::string const& path);

/** Frames of one or two channels; a mono file fills both. What cannot be read, or is no number, comes as silence. */
void readInterleaved (juce::AudioFormatReader& reader, int64_t position, int64_t frames, int channels, float* out);
} // namespace Vto
