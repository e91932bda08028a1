/*
 * Turns mouse events and two timers into touch gestures, and keeps touch targets and focus
 * highlights in step with their controls. A press records where it began; drags, the release and
 * the timers then read and clear that shared state to tell taps, long presses, drags and pinches
 * apart. Listeners run inside these handlers and may delete the processor, so state is settled
 * before a call, or Report checks for survival after it. Touch targets take over a control's
 * visibility and enablement, and focus changes repaint the container that draws the highlight.
 */
#include "ui/touch/Input.h"

#include "ui/touch/TouchLookAndFeel.h"

using namespace TouchGestureFlags;

namespace
{
constexpr int longPressTimer = 0, secondTapTimer = 1;
constexpr int longPressMs = 300;

bool IsFinger (int source) { return source == 1 || source == 2; }
} // namespace

TouchGesturesProcessor::TouchGesturesProcessor (juce::Component* watched, juce::uint8 gestures, bool wantsNested)
    : component (watched), flags (gestures), nested (wantsNested)
{
    AttachTo (watched);
}

TouchGesturesProcessor::~TouchGesturesProcessor() { DetachFrom (component); }

void TouchGesturesProcessor::AttachTo (juce::Component* other)
{
    if (other == nullptr)
        return;

    other->addMouseListener (this, nested);
    stopTimer (longPressTimer);
    stopTimer (secondTapTimer);
}

void TouchGesturesProcessor::DetachFrom (juce::Component* other)
{
    if (other != nullptr)
        other->removeMouseListener (this);
}

void TouchGesturesProcessor::OnEnabledChanged (bool nowEnabled)
{
    if (! nowEnabled)
        DetachFrom (component);
    else if (component != nullptr)
        component->addMouseListener (this, nested);
}

// The tracking pointer lives on the stack, so it can still be read when a listener has destroyed
// this object during Notify. After a false result, callers must return without touching a member.
template <class Callback, class... Args>
bool TouchGesturesProcessor::Report (Callback callback, const Args&... args)
{
    const TrackingPointer<TouchGesturesProcessor> self (this);
    Notify (callback, args...);
    return bool (self);
}

bool TouchGesturesProcessor::IsInside (const juce::MouseEvent& event) const
{
    return component != nullptr && component->contains (event.getEventRelativeTo (component).getPosition());
}

void TouchGesturesProcessor::mouseDown (const juce::MouseEvent& event)
{
    if (component == nullptr)
        return;

    pressedInside = true;
    lastDragPosition = event.getMouseDownScreenPosition();
    if (Wants (LongPress))
        startTimer (longPressTimer, longPressMs);
    if (! Wants (TouchDown) || Report (&TouchGesturesListener::OnTouchDown, event))
        PutFinger (event.source.getIndex(), lastDragPosition);
}

void TouchGesturesProcessor::mouseDrag (const juce::MouseEvent& event)
{
    if (component == nullptr)
        return;

    // Movement also drops a tap that is still waiting for a possible second one.
    stopTimer (secondTapTimer);
    pressedInside = event.eventComponent->getLocalBounds().contains (event.getPosition());
    if (! Wants (Drag | Pinch))
        return;

    // Reached only when drags or pinches are wanted. Without them, movement leaves the timer
    // running, and a finger that slid out still gets its long press, with pressedInside false.
    stopTimer (longPressTimer);
    if (longPressFired)
        return;

    const auto position = event.getScreenPosition();
    // The exchange stores the new position and hands back the old one. A press at (100, 100)
    // dragged to (110, 105) and then (130, 105) gives deltas (10, 5) and (20, 0), and totals (10,
    // 5) and (30, 5).
    const auto delta = position - std::exchange (lastDragPosition, position);
    const auto total = position - event.getMouseDownScreenPosition();
    const TouchDragData drag { delta.x, delta.y, total.x, total.y, IsInside (event), event.mods.getRawFlags() };
    if (! Wants (Drag) || Report (&TouchGesturesListener::OnDrag, drag))
        MoveFinger (event.source.getIndex(), position);
}

