#pragma once

#include "ui/controls/Motion.h"
#include "ui/touch/TouchColours.h"

/** Tells when the ranges of a scroll bar change. It polls, because JUCE reports only the start of the visible one. */
class JuceScrollBarListener : private juce::Timer, private juce::ScrollBar::Listener
{
public:
    ~JuceScrollBarListener() override { Watch (nullptr); }

    /** Null: watches nothing, and stops polling. */
    void Watch (juce::ScrollBar*);

    Signal<void> changed;

private:
    void CheckRanges();
    void timerCallback() override { CheckRanges(); }
    void scrollBarMoved (juce::ScrollBar*, double) override { CheckRanges(); }

    juce::ScrollBar* bar = nullptr;
    juce::Range<double> total, visible;
};

/** Fades in when asked to, and out again a second after it was last asked. */
class TouchScrollBarFader : private juce::MultiTimer
{
public:
    void Show();

    ConstProperty<float> opacity { 0 };

private:
    void timerCallback (int timerId) override;

    bool showing = false;
};

/** The thin thumb of a touch scroll bar, which lights up while the view moves. */
class TouchScrollBar : public juce::Component, public TypedSignalListener<void>
{
public:
    explicit TouchScrollBar (juce::ScrollBar& watched);

    void paint (juce::Graphics&) override;

    juce::Colour trackColour = TouchColours::ScrollBarTrack, thumbColour = TouchColours::ScrollBarThumb;

private:
    juce::ScrollBar& bar;
    JuceScrollBarListener ranges;
    TouchScrollBarFader fader;
    ComponentShowingListener onScreen;
};

/** A scroll bar that only shows: a finger scrolls by dragging the content. */
class TouchJuceScrollBar : public juce::ScrollBar
{
public:
    explicit TouchJuceScrollBar (bool isVertical) : juce::ScrollBar (isVertical) { addAndMakeVisible (face); }

    void resized() override { face.setBounds (getLocalBounds()); }
    void paint (juce::Graphics&) override {}
    void mouseDown (const juce::MouseEvent&) override {}
    void mouseDrag (const juce::MouseEvent&) override {}
    void mouseUp (const juce::MouseEvent&) override {}
    void mouseWheelMove (const juce::MouseEvent&, const juce::MouseWheelDetails&) override {}

    TouchScrollBar face { *this };
};

/** A viewport that publishes what it shows. */
class ViewportWithPositionReporting : public juce::Viewport, public Trackable
{
public:
    void visibleAreaChanged (const juce::Rectangle<int>&) override;

    ConstProperty<int> viewX, viewY, viewWidth, viewHeight;
    ConstProperty<juce::Rectangle<int>> visibleArea;
    ConstProperty<float> visibleWidthFraction, visibleHeightFraction;

    /** From 0 to 1; -1 where the content is exactly as large as the viewport. */
    ConstProperty<float> scrollFractionX, scrollFractionY;
    Signal<void> positionChanged;
};

/** A viewport with a touch scroll bar at its right. */
class TouchViewport : public ViewportWithPositionReporting
{
public:
    static constexpr int scrollBarWidth = 12;

    TouchViewport();

    TouchScrollBar& GetTouchScrollBar() { return static_cast<TouchJuceScrollBar&> (getVerticalScrollBar()).face; }

private:
    juce::ScrollBar* createScrollBarComponent (bool vertical) override { return new TouchJuceScrollBar (vertical); }
};
