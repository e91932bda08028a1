/*
 * Turns the data of a page's components into live widgets, and walks the same data to preload
 * pictures and to check a page's size. A component is either a built-in widget or names a
 * definition with children of its own, so all three walks go down recursively and share one guard
 * against definitions that contain themselves. While building, each level rewrites the handle
 * names for the level below it. Building sets no limit on depth or number; the size check does,
 * and throws when a page exceeds it.
 */
#include "ui/pages/ComponentFactory.h"

#include "ui/controls/Focus.h"
#include "ui/widgets/PageComplaint.h"

namespace
{
using DefinitionEntry = ComponentDefinitionMap::value_type;

/** The definitions that a walk through a component is inside of. */
class Nesting
{
public:
    explicit Nesting (const ComponentDefinitionMap& all) : definitions (all) {}

    /** Null for a built-in widget, for an unknown name and for a definition that the walk is inside of already. */
    const DefinitionEntry* Enter (const ComponentData& component)
    {
        // Each entry that is returned needs one Leave() once its children are done. Null has added
        // nothing to the path and must not be followed by a Leave().
        const auto* entry = Find (component);
        return entry == nullptr || IsInside (*entry) ? nullptr : path.emplace_back (entry);
    }

    bool WouldRepeat (const ComponentData& component) const
    {
        // Tells a definition inside of itself from an unknown name, for both of which Enter()
        // gives null.
        const auto* entry = Find (component);
        return entry != nullptr && IsInside (*entry);
    }

    void Leave() { path.pop_back(); }
    int GetDepth() const { return int (path.size()); }

private:
    const DefinitionEntry* Find (const ComponentData& component) const
    {
        // Only a component without a built-in type may be cast below. The cast is unchecked and
        // relies on such a record being custom component data.
        if (component.type != nullptr)
            return nullptr;

        const auto entry = definitions.find (static_cast<const CustomComponent::Data&> (*component.record).type);
        return entry != definitions.end() ? &*entry : nullptr;
    }

    bool IsInside (const DefinitionEntry& entry) const
    {
        return std::find (path.begin(), path.end(), &entry) != path.end();
    }

    // The path holds addresses of this map's entries, so the map must outlive the walk and stay
    // unchanged during it.
    const ComponentDefinitionMap& definitions;
    std::vector<const DefinitionEntry*> path;
};

/** On a page the mouse decides what is focussed. Only overlays take the hardware focus by themselves. */
void RefuseHWFocus (juce::Component& component)
{
    if (auto* focusable = dynamic_cast<HWFocusable*> (&component))
        focusable->acceptsHWFocus = false;

    // A widget can hold focusable parts at any depth, so the children are visited even when the
    // component itself is not focusable.
    for (auto* child : component.getChildren())
        RefuseHWFocus (*child);
}

/** A word alone, as "Data" or "Invalid", is a place that was left open. The plug-in's parameters and values do not come
    and go, as others do. */
bool LeadsNowhere (const juce::String& path, const ElementHandle& element)
{
    // With no element, "Data" passes as an open place, while a path with a slash or a space counts
    // as a mistake.
    if (! element)
        return path.containsAnyOf ("/ ");

    // An element that exists is reported only if what it finally resolves to is disabled, and only
    // on these two kinds of path.
    return (path.contains ("/Named/") || path.contains ("Parameter "))
           && ! element->Resolve (ResolveMode::ThroughAll)->IsEnabled();
}

// Builds a component with all that lies inside it. CreateComponent() fills the fields by position,
// so their order matters.
struct Builder
{
    using Child = CustomComponentDefinition::ChildComponentDefinition;

    NumericDataModel<juce::String>& model;
    ActionHandlerFactory* handlers;
    PageAssets& assets;
    OverlaySupport& overlays;
    Nesting nesting;
    std::vector<std::pair<const CustomComponentDefinition*, const Child*>> places {}; // from the tab inwards

    ComponentHolder Create (const ComponentData& component, const BoundsData& bounds,
                            const ParameterRemapping& remapping)
    {
        const auto& record = *component.record;

        if (component.type != nullptr)
            return CreateWidget (*component.type, record, MakeContext (record, bounds, remapping), remapping);

        const auto* entry = nesting.Enter (component);
        // An unknown name or a definition inside of itself becomes an empty place, which ends the
        // recursion and lets the rest of the page be built.
        if (entry == nullptr)
            return CreateEmptyPlace (bounds);

        const auto& definition = entry->second.first;
        auto holder = CreateCustom (definition, record, MakeContext (record, bounds, remapping), remapping);
        // The children are made between Enter() and Leave(), so that one which names this
        // definition again is recognised. They get this component's remapping as the base of their
        // own.
        AddChildren (holder, definition, remapping);
        nesting.Leave();
        return holder;
    }

