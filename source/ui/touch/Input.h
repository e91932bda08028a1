#pragma once

#include "ui/controls/Focus.h"
#include "ui/touch/TouchColours.h"
#include "wrapper/threading/Signals.h"

#include <juce_gui_basics/juce_gui_basics.h>

#include <optional>

/** The gestures that a processor reports, combined by OR. */
namespace TouchGestureFlags
{
constexpr juce::uint8 TouchDown = 0x01, TouchUp = 0x02, Tap = 0x04, DoubleTap = 0x08, LongPress = 0x10, Drag = 0x20,
                      Pinch = 0x40, All = 0x7f;
}

/** Movement in screen pixels: since the report before, and since the touch went down. */
struct TouchDragData
{
    int deltaX = 0, deltaY = 0, totalX = 0, totalY = 0;
    bool inside = true;
    int modifiers = 0;
};

/** The screen rectangles that two fingers span. */
struct TouchPinchData
{
    juce::Rectangle<int> start, current;
};

class TouchGesturesListener : public Trackable
{
public:
    virtual ~TouchGesturesListener() = default;
    virtual void OnTouchDown (const juce::MouseEvent&) {}
    virtual void OnTouchUp (const juce::MouseEvent&) {}
    virtual void OnTap() {}
    virtual void OnDoubleTap() {}
    virtual void OnLongPress (bool /*stillInside*/) {}
    virtual void OnDrag (const TouchDragData&) {}
    virtual void OnPinchBegin (const TouchPinchData&) {}
    virtual void OnPinch (const TouchPinchData&) {}
    virtual void OnPinchEnd() {}
};

/** Turns the mouse events of a component into gestures. A listener may delete the component.

    With `DoubleTap`, a single tap is reported only when no second one has followed. A touch that has become a long
    press is neither a drag nor a tap any more.
*/
class TouchGesturesProcessor : public juce::MouseListener,
                               public Notifier<TouchGesturesListener>,
                               public EnableableBase<LockingPolicies::UIThreadOnly>,
                               private juce::MultiTimer
{
public:
    TouchGesturesProcessor (juce::Component*, juce::uint8 flags, bool wantsEventsForAllNestedChildComponents = true);
    ~TouchGesturesProcessor() override;

    /** Hears another component too. Inside and outside still refer to the first. */
    void AttachTo (juce::Component*);
    void DetachFrom (juce::Component*);

    /** For controls that have no use for it: a hand that rests for a moment before it drags can then still drag. */
    void IgnoreLongPress() { flags &= juce::uint8 (~TouchGestureFlags::LongPress); }

    // The fingers of a pinch are the input sources 1 and 2; the mouse is 0.
    void PutFinger (int source, juce::Point<int> screenPosition);
    void MoveFinger (int source, juce::Point<int> screenPosition);
    void LiftFinger (int source);

private:
    void mouseDown (const juce::MouseEvent&) override;
    void mouseDrag (const juce::MouseEvent&) override;
    void mouseUp (const juce::MouseEvent&) override;
    void mouseDoubleClick (const juce::MouseEvent&) override;
    void timerCallback (int timerId) override;
    void OnEnabledChanged (bool) override;

    bool Wants (int gestures) const { return (flags & gestures) != 0; }
    bool IsInside (const juce::MouseEvent&) const;
    bool TrackFinger (int source, juce::Point<int> screenPosition);

    /** False when a listener has deleted this processor. */
    template <class Callback, class... Args>
    bool Report (Callback, const Args&...);

    juce::Component::SafePointer<juce::Component> component;
    juce::uint8 flags;
    const bool nested;
    bool pressedInside = false, longPressFired = false, pinching = false;
    juce::Point<int> lastDragPosition;
    std::optional<juce::Point<int>> fingers[2];
    TouchPinchData pinch;
};

/** An invisible area that takes touches for a control, usually a larger one than the control's own. */
class TouchTarget : public juce::Component
{
public:
    explicit TouchTarget (juce::uint8 flags = TouchGestureFlags::All) : gestures (this, flags) {}

    /** The owner gets the keyboard focus in the target's place. */
    void SetOwner (juce::Component* component) { owner = component; }

    TouchGesturesProcessor gestures;

protected:
    SafePointer<juce::Component> owner;

private:
    void focusGained (FocusChangeType) override;
};