void TouchGesturesProcessor::mouseUp (const juce::MouseEvent& event)
{
    if (component == nullptr)
        return;

    // Both values are taken before the first listener call, after which the members may be gone.
    // The exchange also clears the flag, so the next touch can drag and tap again.
    const auto inside = IsInside (event), wasLongPress = std::exchange (longPressFired, false);
    pressedInside = false;
    stopTimer (longPressTimer);
    if (Wants (TouchUp) && ! Report (&TouchGesturesListener::OnTouchUp, event))
        return;

    if (! wasLongPress && Wants (DoubleTap))
    {
        // JUCE calls mouseUp before mouseDoubleClick, so the second release passes here too. A
        // running timer is left alone, and mouseDoubleClick then stops it before it can report a
        // tap.
        if (! isTimerRunning (secondTapTimer))
            startTimer (secondTapTimer, juce::MouseEvent::getDoubleClickTimeout());
    }
    else if (! wasLongPress && Wants (Tap) && inside && ! Report (&TouchGesturesListener::OnTap))
    {
        return;
    }
    LiftFinger (event.source.getIndex());
}

void TouchGesturesProcessor::mouseDoubleClick (const juce::MouseEvent&)
{
    stopTimer (secondTapTimer);
    if (component != nullptr && Wants (DoubleTap))
        Notify (&TouchGesturesListener::OnDoubleTap);
}

void TouchGesturesProcessor::timerCallback (int timerId)
{
    // JUCE timers repeat until stopped, and a listener may delete the processor below, so this
    // comes first.
    stopTimer (timerId);
    if (timerId == secondTapTimer)
        return Notify (&TouchGesturesListener::OnTap);

    longPressFired = true;
    Notify (&TouchGesturesListener::OnLongPress, bool (pressedInside));
}

/** True when both fingers are down. */
bool TouchGesturesProcessor::TrackFinger (int source, juce::Point<int> screenPosition)
{
    if (! Wants (Pinch) || ! IsFinger (source))
        return false;

    fingers[source - 1] = screenPosition;
    if (! fingers[0] || ! fingers[1])
        return false;

    // The points are opposite corners in either order: (300, 50) and (100, 250) give x 100, y 50,
    // width 200 and height 200.
    pinch.current = { *fingers[0], *fingers[1] };
    return true;
}

void TouchGesturesProcessor::PutFinger (int source, juce::Point<int> screenPosition)
{
    if (! TrackFinger (source, screenPosition))
        return;

    pinching = true;
    pinch.start = pinch.current;
    Notify (&TouchGesturesListener::OnPinchBegin, TouchPinchData (pinch));
}

void TouchGesturesProcessor::MoveFinger (int source, juce::Point<int> screenPosition)
{
    if (TrackFinger (source, screenPosition))
        Notify (&TouchGesturesListener::OnPinch, TouchPinchData (pinch));
}

void TouchGesturesProcessor::LiftFinger (int source)
{
    if (! IsFinger (source))
        return;

    fingers[source - 1].reset();
    // Whichever finger leaves first ends the pinch; the exchange keeps the second from reporting
    // the end again.
    if (std::exchange (pinching, false))
        Notify (&TouchGesturesListener::OnPinchEnd);
}

void TouchTarget::focusGained (FocusChangeType)
{
    if (owner != nullptr)
        owner->grabKeyboardFocus();
}

void TouchTargettable::SetTouchTarget (TouchTarget* target)
{
    touchTarget = target;
    if (target != nullptr)
    {
        // Null when this control is not a juce::Component itself; the target then has nobody to
        // pass its focus to.
        target->SetOwner (dynamic_cast<juce::Component*> (this));
        target->gestures.AddListener (this);
    }
    UpdateTouchTarget();
}

FollowingTouchTarget::FollowingTouchTarget (TouchTargettable* control, juce::Component* component,
                                            juce::BorderSize<int> margin)
    : followed (*component), border (margin)
{
    followed.addComponentListener (this);
    // Sets the owner, whose enablement Follow reads, so it must come first.
    control->SetTouchTarget (this);
    Follow();
}

FollowingTouchTarget::~FollowingTouchTarget() { followed.removeComponentListener (this); }

void FollowingTouchTarget::Follow()
{
    auto* parent = followed.getParentComponent();
    if (parent != nullptr)
        parent->addChildComponent (this);
    else if (auto* previous = getParentComponent())
        previous->removeChildComponent (this);

    setVisible (owner == nullptr || owner->isEnabled());
    setTransform (followed.getTransform());
    // With a border of 10, a component at (50, 40) of 100 by 30 gets a target at (40, 30) of 120
    // by 50. Without a parent the bounds become empty.
    setBounds (parent != nullptr ? border.addedTo (followed.getBounds()) : juce::Rectangle<int>());
}

