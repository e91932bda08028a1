/*
 * Builds the models for one hosted plug-in and makes them reachable through a single set of text
 * paths. A path is parsed into the key of one model; parameter paths and slots both end at the
 * automation model, which maps an id to a plug-in index and reads through the cache. On
 * destruction edits are finished first, then wrapper and map are set to null, and the models go
 * last.
 */
#include "datamodel/plugin/ZunPluginWrapperDataModel.h"

#include "datamodel/CachingElement.h"
#include "datamodel/ElementPaths.h"
#include "datamodel/plugin/ExtendedPluginInstanceDataModel.h"
#include "datamodel/plugin/NamedDataModels.h"
#include "datamodel/plugin/PluginWrapperDataModel.h"
#include "datamodel/plugin/ProgramEditPageDataModel.h"
#include "datamodel/plugin/SlotDataModels.h"

namespace
{
std::optional<int> ToPluginParameterIndex (AutomationParameter parameter)
{
    constexpr auto first = AutomationParameter::firstPluginId;

    // The upper bound is exclusive. An id of first + 5 gives index 5, and first + numPluginIds
    // gives none.
    if (parameter.id < first || parameter.id >= first + AutomationParameter::numPluginIds)
        return std::nullopt;

    return parameter.id - first;
}

std::optional<int> ParseSubTabPath (const juce::String& path)
{
    // "SubTab/2" stands for page 2, while "CurrentSubTab" gives -1, the element that follows the
    // shown page.
    return path == "CurrentSubTab" ? ProgramEditPageDataModel::currentPage : ParseNumberAfterPrefix ("SubTab/", path);
}
} // namespace

// Members are built in the order of declaration and destroyed in reverse. Several hold references
// to earlier ones, such as namedParameters to cachedParameters and slots to automation, so a model
// has to stay below those it uses.
struct ZunPluginWrapperDataModel::Models
{
    ZunPluginWrapperDataModel& owner;
    ThreadQueues& queues;

    // The parameters come first, so that they let go of a dying wrapper before any widget hears of it.
    PluginWrapperDataModel parameters { queues, owner.pluginWrapper };
    CachingDataModel<int> cachedParameters { parameters };
    CollatingDataModel<AutomationParameter> automation {};
    NamedPluginParameterDataModel namedParameters { owner.pluginWrapper, cachedParameters };
    ExtendedPluginInstanceDataModel information { owner.pluginWrapper };
    NamedExtendedPluginInstanceDataModel namedInformation { information, information.extendedInformation };
    ParameterIndexDataModel slots { owner.parameterMap, automation };
    ParameterMapSetterDataModel slotSetters { owner.parameterMap };
    ProgramEditPageDataModel pages { owner.tab, owner.parameterMap };
};

// Models takes references to pluginWrapper, parameterMap and tab, so the class has to declare
// these three before models.
ZunPluginWrapperDataModel::ZunPluginWrapperDataModel (ThreadQueues& queues, PluginWrapper* wrapper)
    : pluginWrapper (wrapper), models (new Models { *this, queues })
{
    using Path = const juce::String&;

    // automation starts out empty. Without this entry neither the parameter paths nor the slots
    // would reach the plug-in's parameters.
    models->automation.Add (models->cachedParameters, ToPluginParameterIndex);

    paths.Add (models->automation, ParseAutomationParameterPath);
    paths.Add (models->automation, ParsePluginParameterPath);
    paths.Add (models->namedParameters, AfterPrefix ("Parameter/Named/"));
    // The space after "PageIndex" keeps these paths apart from those of the setters, which have a
    // slash there.
    paths.Add (models->slots, [] (Path path) { return ParseParameterIndexPath ("PageIndex ", path); });
    paths.Add (models->slotSetters, [] (Path path) { return ParseParameterIndexPath ("PageIndex/Set/", path); });
    paths.Add (models->pages, ParseSubTabPath);
    paths.Add (models->information, [] (Path path) { return ParseNumberAfterPrefix ("Info/Index/", path); });
    paths.Add (models->namedInformation, AfterPrefix ("Info/Named/"));
}

ZunPluginWrapperDataModel::~ZunPluginWrapperDataModel()
{
    // Writes under way and open gestures still need the wrapper, so this has to come before it is
    // set to null.
    models->parameters.FinishEdits();

    // Elements that live on let go, and tell their listeners, while all models still stand.
    pluginWrapper.Set (nullptr);
    parameterMap.Set (nullptr);
}