/** A control that hears the gestures of a touch target, which it does not own. */
class TouchTargettable : public TouchGesturesListener
{
public:
    virtual void SetTouchTarget (TouchTarget*);
    virtual void UpdateTouchTarget() {}
    TouchTarget* GetTouchTarget() const { return touchTarget; }

private:
    juce::Component::SafePointer<TouchTarget> touchTarget;
};

/** A control that is made of several targets. Null when it has none. */
class TouchMultiTargettable
{
public:
    virtual ~TouchMultiTargettable() = default;
    virtual TouchTarget* GetLeftmostTouchTarget() = 0;
    virtual TouchTarget* GetTopmostTouchTarget() = 0;
};

/** A target that keeps itself laid over a component, as its sibling. Make it with `new`: it goes with that component.
 */
class FollowingTouchTarget : public TouchTarget, private juce::ComponentListener
{
public:
    FollowingTouchTarget (TouchTargettable* owner, juce::Component* followed, juce::BorderSize<int> border);
    ~FollowingTouchTarget() override;

    /** The owner may lie inside the followed component, and know nothing of its being hidden. */
    void setVisible (bool wanted) override { TouchTarget::setVisible (wanted && followed.isVisible()); }

private:
    void Follow();

    void componentMovedOrResized (juce::Component&, bool, bool) override { Follow(); }
    void componentVisibilityChanged (juce::Component&) override { Follow(); }
    void componentParentHierarchyChanged (juce::Component&) override { Follow(); }
    void componentBeingDeleted (juce::Component&) override { delete this; }

    juce::Component& followed;
    juce::BorderSize<int> border;
};

constexpr float disabledTouchAlpha = 0.3f;

/** The target, if any, is visible while its owner is visible and enabled, and wants the keyboard focus as it does. */
void UpdateTarget (TouchTarget*, const juce::Component& owner);

/** Dims a disabled control, and updates its target. */
void ShowEnablement (juce::Component&, TouchTarget*);

/** Where some steps of the data wheel lead in a list: on past disabled entries, but never round its ends. */
template <class IsEnabled>
std::optional<int> StepToEnabled (int from, int steps, int count, IsEnabled isEnabled)
{
    for (auto index = std::max (std::min (from + steps, count - 1), 0); juce::isPositiveAndBelow (index, count);
         index += steps < 0 ? -1 : 1)
        if (isEnabled (index))
            return index;
    return {};
}

/** Calls a component's `visibilityChanged` when its parent is shown, hidden or replaced. */
class TouchParentVisibilityWatcher : private juce::ComponentListener
{
public:
    explicit TouchParentVisibilityWatcher (juce::Component* watched);
    ~TouchParentVisibilityWatcher() override;

private:
    void ListenToParent (juce::Component*);
    void componentParentHierarchyChanged (juce::Component&) override;
    void componentVisibilityChanged (juce::Component&) override;

    juce::Component::SafePointer<juce::Component> watched, parent;
};

/** The hardware focus of a touch control, which is a `juce::Component` too, and the look of its highlight. */
class TouchHWFocusable : public HWFocusable
{
public:
    void SetHighlightMargins (int left, int top, int right, int bottom)
    {
        highlightMargins = { top, left, bottom, right };
    }

    void OnHWFocusGained() override { RepaintHighlight(); }
    void OnHWFocusLost() override { RepaintHighlight(); }

    ConstProperty<bool> enabled { true };
    juce::Colour fillColour = TouchColours::FocusFill, outlineColour = TouchColours::FocusAccent;
    bool suppressHighlight = false;
    float outlineThickness = 1, fillInset = 4;
    juce::BorderSize<int> highlightMargins { 15 };

private:
    void RepaintHighlight();
};

/** Paints the highlight around the holder of the hardware focus, when no other container lies between the two. */
class TouchHWFocusablesContainer : public HWFocusablesContainer, public juce::Component
{
public:
    virtual void PaintBackground (juce::Graphics&) {}
    virtual void PaintForeground (juce::Graphics&) {}
    virtual void OnChildFocusChanged (FocusChangeType);
    virtual bool ShowsHWFocusHighlight() { return true; }
    void PaintHWFocusHighlight (juce::Graphics&);

    void paint (juce::Graphics&) override;
    void focusOfChildComponentChanged (FocusChangeType cause) override { OnChildFocusChanged (cause); }
};
