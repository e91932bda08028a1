#pragma once

#include "datamodel/Bindings.h"
#include "ui/controls/MouseActions.h"
#include "ui/touch/OverlaySupport.h"
#include "ui/widgets/Records.h"

#include <list>

/** The elements that a widget's record and bounds name. */
struct ComponentHandles
{
    std::vector<ElementHandle> handles, invalidatingHandles;
    std::map<juce::String, ElementHandle> handlesByName;
};

/** An action of a record, as the page answered it. */
struct ActionCallback
{
    int trigger;                                      // the record's "onAction"
    std::function<void (const juce::Component*)> run; // may be empty
};

/** All that a widget is given beside its record. It lives only while the widget is built. */
struct WidgetContext
{
    BoundsData bounds;
    ComponentHandles handles;
    PageAssets& assets;
    OverlaySupport& overlays; // may be kept
    std::vector<ActionCallback> actions;

    /** Empty for a name that the record does not report. */
    ElementHandle GetElement (const juce::String& handleName) const;

    /** What is to be done on one trigger, in the order of the record. */
    std::vector<ActionCallback> GetActions (int trigger) const;
};

/** Keeps what a page file or an element says within the arithmetic of the renderer, yet far beyond any screen. */
inline float LimitCoordinate (double coordinate)
{
    constexpr double limit = 100000;
    return std::isnan (coordinate) ? 0.0f : float (juce::jlimit (-limit, limit, coordinate));
}

inline juce::Rectangle<float> LimitArea (juce::Rectangle<float> area)
{
    return { LimitCoordinate (area.getX()), LimitCoordinate (area.getY()),
             std::max (0.0f, LimitCoordinate (area.getWidth())), std::max (0.0f, LimitCoordinate (area.getHeight())) };
}

/** Into 0 to 1; not-a-number becomes 0. */
template <class T = float>
T LimitToUnit (double value)
{
    return T (value > 0 ? std::min (value, 1.0) : 0);
}

/** Towards zero. */
inline int ToPixels (double coordinate) { return int (LimitCoordinate (std::trunc (coordinate))); }

/** The base of all widgets of a page: it places itself in its parent, hides while its elements stand for nothing, and
    tells the page what that needs for the focus. */
class ConnectableComponent : public juce::Component, public TypedSignalListener<void>
{
public:
    ConnectableComponent (const juce::String& name, const WidgetContext&);

    /** As the page file says. */
    const BoundsData::AcceptsFocus acceptsFocus;

    /** As it holds now: "No" unless the widget is visible and one of its elements can be edited. */
    ConstProperty<BoundsData::AcceptsFocus> focusAcceptance;

    Signal<void> focusRequested;
    ConstSignal<bool> hovered;
    ConstProperty<bool> shown, parentShown, hidesMorrelBounds, focussed;

    void SetFocussed (bool now) { focussed.Set (now); }

    /** Through the page's repaint manager: for what moves all the time. */
    void RequestRepaint() { RequestRepaint (getLocalBounds()); }
    void RequestRepaint (juce::Rectangle<int>);

    virtual bool IsAvailable() { return true; }

protected:
    /** Visible, in front, and always as large as the widget. */
    void AddFullSize (juce::Component& child);

    /** Takes a copy, since any action may rebuild the page. When one has deleted the widget it stops, with false. */
    bool RunActions (std::vector<ActionCallback>, const juce::Component* argument);

    void resized() override;
    void visibilityChanged() override;
    void parentHierarchyChanged() override { UpdateBounds(); }
    void parentSizeChanged() override { UpdateBounds(); }

private:
    void OnElementChanged (int changes);
    void UpdateVisibility();
    void UpdateFocusAcceptance();
    void UpdateShown() { shown.Set (parentShown.Get() && isVisible()); }
    void UpdateBounds();
    bool IsDataModelValid() const;

    BoundsData bounds;
    std::list<Binding<>> watched, invalidating;
    MouseActions mouse { *this };
    std::vector<juce::Component*> fullSize;
};

/** One row of the table of types. */
struct WidgetType
{
    juce::String name; // "type" in a page file
    std::shared_ptr<const ComponentDataBase> (*read) (const juce::String& name, const Node& data);
    std::unique_ptr<ConnectableComponent> (*create) (const ComponentDataBase&, const WidgetContext&);
};

template <class W>
WidgetType DescribeWidget (const char* type)
{
    using Data = typename W::Data;
    return { type,
             [] (const juce::String& name, const Node& data) -> std::shared_ptr<const ComponentDataBase>
             {
                 auto record = std::make_shared<Data>();
                 record->name = name;
                 record->Load (data);
                 return record;
             },
             [] (const ComponentDataBase& record, const WidgetContext& context) -> std::unique_ptr<ConnectableComponent>
             { return std::make_unique<W> (static_cast<const Data&> (record), context); } };
}
