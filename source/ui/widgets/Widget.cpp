/*
 * Gives page widgets their common behaviour: placing, visibility, focus and the running of
 * actions. The constructor binds every element of the context to one callback, which works out
 * visibility and focus acceptance again. Visibility depends on the focus rule and on
 * IsDataModelValid, and focus acceptance in turn depends on visibility, so the one is updated
 * before the other. Bounds are set when the parent changes or is resized.
 */
#include "ui/widgets/Widget.h"

#include "ui/widgets/RelativeBounds.h"
#include "ui/widgets/RepaintManager.h"

ElementHandle WidgetContext::GetElement (const juce::String& handleName) const
{
    const auto found = handles.handlesByName.find (handleName);
    return found == handles.handlesByName.end() ? ElementHandle() : found->second;
}

std::vector<ActionCallback> WidgetContext::GetActions (int trigger) const
{
    std::vector<ActionCallback> found;
    // Actions without a function are dropped here, so RunActions can call those it gets from here
    // without a test.
    std::copy_if (actions.begin(), actions.end(), std::back_inserter (found),
                  [trigger] (const ActionCallback& action) { return action.trigger == trigger && action.run; });
    return found;
}

ConnectableComponent::ConnectableComponent (const juce::String& name, const WidgetContext& context)
    : acceptsFocus (context.bounds.acceptsHWFocus), bounds (context.bounds)
{
    const auto onChange = [this] (int changes) { OnElementChanged (changes); };
    for (const auto& handle : context.handles.handles)
        watched.emplace_back (handle, onChange);
    for (const auto& handle : context.handles.invalidatingHandles)
        invalidating.emplace_back (handle, onChange);

    setComponentID (name);
    // A singular transform has no inverse, which is needed to map points back into the widget, so
    // it is left out.
    if (! bounds.transform.isSingularity())
        setTransform (bounds.transform);

    focussed.Connect (&ConnectableComponent::UpdateVisibility, this);
    parentShown.Connect (&ConnectableComponent::UpdateShown, this);

    if (acceptsFocus == BoundsData::AcceptsFocus::Yes)
    {
        mouse.down = [this] { focusRequested.Emit(); };
        mouse.enter = [this] { hovered.Emit (true); };
        mouse.exit = [this] { hovered.Emit (false); };
    }

    UpdateVisibility();
    // Needed even after the line above: setVisible calls visibilityChanged only when the state
    // changes, and a component starts out invisible.
    UpdateFocusAcceptance();
}

void ConnectableComponent::RequestRepaint (juce::Rectangle<int> area)
{
    if (auto* manager = findParentComponentOfClass<RepaintManager>())
        manager->RequestRepaint (*this, area);
    else
        repaint (area);
}

void ConnectableComponent::AddFullSize (juce::Component& child)
{
    fullSize.push_back (&child);
    addAndMakeVisible (child);
    child.setBounds (getLocalBounds());
}

bool ConnectableComponent::RunActions (std::vector<ActionCallback> actions, const juce::Component* argument)
{
    // The pointer and the copied list are local, so the loop can go on checking after an action
    // has deleted the widget; the remaining actions are then skipped.
    const SafePointer<juce::Component> alive (this);
    for (const auto& action : actions)
        if (alive != nullptr)
            action.run (argument);
    return alive != nullptr;
}

void ConnectableComponent::resized()
{
    for (auto* child : fullSize)
        child->setBounds (getLocalBounds());
}

void ConnectableComponent::visibilityChanged()
{
    UpdateFocusAcceptance();
    UpdateShown();
}

void ConnectableComponent::OnElementChanged (int changes)
{
    if (changes & (nameChange | enabledChange))
        UpdateVisibility();
    if (changes & enabledChange)
        UpdateFocusAcceptance();
}

void ConnectableComponent::UpdateVisibility()
{
    using When = BoundsData::WhenVisible;
    // WhenFocussed makes the right side true, so the widget shows with the focus. The remaining
    // choice makes it false, so the widget shows without.
    const auto wanted =
        bounds.whenVisible == When::Always || focussed.Get() == (bounds.whenVisible == When::WhenFocussed);
    setVisible (wanted && IsDataModelValid());
}

void ConnectableComponent::UpdateFocusAcceptance()
{
    const auto canBeEdited = [] (const Binding<>& element) { return element->IsEnabled() && element->IsEditable(); };
    // One editable element is enough. A widget that watches none accepts no focus, as any_of is
    // false for an empty list.
    const auto accepts = isVisible() && IsDataModelValid() && std::any_of (watched.begin(), watched.end(), canBeEdited);
    focusAcceptance.Set (accepts ? acceptsFocus : BoundsData::AcceptsFocus::No);
}

bool ConnectableComponent::IsDataModelValid() const
{
    using Mode = BoundsData::WhenDataModelInvalid;
    const auto mode = bounds.showWhenDataModelInvalid;
    const auto isEnabled = [] (const Binding<>& element) { return element->IsEnabled(); };
    const auto counts = [mode] (const Binding<>& element)
    { return element->IsEnabled() && (mode == Mode::Hide || element->GetName().isNotEmpty()); };

    // Every invalidating element must be enabled, but of the watched ones a single one that counts
    // will do. In Hide mode being enabled counts; otherwise the element needs a name too. Watching
    // nothing is valid.
    return std::all_of (invalidating.begin(), invalidating.end(), isEnabled)
           && (mode == Mode::Show || watched.empty() || std::any_of (watched.begin(), watched.end(), counts));
}

void ConnectableComponent::UpdateBounds()
{
    const auto* parent = getParentComponent();
    const auto& area = bounds.bounds;

    if (bounds.boundsType == BoundsData::BoundsType::Absolute)
    {
        // Rounds outwards: x 1.5 with width 2 covers 1 to 4.
        setBounds (LimitArea (area).getSmallestIntegerContainer());
    }
    else if (bounds.boundsType == BoundsData::BoundsType::Relative)
    {
        PlaceByExpressions (*this, bounds.relativeBounds, bounds.origin);
    }
    else if (parent != nullptr)
    {
        const auto scaled = LimitArea (area * juce::Point (float (parent->getWidth()), float (parent->getHeight())));
        // Cuts position and size separately: in a parent 101 wide, x and width of 0.5 each give
        // 50, which leaves the last pixel free.
        setBounds (int (scaled.getX()), int (scaled.getY()), int (scaled.getWidth()), int (scaled.getHeight()));
    }
}
