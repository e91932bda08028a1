#pragma once

#include "ui/touch/Input.h"

/** The bar across the top of an overlay. Touches beside its children fall through to the overlay. */
class TouchOverlayTitlebar : public TouchHWFocusablesContainer, public EnableableBase<LockingPolicies::UIThreadOnly>
{
public:
    explicit TouchOverlayTitlebar (const juce::String& title);

    /** An arrow to the left at first; a null image shows none. */
    void SetIcon (const juce::Image&);

    /** For subclasses that have buttons to place. */
    virtual void LayoutTitle() {}

    void PaintBackground (juce::Graphics&) override;
    void resized() override { LayoutTitle(); }

    ConstProperty<juce::String> title, subtitle;

private:
    juce::Image icon;
};

/** A panel that a control opens over the page. It never closes itself: it asks its owner. */
class TouchOverlayBase : public TouchHWFocusablesContainer,
                         public EnableableBase<LockingPolicies::RecursiveMutexLocking>
{
public:
    TouchOverlayBase() { requestClose.Connect (&TouchOverlayBase::OnRequestClose, this); }

    /** While true, losing the keyboard focus is no reason to close. */
    virtual bool IsHoldingOpen() { return false; }
    virtual void OnRequestClose() {}

    /** The background was touched. Both are emitted, in this order. */
    Signal<void> requestClose, backgroundTapped;
};

/** An overlay with a title bar and a content area below it. */
class TouchOverlay : public TouchOverlayBase
{
public:
    static constexpr int titlebarHeight = 110;

    explicit TouchOverlay (const juce::String& title);

    /** The content area does not own what is added. */
    void AddContent (juce::Component* component) { contentHolder.addAndMakeVisible (component); }
    juce::Rectangle<int> GetContentBounds() const { return contentHolder.getBounds(); }

    virtual void ContentResized (int /*width*/, int /*height*/) {}

    /** Subclasses may answer with a bar of their own. It joins the overlay at the first layout. */
    virtual TouchOverlayTitlebar* GetTitlebar();

    void OnChildFocusChanged (FocusChangeType) override;
    void mouseDown (const juce::MouseEvent&) override;
    void focusLost (FocusChangeType) override;
    void resized() override;

    /** Please close me: the keyboard focus has gone elsewhere in the editor. */
    Signal<void> closeRequested;
    ConstProperty<juce::String> title, subtitle;

private:
    bool focusIsElsewhere = false;
    TouchHWFocusablesContainer contentHolder;
    std::unique_ptr<TouchOverlayTitlebar> plainTitlebar;
    TouchParentVisibilityWatcher parentWatcher { this };
};
