#include "wrapper/EngineAccess.h"

std::unique_ptr<Vto::PluginInterface> CreateEngine (Vto::HostInterface& host, const juce::File& contentFolder,
                                                    const juce::String& archiveName)
{
    try
    {
        return Vto::PluginInterface::create (&host, contentFolder.getFullPathName().toStdString(),
                                             archiveName.toStdString());
    }
    catch (...)
    {
        return nullptr;
    }
}

juce::String ReadContentSku (const juce::File& archive)
{
    const juce::String description (Vto::loadPluginDescription (archive.getFullPathName().toStdString()));
    return juce::JSON::parse (description)["SKU"].toString();
}
