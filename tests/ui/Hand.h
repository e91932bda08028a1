#pragma once

#include "support/MessageLoop.h"

#include <juce_gui_basics/juce_gui_basics.h>

/** Plays the user on a component, which it puts into a window of its own.

    Events go through JUCE's own dispatch, so focus, nested listeners and double clicks behave as in a host. They are
    stamped by a clock that only `Skip` and `Wait` move: a busy machine cannot turn a double click into two clicks.
    Timers do run on real time, but only inside `Wait` and `WaitUntil`.
*/
class Hand
{
public:
    /** Give the component its size first. Positions are relative to it. */
    explicit Hand (juce::Component& content) : window (content)
    {
        ParkPointer();
        window.setVisible (true);
        window.addToDesktop (0);
        RunPendingMessages();
        Skip (pauseMs);
    }

    ~Hand() { Hold ({}); }

    void Move (int x, int y) { Send ({ x, y }, 0); }
    void Drag (int x, int y) { Send ({ x, y }, button); }

    void Press (int x, int y, int mouseButton = juce::ModifierKeys::leftButtonModifier)
    {
        button = mouseButton;
        Move (x, y);
        Drag (x, y);
    }

    void Release()
    {
        const auto warps = juce::Desktop::getInstance().getMainMouseSource().isUnboundedMouseMovementEnabled();
        Send (mouse, 0);
        if (warps)
        {
            ParkPointer();
            RunPendingMessages();
        }
    }

    /** Press and release, long after the click before. */
    void Click (int x, int y)
    {
        Skip (pauseMs);
        Press (x, y);
        Release();
    }

    void DoubleClick (int x, int y)
    {
        Click (x, y);
        Press (x, y);
        Release();
    }

    /** The middle of a component somewhere inside the window. */
    juce::Point<int> Find (const juce::Component& part) const
    {
        return window.getLocalPoint (&part, part.getLocalBounds().getCentre());
    }

    void Press (const juce::Component& part) { Press (Find (part).x, Find (part).y); }
    void Drag (const juce::Component& part) { Drag (Find (part).x, Find (part).y); }
    void Click (const juce::Component& part) { Click (Find (part).x, Find (part).y); }
    void DoubleClick (const juce::Component& part) { DoubleClick (Find (part).x, Find (part).y); }

    /** Alt, Shift or Control for the mouse events that follow; `Hold ({})` lets go. */
    void Hold (juce::ModifierKeys modifiers) { juce::ModifierKeys::currentModifiers = keys = modifiers; }

    void Turn (float wheel)
    {
        window.getPeer()->handleMouseWheel (pointer, mouse.toFloat(), ++clock, { 0, wheel, false, false, false });
    }

    void Type (const juce::KeyPress& key) { window.getPeer()->handleKeyPress (key); }

    void TypeText (const juce::String& text)
    {
        for (const auto character : text)
            Type ({ int (character), {}, character });
    }

    /** Moves the clock of the events alone. */
    static void Skip (int milliseconds) { clock += milliseconds; }

    /** Timers and posted calls run meanwhile. */
    static void Wait (int milliseconds)
    {
        RunMessagesFor (milliseconds);
        Skip (milliseconds);
    }

    template <class Condition>
    static bool WaitUntil (Condition&& holds)
    {
        return RunMessagesUntil (holds);
    }

    juce::Image GetPicture (float scale = 1)
    {
        return window.createComponentSnapshot (window.getLocalBounds(), true, scale);
    }

    void Save (const juce::File& png, float scale = 1)
    {
        png.deleteFile();
        juce::FileOutputStream stream (png);
        juce::PNGImageFormat().writeImageToStream (GetPicture (scale), stream);
    }

private:
    static constexpr auto pointer = juce::MouseInputSource::InputSourceType::mouse;
    static constexpr int pauseMs = 1000;
    static inline juce::int64 clock = juce::Time::currentTimeMillis();

    /** Out of the way, else the display's own pointer joins in. */
    static void ParkPointer()
    {
        const auto screen = juce::Desktop::getInstance().getDisplays().getTotalBounds (true);
        juce::Desktop::setMousePosition (screen.getBottomRight().translated (-1, -1));
    }

    void Send (juce::Point<int> position, int buttons)
    {
        mouse = position;
        juce::ModifierKeys::currentModifiers = keys.withFlags (buttons);
        window.getPeer()->handleMouseEvent (pointer, position.toFloat(), keys.withFlags (buttons), 0, 0, clock);
    }

    juce::Component& window;
    juce::Point<int> mouse;
    juce::ModifierKeys keys;
    int button = juce::ModifierKeys::leftButtonModifier;
};

/** The first component of that name at any depth below another; null when there is none. */
inline juce::Component* FindByName (const juce::Component& parent, const juce::String& name)
{
    for (auto* child : parent.getChildren())
        if (auto* found = child->getName() == name ? child : FindByName (*child, name))
            return found;
    return nullptr;
}
