#pragma once

#include "wrapper/threading/Signals.h"

#include <juce_gui_basics/juce_gui_basics.h>

#include <map>

/** The bits of a scroller's `axes`. */
namespace ScrollAxes
{
constexpr int horizontal = 1, vertical = 2, both = 3;
}

/** Tells a drag from the wobble of a tap: true once the distance has changed by more than a threshold. */
class DragStartDetector : public ConstProperty<bool>
{
public:
    void Update (int distance);
    void Reset();

private:
    static constexpr int threshold = 30;
    std::optional<int> start;
};

/** Lets a viewport glide on after a flick, a sixth slower with every tick. */
class ViewportInertialAutoScroll : public juce::Timer
{
public:
    /** Measures the speed of a drag and starts the glide. Events are relative to the viewport. */
    class DragTracker
    {
    public:
        explicit DragTracker (ViewportInertialAutoScroll& driven) : scroll (driven) {}

        void MouseDown (const juce::MouseEvent&);
        void MouseDrag (const juce::MouseEvent&);
        void MouseUp (const juce::MouseEvent&);

    private:
        ViewportInertialAutoScroll& scroll;
        juce::Point<int> lastPosition;
        juce::Time lastTime;
        juce::Point<float> speed; // of the view, in pixels a second
    };

    ViewportInertialAutoScroll (juce::Viewport* scrolled, int scrollAxes) : viewport (scrolled), axes (scrollAxes) {}

    void Stop();

    /** False as well for a glide that has reached the end of the content. */
    bool IsMoving() const { return isTimerRunning() && moving; }

    /** Stays true when a glide runs out by itself. */
    ConstProperty<bool> scrolling { false };
    ConstProperty<float> velocityX { 0 }, velocityY { 0 };

private:
    void Start (juce::Point<float> speed);
    void timerCallback() override;

    juce::Viewport* viewport;
    int axes, stepsLeft = 0;
    bool moving = false;
    juce::Point<float> position;
};

class ViewportDragScroller;

/** Ends a horizontal glide early and tells which way it went, so that a page can snap. */
class ViewportScrollSnapping : public TypedSignalListener<void>
{
public:
    enum class Direction
    {
        Forward,
        Backward
    };

    explicit ViewportScrollSnapping (ViewportDragScroller&);
};

/** Scrolls a viewport when its content is dragged. Must not outlive the viewport. */
class ViewportDragScroller : public EnableableBase<LockingPolicies::RecursiveMutexLocking>, public juce::MouseListener
{
    ViewportInertialAutoScroll inertialScroll;

public:
    ViewportDragScroller (juce::Viewport*, int axes);
    ~ViewportDragScroller() override;

    Signal<ViewportScrollSnapping::Direction> snapDirection;
    ConstProperty<bool> dragScrollingAllowed { true }, isScrolling { false };
    const ConstProperty<float>& horizontalVelocity = inertialScroll.velocityX;
    const ConstProperty<float>& verticalVelocity = inertialScroll.velocityY;

    /** Whether the last press caught the content in its glide. It was then no click on what lay there. */
    bool HasPressStoppedGlide() const { return pressStoppedGlide; }

private:
    friend class ViewportScrollSnapping;

    void mouseDown (const juce::MouseEvent&) override;
    void mouseDrag (const juce::MouseEvent&) override;
    void mouseUp (const juce::MouseEvent&) override;
    void OnEnabledChanged (bool) override;

    void UpdateSources (const juce::MouseEvent&);
    int GetDragDistance (const juce::MouseEvent&) const;
    void SetAnchor (juce::Point<int> pointer);
    void Follow (juce::Point<int> pointer);
    void JumpOnSwipe (juce::Point<int> pointer);

    juce::Viewport* viewport;
    int axes;
    bool pressStoppedGlide = false;
    ViewportInertialAutoScroll::DragTracker tracker { inertialScroll };
    DragStartDetector detector;
    ViewportScrollSnapping snapping { *this };
    juce::Point<int> anchor, anchorView;
    juce::Array<juce::MouseInputSource> activeSources;
};

/** Runs animations on one of JUCE's animators and tells when a component has arrived. */
class ZunComponentAnimator : private juce::ChangeListener
{
public:
    explicit ZunComponentAnimator (juce::ComponentAnimator&);
    ~ZunComponentAnimator() override;

    /** A component has one completion: a later one replaces it. */
    void AnimateComponent (juce::Component*, const juce::Rectangle<int>& finalBounds, float finalAlpha, int durationMs,
                           bool useProxyComponent, double startSpeed, double endSpeed,
                           std::function<void()> onFinished);

private:
    void changeListenerCallback (juce::ChangeBroadcaster*) override;

    juce::ComponentAnimator& animator;
    std::map<juce::Component*, std::function<void()>> completions;
};

/** Publishes whether a component is on screen, following it and all its parents. */
class ComponentShowingListener : public TypedSignalListener<void>,
                                 private juce::ComponentListener,
                                 private juce::AsyncUpdater
{
public:
    ComponentShowingListener();
    ~ComponentShowingListener() override;

    ConstProperty<juce::Component*> watchedComponent { nullptr };
    ConstProperty<bool> showing { false };

private:
    void Update();
    void UpdateShowing();
    void Unregister();

    void handleAsyncUpdate() override { Update(); }
    void componentVisibilityChanged (juce::Component&) override { UpdateShowing(); }
    void componentParentHierarchyChanged (juce::Component&) override;
    void componentBeingDeleted (juce::Component&) override;

    std::vector<juce::Component*> registered;
};
