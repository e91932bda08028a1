#pragma once

#include <juce_core/juce_core.h>

#include <string_view>

// What a host saves of the plug-in. Integers are 32-bit little-endian:
//   "ULMS", preset index, the engine's chunk, preset name in UTF-8, length of that name, "PRESETNAME"
// Blocks that end with the chunk have no name. The sign bit of the index tells that the preset was edited.
struct StateBlock
{
    // Fails with what is wrong with the bytes. The chunk points into them.
    juce::Result Read (std::string_view bytes);
    juce::MemoryBlock Write() const;

    int presetIndex = 0;
    std::string_view chunk;
    juce::String presetName;
    bool isEdited = false;
};

inline std::string_view BytesOf (const juce::MemoryBlock& block) { return { block.begin(), block.getSize() }; }
