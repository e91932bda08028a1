#pragma once

#include "datamodel/DataModel.h"
#include "datamodel/plugin/WrapperWatchers.h"

/** The elements of a numbered model by name. An element stays with its name when the names move, and is disabled
    while nothing bears it. Of equal names the last one counts. */
class NamedDataModel : public SimpleDataModel<juce::String>
{
protected:
    explicit NamedDataModel (NumericDataModel<int>& numberedModel) : numbered (numberedModel) {}

    void SetNames (int count, const std::function<juce::String (int index)>& getName);

private:
    ElementPointer CreateElement (const juce::String& name) override;
    ElementPointer FindTarget (const juce::String& name);

    NumericDataModel<int>& numbered;
    std::map<juce::String, int> indices;
};

class NamedPluginParameterDataModel : public NamedDataModel
{
public:
    NamedPluginParameterDataModel (ConstProperty<PluginWrapper*>& pluginWrapper, NumericDataModel<int>& parameters);

private:
    void Rebuild (PluginWrapper*);

    PluginStateWatcher watcher;
};

class NamedExtendedPluginInstanceDataModel : public NamedDataModel
{
public:
    NamedExtendedPluginInstanceDataModel (NumericDataModel<int>& items,
                                          ConstProperty<AudioPluginInstanceExtendedInformation*>& source);

private:
    void Rebuild (AudioPluginInstanceExtendedInformation*);
};
