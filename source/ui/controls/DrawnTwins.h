#pragma once

#include <juce_core/juce_core.h>

#include <string_view>

/** Where the build puts the twin of twice the size that it draws with a picture. The picture's bytes lead to it, so one
   that takes the picture's place does not inherit it. */
inline juce::File GetDrawnTwin (const juce::File& picture, const juce::MemoryBlock& bytes)
{
    const auto fingerprint = std::hash<std::string_view>() ({ bytes.begin(), bytes.getSize() });
    return picture.getSiblingFile ("@2x").getChildFile (juce::String::toHexString (fingerprint) + ".png");
}
