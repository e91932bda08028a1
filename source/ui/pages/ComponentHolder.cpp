/*
 * Passes two states down a tree of widget holders: whether they are on screen and whether they are
 * focussed. The root learns the first from the component that it lies in, a child from its parent.
 * The tab collects the holders that have to do with the focus, listens to the hovering of those
 * that accept it, and focusses the one under the mouse. When an acceptance changes, it drops these
 * connections and makes them anew a little later.
 */
#include "ui/pages/ComponentHolder.h"

using AcceptsFocus = BoundsData::AcceptsFocus;

/** Tells a root widget whether the component that it lies in is on screen. */
class ComponentHolder::ParentComponentWatcher : private juce::ComponentListener
{
public:
    explicit ParentComponentWatcher (ConnectableComponent& root) : watched (root)
    {
        watched.addComponentListener (this);
        // Called by hand, since the widget may have a parent already, for which no callback would
        // come.
        componentParentHierarchyChanged (watched);
        Follow (watched.parentShown, parent.showing);
    }

    ~ParentComponentWatcher() override { watched.removeComponentListener (this); }

private:
    void componentParentHierarchyChanged (juce::Component&) override
    {
        parent.watchedComponent.Set (watched.getParentComponent());
    }

    ConnectableComponent& watched;
    ComponentShowingListener parent;
};

// The widget is declared before the watcher, which needs it here and still needs it when it is
// destroyed.
ComponentHolder::ComponentHolder (std::unique_ptr<ConnectableComponent> widget)
    : component (std::move (widget)), watcher (std::make_unique<ParentComponentWatcher> (*component))
{
}

ComponentHolder::ComponentHolder (ComponentHolder&&) noexcept = default;
ComponentHolder::~ComponentHolder() = default;

void ComponentHolder::AddChild (ComponentHolder child)
{
    // From here on the child follows its parent widget, so the watcher, which sets the same
    // "parentShown", has to go first.
    child.watcher.reset();
    component->addChildComponent (*child.component);
    child.SetFocussed (focussed);
    Follow (child.component->parentShown, component->shown);
    // This can move the holders in the vector, so pointers from CollectHolders must not be kept
    // across it.
    children.push_back (std::move (child));
}

void ComponentHolder::SetFocussed (bool isFocussed)
{
    focussed = isFocussed;
    component->SetFocussed (focussed);

    for (auto& child : children)
        child.SetFocussed (focussed);
}

void ComponentHolder::CollectHolders (std::vector<ComponentHolder*>& holders)
{
    if (component->acceptsFocus != AcceptsFocus::No)
        holders.push_back (this);

    if (component->acceptsFocus == AcceptsFocus::Children)
        for (auto& child : children)
            child.CollectHolders (holders);
}

GuiScriptableContainerComponent::GuiScriptableContainerComponent (ComponentHolder rootHolder)
    : root (std::move (rootHolder))
{
    root.GetComponent().addComponentListener (this);
    addAndMakeVisible (root.GetComponent());

    showing.watchedComponent.Set (this);
    showing.showing.Connect (*this, [this] { Focus (nullptr); });
    StartTracking();
}

GuiScriptableContainerComponent::~GuiScriptableContainerComponent()
{
    StopTracking();
    showing.showing.DisconnectListener (*this);
    root.GetComponent().removeComponentListener (this);
}

void GuiScriptableContainerComponent::InvalidateFocus()
{
    StopTracking();
    // Several changes before the update lead to a single new search.
    triggerAsyncUpdate();
}

void GuiScriptableContainerComponent::StartTracking()
{
    // CollectHolders appends, so "tracked" must be empty here, as StopTracking leaves it.
    root.CollectHolders (tracked);

    for (auto* holder : tracked)
    {
        auto& widget = holder->GetComponent();
        widget.focusAcceptance.Connect (&GuiScriptableContainerComponent::InvalidateFocus, this);

        if (widget.focusAcceptance.Get() == AcceptsFocus::Yes)
            widget.hovered.Connect (*this, [this, holder] (bool over) { Focus (over ? holder : nullptr); });
    }
}

void GuiScriptableContainerComponent::StopTracking()
{
    for (auto* holder : std::exchange (tracked, {}))
    {
        holder->GetComponent().focusAcceptance.DisconnectListener (*this);
        holder->GetComponent().hovered.DisconnectListener (*this);
    }
}

void GuiScriptableContainerComponent::Focus (ComponentHolder* holder)
{
    auto* previous = std::exchange (focusedHolder, holder);
    if (previous == holder)
        return;

    // The old holder goes first: if it enclosed the new one, clearing it afterwards would clear
    // the new one too.
    if (previous != nullptr)
        previous->SetFocussed (false);
    if (holder != nullptr)
        holder->SetFocussed (true);
}

void GuiScriptableContainerComponent::componentMovedOrResized (juce::Component& widget, bool, bool)
{
    // Rounded, since 400 x 0.6f is a hair more than 240, and the extra line would show the editor's background.
    const auto area = widget.getBounds().toFloat().transformedBy (widget.getTransform()).toNearestIntEdges();
    // The right and bottom edges count, not the size: a widget 400 wide at x = 10, scaled by 0.5,
    // needs 205.
    setSize (std::max (0, area.getRight()), std::max (0, area.getBottom()));
}
