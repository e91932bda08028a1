/*
 * Turns drags over a viewport into scrolling, with a glide after a flick, and watches components
 * for finished animations and for being on screen. ViewportDragScroller hears the mouse: its
 * detector decides when a press has become a drag, its tracker measures the speed and starts the
 * glide on release. A stopped glide clears `scrolling`, which clears `isScrolling`, which makes
 * ViewportScrollSnapping emit a direction. The last two classes stand apart from this chain.
 */
#include "ui/controls/Motion.h"

namespace
{
constexpr int tickMs = 50, maxTicks = 120;
constexpr int shortestSampleMs = 50, longestSampleMs = 100; // a longer pause forgets the speed
constexpr float slowestFlick = 5, slowestSnappingGlide = 150;
constexpr int swipeLength = 250;
} // namespace

void DragStartDetector::Update (int distance)
{
    // The first distance after a reset is only the reference: if it is 4, then 35 or -27 turns the
    // property true. It stays true until Reset, even if the pointer comes back.
    if (! start)
        start = distance;
    else if (std::abs (*start - distance) > threshold)
        Set (true);
}

void DragStartDetector::Reset()
{
    start.reset();
    Set (false);
}

void ViewportInertialAutoScroll::DragTracker::MouseDown (const juce::MouseEvent& event)
{
    lastPosition = event.getPosition();
    lastTime = event.eventTime;
    speed = {};
    scroll.Stop();
}

void ViewportInertialAutoScroll::DragTracker::MouseDrag (const juce::MouseEvent& event)
{
    const auto elapsedMs = event.eventTime.toMilliseconds() - lastTime.toMilliseconds();
    if (elapsedMs > longestSampleMs)
        return MouseDown (event);
    // The last position and time stay as they are, so short moves add up to one sample.
    if (elapsedMs < shortestSampleMs || event.getPosition() == lastPosition)
        return;

    // Old minus new, since the view moves against the pointer: 60 pixels to the left in 60 ms give
    // +1000 pixels a second.
    speed = (lastPosition - event.getPosition()).toFloat() * 1000.0f / float (elapsedMs);
    lastPosition = event.getPosition();
    lastTime = event.eventTime;
}

void ViewportInertialAutoScroll::DragTracker::MouseUp (const juce::MouseEvent& event)
{
    const auto stillMoving = event.eventTime.toMilliseconds() - lastTime.toMilliseconds() <= longestSampleMs;
    if (stillMoving && std::max (std::abs (speed.x), std::abs (speed.y)) > slowestFlick)
        scroll.Start (speed);
}

void ViewportInertialAutoScroll::Start (juce::Point<float> speed)
{
    position = viewport->getViewPosition().toFloat();
    // Each tick covers a sixth of what is left, so a glide travels at most about as many pixels as
    // its starting velocity: a flick of 1200 starts at 600 and moves by 100, 83, 69 and so on.
    velocityX.Set (axes & ScrollAxes::horizontal ? speed.x / 2 : 0);
    velocityY.Set (axes & ScrollAxes::vertical ? speed.y / 2 : 0);
    stepsLeft = maxTicks;
    scrolling.Set (true);
    startTimer (tickMs);
}

void ViewportInertialAutoScroll::Stop()
{
    scrolling.Set (false);
    stopTimer();
}

void ViewportInertialAutoScroll::timerCallback()
{
    const juce::Point step (velocityX.Get() / 6, velocityY.Get() / 6);
    position += step;
    velocityX.Set (velocityX.Get() - step.x);
    velocityY.Set (velocityY.Get() - step.y);

    const auto before = viewport->getViewPosition();
    // Setting velocityX may have made ViewportScrollSnapping stop the glide just now. This tick
    // must then not move the view any more.
    if (scrolling.Get())
        viewport->setViewPosition (position.toInt());
    // The viewport keeps within its content, so at the end the view stands still although the
    // timer runs on.
    moving = viewport->getViewPosition() != before;
    if (--stepsLeft <= 0 || std::max (std::abs (step.x), std::abs (step.y)) < 0.5f)
        stopTimer();
}

