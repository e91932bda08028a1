// Turns the description of a component into live widgets, custom components level by level.
#pragma once

#include "datamodel/DataModel.h"
#include "ui/pages/ComponentHolder.h"
#include "ui/pages/Definitions.h"

/** Knows what the "handler" of an action means. */
class ActionHandlerFactory
{
public:
    /** Its argument is the component on which the action fired, or null. Empty: no action. */
    using Callback = std::function<void (const juce::Component*)>;

    virtual ~ActionHandlerFactory() = default;
    virtual Callback RequestCallback (juce::String handler, juce::String handleName, juce::String additionalData,
                                      NumericDataModel<juce::String>&, ParameterRemapping) = 0;
};

namespace ComponentFactory
{
/** More widgets than this, or deeper nesting, is a mistake in a page, which would freeze the host while it opens. */
constexpr int mostComponents = 10000, deepestNesting = 64;

/** A custom component without a definition, or inside itself, is an empty place. The handlers may be null. */
ComponentHolder CreateComponent (NumericDataModel<juce::String>&, ActionHandlerFactory*, const ComponentDefinitionMap&,
                                 PageAssets&, const ComponentData&, const BoundsData&, OverlaySupport&);

/** Starts loading every picture that the component and its children name. */
void PreloadAssets (PageAssets&, const ComponentDefinitionMap&, const juce::File& folder, const ComponentData&);

/** Throws, naming the definition, when these components together would pass one of the limits. */
void CheckSize (const ComponentDefinitionMap&, const std::vector<ComponentData>&);
} // namespace ComponentFactory
