#pragma once

#include <juce_graphics/juce_graphics.h>

/** The palette of the desktop editor. */
namespace ZunColours
{
inline const juce::Colour DarkBackground { 0xff222327 };
inline const juce::Colour PanelBackground { 0xff2e3034 };
inline const juce::Colour ButtonBackground { 0xff3c3d41 };
inline const juce::Colour ButtonOnBackground { 0xffc7ced1 };
inline const juce::Colour TableHeaderBackground { 0xff424347 };

/** The entries 0 to 180; transparent for any other number. */
juce::Colour GetColour (int id);

/** Gives the tinted entries, neutral greys until then, their cold blue cast. */
void SetDefaultTint();
} // namespace ZunColours