    WidgetContext MakeContext (const ComponentDataBase& record, const BoundsData& bounds,
                               const ParameterRemapping& remapping) const
    {
        const auto find = [&] (const juce::String& name)
        {
            const auto path = RemapHandleName (remapping, name);
            const auto element = model.GetElement (path);
            // Only complains: the element is returned all the same, and the widget is still built.
            if (LeadsNowhere (path, element))
                ComplainOfPath (path, name);
            return element;
        };
        return { bounds, ResolveHandles (record, bounds, find), assets, overlays, {} };
    }

    /** The path is written in a map around the widget, or else in the widget itself. */
    void ComplainOfPath (const juce::String& path, const juce::String& handleName) const
    {
        const auto complain = [&] (auto& place, const juce::String& key) {
            ComplainOfPage (place.first->Locate (*place.second) + ": " + key + ": " + path.quoted()
                            + " does not exist");
        };

        // Searched from the tab inwards, so if several maps hold the same path, the outermost is
        // named.
        for (const auto& place : places)
            for (const auto& [key, value] : place.second->remapping.map)
                if (value == path)
                    return complain (place, "\"map\": " + key.quoted());

        // No map holds the path, so it is blamed on the innermost component, under the key that
        // its handle was read from. The page's top component has no place around it, and nothing
        // is reported for it.
        if (! places.empty())
        {
            const auto& keys = places.back().second->componentData.handleKeys;
            const auto key = keys.find (handleName);
            complain (places.back(), (key != keys.end() ? key->second : "additionalInvalidatingHandles").quoted());
        }
    }

    template <class Action>
    ActionCallback Answer (const Action& action, const ParameterRemapping& remapping) const
    {
        // Without handlers the action keeps its trigger but gets an empty callback.
        if (handlers == nullptr)
            return { int (action.onAction), {} };

        return { int (action.onAction), handlers->RequestCallback (action.handler, action.handleName,
                                                                   action.additionalData, model, remapping) };
    }

    ComponentHolder CreateEmptyPlace (const BoundsData& bounds) const
    {
        const WidgetContext context { bounds, {}, assets, overlays, {} };
        return ComponentHolder (std::make_unique<ConnectableComponent> (juce::String(), context));
    }

    ComponentHolder CreateWidget (const WidgetType& type, const ComponentDataBase& record, WidgetContext context,
                                  const ParameterRemapping& remapping) const
    {
        // Only a touch overlay's record brings actions of its own, and only an overlay keeps its
        // hardware focus.
        const auto* overlay = dynamic_cast<const TouchOverlayData*> (&record);
        if (overlay != nullptr)
            for (const auto& action : overlay->actions)
                context.actions.push_back (Answer (action, remapping));

        auto widget = type.create (record, context);
        if (overlay == nullptr)
            RefuseHWFocus (*widget);
        return ComponentHolder (std::move (widget));
    }

    ComponentHolder CreateCustom (const CustomComponentDefinition& definition, const ComponentDataBase& record,
                                  WidgetContext context, const ParameterRemapping& remapping) const
    {
        // These actions belong to the definition as a whole and not to one of its copies, so they
        // are remapped as for copy 0.
        for (const auto& action : definition.actions)
            context.actions.push_back (Answer (action, MakeChildRemapping (remapping, action.remapping, 0)));

        return ComponentHolder (std::make_unique<CustomComponent> (
            static_cast<const CustomComponent::Data&> (record), context, definition.backgroundData,
            definition.ignoreMousePresses, definition.hideMorrelBounds));
    }

