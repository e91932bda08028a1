#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

/** Hears the mouse on a component and on everything inside it. Any action may stay empty. */
class MouseActions : public juce::MouseListener
{
public:
    explicit MouseActions (juce::Component& component) : watched (&component)
    {
        component.addMouseListener (this, true);
    }

    ~MouseActions() override
    {
        if (watched != nullptr)
            watched->removeMouseListener (this);
    }

    std::function<void()> down, doubleClick, enter, exit;

private:
    // Takes a copy: the action may rebuild the page and delete this object.
    static void Call (std::function<void()> action)
    {
        if (action)
            action();
    }

    void mouseDown (const juce::MouseEvent&) override { Call (down); }
    void mouseDoubleClick (const juce::MouseEvent&) override { Call (doubleClick); }
    void mouseEnter (const juce::MouseEvent&) override { Call (enter); }
    void mouseExit (const juce::MouseEvent&) override { Call (exit); }

    juce::Component::SafePointer<juce::Component> watched;
};
