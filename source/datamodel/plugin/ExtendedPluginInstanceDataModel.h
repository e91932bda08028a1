#pragma once

#include "datamodel/DataModel.h"
#include "datamodel/plugin/WrapperWatchers.h"

/** What the plug-in shows beside its parameters (meters, texts, lists and curves) as read-only elements, by index.
    It polls the plug-in while anybody listens to one of them. */
class ExtendedPluginInstanceDataModel : public SimpleDataModel<int>, private juce::Timer
{
public:
    explicit ExtendedPluginInstanceDataModel (ConstProperty<PluginWrapper*>& pluginWrapper);

    /** Null when there is no plug-in or it publishes nothing. */
    ConstProperty<AudioPluginInstanceExtendedInformation*> extendedInformation;

private:
    ElementPointer CreateElement (const int& index) override;
    void UpdateExtendedInformation (PluginWrapper*);
    void UpdatePolling();
    void timerCallback() override;

    int changeCounter = 0;
    PluginStateWatcher watcher;
};
