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

/** Those of the palette's entries that are painted with. */
enum Id
{
    BarBackground = 1,     // of menu bars and toolbars
    LegacyPageDefault = 9, // where such a page names no colour
    ControlDark = 16,      // these three are for scroll bars and sliders
    ControlLight = 17,
    ControlShade = 18,
    ComboBoxText = 45,
    ProgressBackground = 46,
    SimpleMenuHighlight = 48,
    Background = 72, // of editors, menus and tooltips
    FileText = 76,
    SelectedFileText = 77,
    SelectedFile = 78,
    FileSeparator = 79,
    SliderOutline = 87,
    ResizerEdge = 95,
    ResizerBackground = 105,
    ResizerLitEdge = 106,
    SliderFill = 109,
    MenuHighlightText = 154,
    MenuHighlight = 155,
    MenuLine = 156,
    ScrollBarTrack = 158
};

/** The entries 0 to 180; transparent for any other number. */
juce::Colour GetColour (int id);

/** Gives the tinted entries, neutral greys until then, their cold blue cast. */
void SetDefaultTint();
} // namespace ZunColours
