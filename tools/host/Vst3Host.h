#pragma once

// A VST3 host in its smallest form. It knows a plug-in only through the format, as any other host does.

#include <juce_audio_processors/juce_audio_processors.h>

/** What the bundle says that it holds. */
std::vector<juce::PluginDescription> ScanVst3 (const juce::File& bundle);

/** An instance of the bundle's first plug-in. Throws with the reason when there is none. */
std::unique_ptr<juce::AudioPluginInstance> LoadVst3 (const juce::File& bundle);
