/*
 * Serves as a test fixture that is itself the host for pop-ups, so a control under test can be
 * given the fixture as its overlay support. While a pop-up is shown, Tap searches that alone; once
 * it is hidden, Tap searches the window again. Reports from the controls gather as words in one
 * list, which Take joins with spaces and empties.
 */
#pragma once

#include "ui/Hand.h"
#include "ui/controls/ValueControl.h"
#include "ui/touch/OverlaySupport.h"

#include <gtest/gtest.h>

/** A page that does show pop-ups, and writes down what its controls report. */
struct Stage : testing::Test, OverlaySupport, Trackable
{
    Stage()
    {
        window.setBounds (touchPageBounds);
        hand.emplace (window);
    }

    void Show (juce::Component& component, juce::Rectangle<int> bounds)
    {
        component.setBounds (bounds);
        window.addAndMakeVisible (component);
    }

    void ShowOverlay (juce::Component& overlay, juce::Rectangle<int> bounds, bool) override
    {
        Show (overlay, bounds);
        popUp = &overlay;
    }

    void HideOverlay (juce::Component& overlay) override
    {
        /* The overlay is only taken out of the window, not deleted; it still belongs to whoever
           passed it in. */
        popUp = nullptr;
        window.removeChildComponent (&overlay);
    }

    /** As in "begin 0.500 end". */
    template <class T>
    void Hear (UIControl<T>& control)
    {
        control.gestureActive.Connect (*this, [this] (bool active) { heard.add (active ? "begin" : "end"); });
        control.valueChangedByUser.Connect (
            *this, [this] (T v)
            { heard.add (std::is_floating_point_v<T> ? juce::String (double (v), 3) : juce::String (int (v))); });
    }

    std::string Take() { return std::exchange (heard, {}).joinIntoString (" ").toStdString(); }

    void DragBy (juce::Point<int> from, int x, int y)
    {
        /* The skipped second sets this press apart from an earlier click, so that the two do not
           count as a double click. */
        Hand::Skip (1000);
        hand->Press (from.x, from.y);
        hand->Drag (from.x + x, from.y + y);
        hand->Release();
    }

    /** Clicks the components of these names, on the pop-up while there is one. */
    void Tap (std::initializer_list<const char*> names)
    {
        for (const auto* name : names)
        {
            auto* part = FindByName (popUp != nullptr ? *popUp : window, name);
            ASSERT_NE (part, nullptr) << name;
            hand->Click (*part);
        }
    }

    juce::Component window;
    std::optional<Hand> hand;
    juce::Component* popUp = nullptr;
    juce::StringArray heard;
};
