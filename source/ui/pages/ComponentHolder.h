// The ownership of a tab's widgets, and which of them is focussed.
#pragma once

#include "ui/controls/Motion.h"
#include "ui/widgets/Widget.h"

/** Owns a widget and the holders of its children, and hands "shown" and "focussed" down to them. */
class ComponentHolder
{
public:
    explicit ComponentHolder (std::unique_ptr<ConnectableComponent>);
    ComponentHolder (ComponentHolder&&) noexcept;
    ~ComponentHolder();

    ConnectableComponent& GetComponent() const { return *component; }

    void AddChild (ComponentHolder);
    void SetFocussed (bool);

    /** Appends the holders whose widgets may take the focus or leave it to their children. */
    void CollectHolders (std::vector<ComponentHolder*>&);

private:
    class ParentComponentWatcher;

    std::unique_ptr<ConnectableComponent> component;
    std::unique_ptr<ParentComponentWatcher> watcher; // only while this is the root
    std::vector<ComponentHolder> children;
    bool focussed = false;
};

/** One tab. It is as large as its root widget, and focusses the widget under the mouse. */
class GuiScriptableContainerComponent : public juce::Component,
                                        public TypedSignalListener<void>,
                                        private juce::ComponentListener,
                                        private juce::AsyncUpdater
{
public:
    explicit GuiScriptableContainerComponent (ComponentHolder root);
    ~GuiScriptableContainerComponent() override;

    /** Looks again, a little later, which widgets take the focus. */
    void InvalidateFocus();

private:
    void StartTracking();
    void StopTracking();
    void Focus (ComponentHolder*);

    void handleAsyncUpdate() override { StartTracking(); }
    void componentMovedOrResized (juce::Component&, bool, bool) override;

    ComponentHolder root;
    ComponentShowingListener showing;
    ComponentHolder* focusedHolder = nullptr;
    std::vector<ComponentHolder*> tracked;
};
