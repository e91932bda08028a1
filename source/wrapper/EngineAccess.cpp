#include "wrapper/EngineAccess.h"

// No engine is linked yet, so the plug-in passes audio through.

std::unique_ptr<Vto::PluginInterface> CreateEngine (Vto::HostInterface&, const juce::File&, const juce::String&)
{
    return nullptr;
}

juce::String ReadContentSku (const juce::File&) { return {}; }
