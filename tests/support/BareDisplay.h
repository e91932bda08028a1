#pragma once

// An X server without a window manager complains about new windows and menus, which would end the process. A real host
// survives that, and so does JUCE if it takes itself for an application when it meets the display.

#include <juce_gui_basics/juce_gui_basics.h>

inline bool PoseAsApplication()
{
    juce::JUCEApplicationBase::createInstance = []() -> juce::JUCEApplicationBase* { return nullptr; };
    return true;
}

/** Meets the display at once, also for the windows that a loaded plug-in opens with its own copy of JUCE. */
inline void SurviveBareDisplay()
{
    PoseAsApplication();
    juce::Desktop::getInstance().getDisplays();
}
