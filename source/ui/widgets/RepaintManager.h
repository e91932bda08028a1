#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

/** The content of a page. When enabled it collects the repaints of restless widgets, and serves them together at most
    once every 50 ms, in the order of their first request. */
class RepaintManager : public juce::Component, private juce::Timer
{
public:
    /** Repaints at once while the manager is not enabled. */
    void RequestRepaint (juce::Component&, juce::Rectangle<int> area);

    bool enabled = false;

private:
    struct Request
    {
        SafePointer<juce::Component> component;
        juce::Rectangle<int> area;
    };

    void timerCallback() override;
    void Flush();

    std::vector<Request> queue;
};
