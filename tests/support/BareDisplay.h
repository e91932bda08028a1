#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

/** An X server without a window manager complains about new windows and menus, which would end the process. A real host
    survives that, and so does JUCE once it takes itself for an application. Call this before the first window. */
inline void SurviveBareDisplay()
{
    juce::JUCEApplicationBase::createInstance = []() -> juce::JUCEApplicationBase* { return nullptr; };
    juce::Desktop::getInstance().getDisplays();
}
