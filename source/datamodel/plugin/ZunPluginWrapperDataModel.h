#pragma once

#include "datamodel/DataModel.h"
#include "datamodel/plugin/ProgramEditParameterMap.h"
#include "datamodel/plugin/WrapperWatchers.h"

/** Everything of the hosted plug-in by path: parameters, program-edit slots and pages, display information.
    Elements that outlive this model or the plug-in's wrapper are disabled. */
class ZunPluginWrapperDataModel : public NumericDataModel<juce::String>
{
public:
    ZunPluginWrapperDataModel (ThreadQueues&, PluginWrapper*);
    ~ZunPluginWrapperDataModel() override;

    ElementHandle GetElement (const juce::String& path) override { return paths.GetElement (path); }

    PluginWrapperProperty pluginWrapper;
    TrackingProperty<ProgramEditParameterMap> parameterMap;
    ConstProperty<TabIndex> tab;

private:
    struct Models;

    const std::unique_ptr<Models> models;
    CollatingDataModel<juce::String> paths;
};