ViewportScrollSnapping::ViewportScrollSnapping (ViewportDragScroller& scroller)
{
    auto& glide = scroller.inertialScroll;
    glide.velocityX.Connect (*this,
                             [&] (float velocity)
                             {
                                 // After a flick of 1200 the velocity falls from 600 to about 140
                                 // on the eighth tick, and the glide ends there instead of
                                 // creeping on.
                                 if (scroller.isScrolling.Get() && std::abs (velocity) < slowestSnappingGlide)
                                     glide.Stop();
                             });
    scroller.isScrolling.Connect (*this,
                                  [&] (bool scrolling)
                                  {
                                      const auto forward = glide.velocityX.Get() >= 0;
                                      if (! scrolling)
                                          scroller.snapDirection.Emit (forward ? Direction::Forward
                                                                               : Direction::Backward);
                                  });
}

// The base starts disabled, so that enabling it last is a change, which registers the mouse
// listener.
ViewportDragScroller::ViewportDragScroller (juce::Viewport* scrolled, int scrollAxes)
    : EnableableBase (false), inertialScroll (scrolled, scrollAxes), viewport (scrolled), axes (scrollAxes)
{
    inertialScroll.scrolling.Connect (*this,
                                      [this] (bool gliding)
                                      {
                                          if (! gliding)
                                              isScrolling.Set (false);
                                      });
    enabled.Set (true);
}

// Done here because the base destructor could no longer reach this class's OnEnabledChanged, and
// the viewport would keep a dangling listener.
ViewportDragScroller::~ViewportDragScroller() { enabled.Set (false); }

void ViewportDragScroller::OnEnabledChanged (bool nowEnabled)
{
    if (viewport == nullptr)
        return;

    detector.Reset();
    anchorView = viewport->getViewPosition();
    if (nowEnabled)
        viewport->addMouseListener (this, true);
    else
        viewport->removeMouseListener (this);
}

void ViewportDragScroller::UpdateSources (const juce::MouseEvent& event)
{
    // A source that was just released is no longer dragging, so it drops out again at once. What
    // remains is the number of fingers that mouseDrag and Follow count.
    activeSources.addIfNotAlreadyThere (event.source);
    activeSources.removeIf ([] (const juce::MouseInputSource& source) { return ! source.isDragging(); });
}

void ViewportDragScroller::mouseDown (const juce::MouseEvent& event)
{
    UpdateSources (event);
    // Must be asked before the tracker stops the timer, or the answer would be false for every
    // press.
    pressStoppedGlide = inertialScroll.IsMoving();
    tracker.MouseDown (event.getEventRelativeTo (viewport));
    detector.Reset();
}

void ViewportDragScroller::mouseDrag (const juce::MouseEvent& event)
{
    if (! dragScrollingAllowed.Get())
        return;

    UpdateSources (event);
    const auto relative = event.getEventRelativeTo (viewport);
    if (detector.Get())
        tracker.MouseDrag (relative);

    const auto index = event.source.getIndex();
    const auto firstFinger = index == 1 && event.source.isTouch();
    // Any other source scrolls only while it is the only one down, as all of them share one
    // anchor.
    if (index != 0 && ! firstFinger && activeSources.size() != 1)
        return;

    detector.Update (GetDragDistance (relative));
    if (detector.Get())
    {
        isScrolling.Set (true);
        Follow (relative.getPosition());
        if (firstFinger && activeSources.size() > 1)
            JumpOnSwipe (relative.getPosition());
    }
    else if (index <= 1)
    {
        // The anchor travels along, so the view does not jump by the threshold when the drag begins.
        SetAnchor (relative.getPosition());
    }
}

void ViewportDragScroller::mouseUp (const juce::MouseEvent& event)
{
    UpdateSources (event);
    // The tracker goes first: if it starts a glide, `scrolling` is true and isScrolling stays set.
    // Without a flick, isScrolling is cleared below once the last finger is up.
    tracker.MouseUp (event.getEventRelativeTo (viewport));
    if (activeSources.isEmpty() && ! inertialScroll.scrolling.Get())
        isScrolling.Set (false);
    detector.Reset();
}

int ViewportDragScroller::GetDragDistance (const juce::MouseEvent& event) const
{
    switch (axes)
    {
        case ScrollAxes::horizontal: return event.getDistanceFromDragStartX();
        case ScrollAxes::vertical: return event.getDistanceFromDragStartY();
        case ScrollAxes::both: return event.getDistanceFromDragStart();
        default: return 0;
    }
}

void ViewportDragScroller::SetAnchor (juce::Point<int> pointer)
{
    anchor = pointer;
    anchorView = viewport->getViewPosition();
}

