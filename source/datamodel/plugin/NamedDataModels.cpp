#include "datamodel/plugin/NamedDataModels.h"

#include "datamodel/DelegatingElements.h"

void NamedDataModel::SetNames (int count, const std::function<juce::String (int)>& getName)
{
    indices.clear();

    for (int index = 0; index < count; ++index)
        indices[getName (index)] = index;

    for (const auto& [name, element] : GetLiveElements<DelegatingElement>())
        element->target.Set (FindTarget (name));
}

ElementPointer NamedDataModel::CreateElement (const juce::String& name)
{
    return std::make_shared<DelegatingElement> (FindTarget (name));
}

ElementPointer NamedDataModel::FindTarget (const juce::String& name)
{
    const auto entry = indices.find (name);
    return entry != indices.end() ? numbered.GetElement (entry->second).Get() : nullptr;
}

NamedPluginParameterDataModel::NamedPluginParameterDataModel (ConstProperty<PluginWrapper*>& pluginWrapper,
                                                              NumericDataModel<int>& parameters)
    : NamedDataModel (parameters), watcher (pluginWrapper, [this, &pluginWrapper] { Rebuild (pluginWrapper); })
{
    Rebuild (pluginWrapper);
}

void NamedPluginParameterDataModel::Rebuild (PluginWrapper* wrapper)
{
    SetNames (wrapper != nullptr ? wrapper->GetPluginNumParameters() : 0,
              [wrapper] (int index) { return wrapper->GetPluginParameterName (index); });
}

NamedExtendedPluginInstanceDataModel::NamedExtendedPluginInstanceDataModel (
    NumericDataModel<int>& items, ConstProperty<AudioPluginInstanceExtendedInformation*>& source)
    : NamedDataModel (items)
{
    source.Connect (&NamedExtendedPluginInstanceDataModel::Rebuild, this);
    Rebuild (source);
}

void NamedExtendedPluginInstanceDataModel::Rebuild (AudioPluginInstanceExtendedInformation* information)
{
    SetNames (information != nullptr ? information->GetNumInformation() : 0,
              [information] (int index) { return information->GetInformationName (index); });
}
