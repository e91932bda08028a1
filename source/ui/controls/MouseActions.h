#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

/** Only the left button, or a finger, works a control. The others are for menus and for pasting. Until all are up
   again, each event names the one that went down first. */
inline bool IsPlainPress (const juce::MouseEvent& event) { return event.mods.isLeftButtonDown(); }

/** A button that only a plain press works. To the framework a drag over it is a press, too, and so is any mouse button
    that is down when the keyboard comes or goes. */
template <class Button>
class PlainlyPressed : public Button
{
public:
    using Button::Button;

protected:
    void mouseDown (const juce::MouseEvent& event) override
    {
        if (IsPlainPress (event))
            Button::mouseDown (event);
        else
            Button::setState (Button::buttonOver);
    }

    void mouseDrag (const juce::MouseEvent& event) override
    {
        if (IsPlainPress (event))
            Button::mouseDrag (event);
    }

    void mouseUp (const juce::MouseEvent& event) override
    {
        if (! IsPlainPress (event))
            Button::setState (Button::buttonOver);
        Button::mouseUp (event);
    }
};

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

    void mouseDown (const juce::MouseEvent& event) override
    {
        if (IsPlainPress (event))
            Call (down);
    }

    void mouseDoubleClick (const juce::MouseEvent& event) override
    {
        if (IsPlainPress (event))
            Call (doubleClick);
    }

    void mouseEnter (const juce::MouseEvent&) override { Call (enter); }
    void mouseExit (const juce::MouseEvent&) override { Call (exit); }

    juce::Component::SafePointer<juce::Component> watched;
};
