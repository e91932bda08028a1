#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

/** Collects the areas that a visible component, and everything inside it, asks to have painted again. */
class RepaintLog : public juce::CachedComponentImage
{
public:
    /** The component owns the log. */
    static RepaintLog& AttachTo (juce::Component& component)
    {
        auto* log = new RepaintLog (component);
        component.setCachedComponentImage (log);
        log->Take();
        return *log;
    }

    juce::RectangleList<int> Take() { return std::exchange (dirty, {}); }

private:
    explicit RepaintLog (juce::Component& component) : owner (component) {}

    void paint (juce::Graphics& g) override { owner.paintEntireComponent (g, false); }
    void releaseResources() override {}
    bool invalidateAll() override { return invalidate (owner.getLocalBounds()); }

    bool invalidate (const juce::Rectangle<int>& area) override
    {
        dirty.add (area);
        return true;
    }

    juce::Component& owner;
    juce::RectangleList<int> dirty;
};
