#pragma once

// What the touch widgets share.

#include "ui/touch/knobs/Sliders.h"
#include "ui/widgets/Widget.h"

/** Keeps a touch slider and an element in step. Only what the user does goes back to the element. */
class SliderBinding : public TypedSignalListener<void>
{
public:
    /** Refreshes nothing yet. `afterRefresh` is the last step of every refresh. */
    SliderBinding (TouchSliderBase&, const ElementHandle&, std::function<void (int changes)> afterRefresh = {});

    void Refresh (int changes = anyChange);
    DataModelElementAccessor* operator->() { return &*element; }

private:
    void Write (double value);
    void TakeRange();

    TouchSliderBase& slider;
    std::function<void (int changes)> afterRefresh;
    std::optional<ElementRange> displayRange; // as the slider has it, which repaints whenever it is told one
    Binding<> element;
};

/** The record of an overlay that needs nothing but its actions and its element. */
struct PlainOverlayData : OneHandleData<TouchOverlayData>
{
    void Load (const Node&);
};

/** A panel over the page. It never hides itself: it runs its "Focus Lost" actions when the user is done with it. */
class TouchConnectableOverlay : public ConnectableComponent
{
public:
    /** Overlays are laid out for a touch screen of this size. */
    static constexpr int screenWidth = 1280, screenHeight = 800;

    /** Touches beside the children go through to the page. */
    TouchConnectableOverlay (const juce::String& name, const WidgetContext&);

    /** Each once, in order. An action that hides the overlay takes its focus again; that call is ignored. */
    void FireFocusLostActions();

protected:
    void CloseOn (Signal<void>& signal) { signal.Connect (&TouchConnectableOverlay::FireFocusLostActions, this); }
    void CloseOnPress (juce::Component& titlebar);

private:
    std::vector<ActionCallback> focusLostActions;
    std::optional<MouseActions> titlebarPresses;
    bool running = false;
};
