#pragma once

#include "datamodel/DataModel.h"
#include "datamodel/plugin/ParameterLink.h"
#include "datamodel/plugin/WrapperWatchers.h"

/** The parameters of the hosted plug-in by their index. */
class PluginWrapperDataModel : public SimpleDataModel<int>, private ParameterLink::Receiver
{
public:
    PluginWrapperDataModel (ThreadQueues&, ConstProperty<PluginWrapper*>& pluginWrapper);

    /** Before the end of the model: the plug-in gets the writes that are under way, the host the end of each gesture.
     */
    void FinishEdits();

private:
    ElementPointer CreateElement (const int& index) override;
    void Reload();

    void OnChanged (int index, float value) override;
    void OnWritten (int index, float value) override;
    void OnWriteDone (int index, bool overtaken) override;

    ThreadQueues& queues;
    ConstProperty<PluginWrapper*>& pluginWrapper;
    std::unique_ptr<ParameterLink> link;
    PluginStateWatcher watcher { pluginWrapper, [this] { Reload(); } };
};
