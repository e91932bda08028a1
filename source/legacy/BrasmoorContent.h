#pragma once

// The legacy products by their four-character ids, and the two folders of the legacy synth.

#include "wrapper/Paths.h"
#include "wrapper/Product.h"

#include <juce_audio_processors/juce_audio_processors.h>

inline bool IsBrasmoorSynth (const juce::PluginDescription& description) { return IsBrasmoorSynthPlugin (description); }
bool IsBrasmoorSynthName (const juce::String& name);

juce::String LegacyProductName (int32_t id);
juce::String LegacyProductIdentifier (int32_t id);
juce::PluginDescription LegacyProductDescription (int32_t id);

/** An empty file when the synth's content is not installed. */
juce::File GetBrasmoorContentFolder (const SynthContentLocations&);

/** Filled with the default content on first use, and never again. */
juce::File GetBrasmoorUserFolder (const SynthContentLocations&);
void InstallBrasmoorUserContent (const juce::File& userFolder, const SynthContentLocations&);
