#include "tools/host/Vst3Host.h"

std::vector<juce::PluginDescription> ScanVst3 (const juce::File& bundle)
{
    juce::OwnedArray<juce::PluginDescription> found;
    juce::VST3PluginFormat().findAllTypesForFile (found, bundle.getFullPathName());

    std::vector<juce::PluginDescription> descriptions;
    for (const auto* description : found)
        descriptions.push_back (*description);
    return descriptions;
}

std::unique_ptr<juce::AudioPluginInstance> LoadVst3 (const juce::File& bundle)
{
    juce::String error = "no plug-in found";
    if (const auto descriptions = ScanVst3 (bundle); ! descriptions.empty())
        if (auto plugin =
                juce::VST3PluginFormat().createInstanceFromDescription (descriptions.front(), 48000, 512, error))
            return plugin;

    throw std::runtime_error ((bundle.getFullPathName() + ": " + error).toStdString());
}
