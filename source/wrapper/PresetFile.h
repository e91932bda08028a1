// ".xpl" files: a state block and the description of its plug-in, as XML.
#pragma once

#include <juce_audio_processors/juce_audio_processors.h>

class AudioPluginInstanceWithPresets;

namespace PresetLoadResult
{
inline constexpr int valid = 0;
inline constexpr int parseError = 1;
inline constexpr int otherPlugin = 4;
inline constexpr int invalidData = 5;
inline constexpr int newerVersion = 6;
inline constexpr int unknownVersion = 7;
inline constexpr int parameterMismatch = 8;
inline constexpr int notReady = 9;
} // namespace PresetLoadResult

juce::String PresetLoadResultText (int result);

namespace PluginPresetFile
{
struct Contents
{
    int result = PresetLoadResult::valid;
    juce::MemoryBlock state {};
    juce::String presetName {};
};

struct WriteResult
{
    int code = 0;
    juce::String error;
};

Contents Read (const juce::File&, const juce::PluginDescription& expectedPlugin);

// Answers a PresetLoadResult. A file that fails leaves the sound as it was.
int LoadInto (const juce::File&, AudioPluginInstanceWithPresets*);

// A failed write leaves the old file.
WriteResult Write (const juce::File&, const juce::MemoryBlock& state, const juce::PluginDescription&,
                   const juce::String& presetName);
} // namespace PluginPresetFile