    void AddChildren (ComponentHolder& parent, const CustomComponentDefinition& definition,
                      const ParameterRemapping& remapping)
    {
        // Each copy moves a child by the child's own width: one at x 10 and 50 wide appears at 10,
        // 60 and 110. The copy's number also goes into the remapping, so that copies can lead to
        // different handles.
        for (unsigned copy = 0; copy < definition.GetNumCopies(); ++copy)
            for (const auto& child : definition.componentsData)
            {
                auto bounds = child.bounds;
                bounds.bounds.translate (float (copy) * bounds.bounds.getWidth(), 0);
                bounds.origin = definition.Locate (child);

                // On the list only while the child is built, so that a complaint from inside it
                // can name the places around it.
                places.emplace_back (&definition, &child);
                parent.AddChild (
                    Create (child.componentData, bounds, MakeChildRemapping (remapping, child.remapping, int (copy))));
                places.pop_back();
            }
    }
};

void Preload (PageAssets& assets, Nesting& nesting, const juce::File& folder, const ComponentData& component)
{
    const auto* entry = nesting.Enter (component);
    // Built-in widgets load their own pictures, from the folder of the definition around them.
    if (entry == nullptr)
        return component.record->PreloadAssets (assets, folder);

    // From here inwards the definition's own folder replaces the one that was passed in.
    const auto& [definition, ownFolder] = entry->second;
    assets.origin = definition.origin + ": \"backgroundData\"";
    assets.PreloadFilmStrip (1, definition.backgroundData.focussed.image, ownFolder);
    assets.PreloadFilmStrip (1, definition.backgroundData.unfocussed.image, ownFolder);

    for (const auto& child : definition.componentsData)
    {
        // Set again for each child, because the walk through the one before may have left its own
        // origin here.
        assets.origin = definition.Locate (child);
        Preload (assets, nesting, ownFolder, child.componentData);
    }
    nesting.Leave();
}

/** Adds the widgets inside `copies` of a component to the total. */
void Count (Nesting& nesting, const ComponentData& component, juce::uint64 copies, juce::uint64& total)
{
    using namespace ComponentFactory;

    // The component itself is in the total already, added by the caller. Only what lies inside it
    // is counted here.
    const auto* entry = nesting.Enter (component);
    if (entry == nullptr)
        return;

    const auto& definition = entry->second.first;
    const auto refuse = [entry] (const char* key, const juce::String& mistake)
    { throw std::runtime_error ((entry->first.quoted() + ": \"" + key + "\": " + mistake).toStdString()); };

    // The depth includes the definition just entered.
    if (nesting.GetDepth() > deepestNesting)
        refuse ("componentsData", "nested more than " + juce::String (deepestNesting) + " levels deep");

    // Copies multiply on the way down: in a definition with 4 copies each child counts 4 times,
    // and if such a child has 3 copies of its own, each of its children counts 12 times.
    copies *= definition.GetNumCopies();

    for (const auto& child : definition.componentsData)
    {
        // Tested before going deeper, so a page whose copies multiply is refused without being
        // walked to its end. It also means that `copies` is within the limit whenever it is
        // multiplied again.
        if ((total += copies) > mostComponents)
            refuse (definition.GetNumCopies() > 1 ? "repeats" : "componentsData",
                    "the page would have more than " + juce::String (mostComponents) + " components");

        // Reported but not refused. The call below then returns at once, as the definition cannot
        // be entered twice.
        if (nesting.WouldRepeat (child.componentData))
            ComplainOfPage (definition.Locate (child) + ": \"type\": this would lie inside of itself");

        Count (nesting, child.componentData, copies, total);
    }
    nesting.Leave();
}
} // namespace

ComponentHolder ComponentFactory::CreateComponent (NumericDataModel<juce::String>& model,
                                                   ActionHandlerFactory* handlers,
                                                   const ComponentDefinitionMap& definitions, PageAssets& assets,
                                                   const ComponentData& component, const BoundsData& bounds,
                                                   OverlaySupport& overlays)
{
    // The outermost component starts with an empty remapping, so its handle names are taken as
    // they are written until a child's map changes them.
    return Builder { model, handlers, assets, overlays, Nesting (definitions) }.Create (component, bounds, {});
}

void ComponentFactory::PreloadAssets (PageAssets& assets, const ComponentDefinitionMap& definitions,
                                      const juce::File& folder, const ComponentData& component)
{
    Nesting nesting (definitions);
    Preload (assets, nesting, folder, component);
}

void ComponentFactory::CheckSize (const ComponentDefinitionMap& definitions,
                                  const std::vector<ComponentData>& components)
{
    Nesting nesting (definitions);
    // The components at the top count, too, and are tested before the walk, as Count() adds only
    // what lies inside them.
    juce::uint64 total = components.size();

    if (total > mostComponents)
        throw std::runtime_error ("\"tabs\": more than " + std::to_string (mostComponents));

    // One total runs through all components, so the limit holds for them together. The path is
    // empty again after each, since every definition entered has been left.
    for (const auto& component : components)
        Count (nesting, component, 1, total);
}
