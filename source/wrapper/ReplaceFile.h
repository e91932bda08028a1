#pragma once

#include <juce_core/juce_core.h>

#include <string_view>

// Writes beside the file and then renames, so that it is always either the old one or the new one, whole.
// The framework's own ways take a short write to a full disk for a success.
juce::Result ReplaceFile (const juce::File&, std::string_view bytes);