void ViewportDragScroller::Follow (juce::Point<int> pointer)
{
    const auto fingers = activeSources.size();
    // Measured from the anchor, not from the last event. A pull of 10 pixels moves the view by 10
    // with one finger, by 80 with two and by 270 with three.
    const auto target = anchorView + (anchor - pointer) * (fingers * fingers * fingers);
    viewport->setViewPosition (axes & ScrollAxes::horizontal ? target.x : viewport->getViewPositionX(),
                               axes & ScrollAxes::vertical ? target.y : viewport->getViewPositionY());
}

/** A long swipe across the axis that scrolls jumps to one end. */
void ViewportDragScroller::JumpOnSwipe (juce::Point<int> pointer)
{
    const auto horizontal = axes == ScrollAxes::horizontal;
    const auto across = horizontal ? pointer.y - anchor.y : pointer.x - anchor.x;
    if (axes == ScrollAxes::both || std::abs (across) <= swipeLength)
        return;

    // Down, or right in a vertical scroller, leads to the far end; up or left leads back to the
    // start.
    const auto end = across > 0 ? 1.0 : 0.0;
    viewport->setViewPositionProportionately (horizontal ? end : 0, horizontal ? 0 : end);
    // With the old anchor, the next drag event would make Follow pull the view away from the end
    // again.
    SetAnchor (pointer);
}

ZunComponentAnimator::ZunComponentAnimator (juce::ComponentAnimator& driven) : animator (driven)
{
    animator.addChangeListener (this);
}

ZunComponentAnimator::~ZunComponentAnimator() { animator.removeChangeListener (this); }

void ZunComponentAnimator::AnimateComponent (juce::Component* component, const juce::Rectangle<int>& finalBounds,
                                             float finalAlpha, int durationMs, bool useProxyComponent,
                                             double startSpeed, double endSpeed, std::function<void()> onFinished)
{
    // An empty function leaves an earlier completion in place, to run when this animation ends.
    if (onFinished)
        completions[component] = std::move (onFinished);
    animator.animateComponent (component, finalBounds, finalAlpha, durationMs, useProxyComponent, startSpeed, endSpeed);
}

void ZunComponentAnimator::changeListenerCallback (juce::ChangeBroadcaster*)
{
    // Taken out before they run: a completion may start the next animation, or delete this object.
    std::vector<std::function<void()>> finished;
    // The message does not say which animation has ended, and it comes when one starts, too, so
    // each entry is checked.
    for (auto entry = completions.begin(); entry != completions.end();)
    {
        const auto current = entry++;
        if (! animator.isAnimating (current->first))
            finished.push_back (std::move (completions.extract (current).mapped()));
    }

    for (const auto& completion : finished)
        completion();
}

ComponentShowingListener::ComponentShowingListener()
{
    watchedComponent.Connect (&ComponentShowingListener::Update, this);
}

ComponentShowingListener::~ComponentShowingListener() { Unregister(); }

void ComponentShowingListener::Unregister()
{
    // Each pointer is dereferenced here, so componentBeingDeleted has to take out a dying
    // component first.
    for (auto* component : std::exchange (registered, {}))
        component->removeComponentListener (this);
}

void ComponentShowingListener::Update()
{
    std::vector<juce::Component*> chain;
    // A component shows only if all its parents do, so the chain runs up to the top.
    for (auto* component = watchedComponent.Get(); component != nullptr; component = component->getParentComponent())
        chain.push_back (component);

    if (chain != registered)
    {
        Unregister();
        registered = std::move (chain);
        for (auto* component : registered)
            component->addComponentListener (this);
    }
    UpdateShowing();
}

void ComponentShowingListener::UpdateShowing()
{
    showing.Set (watchedComponent.Get() != nullptr && watchedComponent.Get()->isShowing());
}

void ComponentShowingListener::componentParentHierarchyChanged (juce::Component&) { Update(); }

void ComponentShowingListener::componentBeingDeleted (juce::Component& component)
{
    // The others are still heard: the watched one may go right after its parent.
    component.removeComponentListener (this);
    registered.erase (std::remove (registered.begin(), registered.end(), &component), registered.end());
    if (&component == watchedComponent.Get())
        watchedComponent.Set (nullptr);
    triggerAsyncUpdate(); // the chain is whole again only when the component has gone
}
