// The only place where the wrapper calls into the engine's library. Tests link another engine in its place.
#pragma once

#include "engine/shell/PluginInterface.h"

#include <juce_core/juce_core.h>

// Null when the engine cannot be made. It never throws.
std::unique_ptr<Vto::PluginInterface> CreateEngine (Vto::HostInterface&, const juce::File& contentFolder,
                                                    const juce::String& archiveName);

// The "SKU" and the "vstid" of the archive's plug-in description; empty when it names none.
juce::String ReadContentSku (const juce::File& archive);
juce::String ReadContentProductCode (const juce::File& archive);