void UpdateTarget (TouchTarget* target, const juce::Component& owner)
{
    if (target == nullptr)
        return;

    target->setVisible (owner.isVisible() && owner.isEnabled());
    target->setWantsKeyboardFocus (owner.getWantsKeyboardFocus());
}

void ShowEnablement (juce::Component& control, TouchTarget* target)
{
    control.setAlpha (control.isEnabled() ? 1.0f : disabledTouchAlpha);
    UpdateTarget (target, control);
}

TouchParentVisibilityWatcher::TouchParentVisibilityWatcher (juce::Component* component) : watched (component)
{
    watched->addComponentListener (this);
    ListenToParent (watched->getParentComponent());
}

TouchParentVisibilityWatcher::~TouchParentVisibilityWatcher()
{
    ListenToParent (nullptr);
    if (watched != nullptr)
        watched->removeComponentListener (this);
}

void TouchParentVisibilityWatcher::ListenToParent (juce::Component* newParent)
{
    if (parent == newParent)
        return;

    if (parent != nullptr)
        parent->removeComponentListener (this);
    parent = newParent;
    if (parent != nullptr)
        parent->addComponentListener (this);
}

void TouchParentVisibilityWatcher::componentParentHierarchyChanged (juce::Component& component)
{
    if (watched != &component)
        return;

    // JUCE also reports changes further up the hierarchy here. The parent is then the same and
    // ListenToParent returns early, but the component is still told.
    ListenToParent (component.getParentComponent());
    component.visibilityChanged();
}

void TouchParentVisibilityWatcher::componentVisibilityChanged (juce::Component& component)
{
    if (parent == &component && watched != nullptr)
        watched->visibilityChanged();
}

/** JUCE tells a container when the focus enters or leaves it, but not when it moves from one child to another. */
void TouchHWFocusable::RepaintHighlight()
{
    auto* component = dynamic_cast<juce::Component*> (this);
    if (component == nullptr)
        return;

    component->repaint();
    if (auto* container = component->findParentComponentOfClass<TouchHWFocusablesContainer>())
    {
        // The highlight reaches beyond the component, whose own repaint would not cover it. At
        // (50, 50), 100 by 40, margins of 15 give (35, 35), 130 by 70, and a thickness of 1 widens
        // that to (34, 34), 132 by 72.
        const auto area = highlightMargins.addedTo (container->getLocalArea (component, component->getLocalBounds()));
        container->repaint (area.expanded (int (std::ceil (outlineThickness))));
    }
}

void TouchHWFocusablesContainer::OnChildFocusChanged (FocusChangeType cause)
{
    repaint();
    if (auto* parent = getParentComponent())
        parent->focusOfChildComponentChanged (cause);
}

void TouchHWFocusablesContainer::paint (juce::Graphics& g)
{
    PaintBackground (g);
    // JUCE paints children after this method, so the highlight lies over the background but under
    // the controls.
    PaintHWFocusHighlight (g);
    PaintForeground (g);
}

void TouchHWFocusablesContainer::PaintHWFocusHighlight (juce::Graphics& g)
{
    // The focus may be held by something that is no touch control, or by nothing. The casts then
    // yield null, and one test covers both pointers.
    auto* holder = dynamic_cast<TouchHWFocusable*> (HWFocusable::GetHWFocused());
    auto* component = dynamic_cast<juce::Component*> (holder);
    if (component == nullptr || holder->suppressHighlight || ! ShowsHWFocusHighlight())
        return;
    if (component->findParentComponentOfClass<HWFocusablesContainer>() != this || ! component->isShowing())
        return;

    const auto wanted = holder->highlightMargins.addedTo (getLocalArea (component, component->getLocalBounds()));
    const auto area = wanted.getIntersection (getLocalBounds().reduced (int (holder->outlineThickness / 2)));
    TouchLookAndFeel::GetFor (*this).DrawHWFocusHighlight (g, *holder, area, holder->fillInset,
                                                           holder->outlineThickness);
}
