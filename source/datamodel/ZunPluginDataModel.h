#pragma once

#include "datamodel/modifiers/StandardModifiersDataModel.h"
#include "datamodel/plugin/ZunPluginWrapperDataModel.h"

/** The one model that the pages of an editor talk to: the modifiers over the paths of the plug-in. */
class ZunPluginDataModel : public NumericDataModel<juce::String>
{
public:
    /** The wrapper may be null, and may die before the model. The queues outlive it. */
    ZunPluginDataModel (ThreadQueues& queues, PluginWrapper* wrapper)
        : pluginWrapper (wrapper), wrapperModel (queues, wrapper)
    {
        Follow (wrapperModel.pluginWrapper, pluginWrapper);
        Follow (wrapperModel.parameterMap, parameterMap);
        BindBothWays (tab, wrapperModel.tab);
        BindBothWays (tab, modifiers.currentTab);
    }

    ElementHandle GetElement (const juce::String& path) override { return modifiers.GetElement (path); }

    /** After every build of a page. */
    void InitialiseModifiers (StandardModifiersDataModelInitialisationInterface& description)
    {
        modifiers.Initialise (description);
    }

    PluginWrapperProperty pluginWrapper;
    TrackingProperty<ProgramEditParameterMap> parameterMap;
    ConstProperty<TabIndex> tab;

private:
    ZunPluginWrapperDataModel wrapperModel;
    StandardModifiersDataModel modifiers { wrapperModel };
};
