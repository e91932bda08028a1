/*
 * Names the colours that the touch look and the touch controls paint with, in two layers. The
 * inner namespace holds opaque base numbers, and the constants after it turn them into
 * juce::Colour objects, one for each role on screen. A new value for a palette entry reaches each
 * role built from it, while a new value for a role reaches just the places that use that role.
 * Roles written as plain numbers follow no palette entry and have to be changed by hand. Nothing
 * here changes at run time: a control that needs another colour keeps its own copy, as
 * TouchScrollBar does.
 */
#pragma once

#include <juce_graphics/juce_graphics.h>

/** The colours of the touch controls. Many share a value: each family of controls refers to its own. */
namespace TouchColours
{
namespace Palette
{
// A number holds alpha, red, green and blue, one byte each: 0xffd31145 is opaque, with red 211,
// green 17 and blue 69. These are compile-time constants, so the Colours below can be built from
// them whatever the order in which the program's globals start.
constexpr juce::uint32 Black = 0xff000000;
constexpr juce::uint32 Night = 0xff171717;
constexpr juce::uint32 Coal = 0xff1e1d1e;
constexpr juce::uint32 Slate = 0xff242428;
constexpr juce::uint32 Graphite = 0xff2f2f34;
constexpr juce::uint32 Grey = 0xff6a6a6c;
constexpr juce::uint32 Red = 0xffd31145;
constexpr juce::uint32 Mist = 0xffc7cde1;
constexpr juce::uint32 White = 0xffffffff;
} // namespace Palette

// Texts and labels
inline const juce::Colour HeaderText { Palette::Grey };
inline const juce::Colour LabelTextDim { Palette::Grey };
inline const juce::Colour LabelTextGrey { Palette::Grey };
inline const juce::Colour LabelTextLight { Palette::Mist };
inline const juce::Colour MarkerText { Palette::Slate };
inline const juce::Colour ValueText { Palette::White };

// Focus and accents
inline const juce::Colour FillAccent { Palette::Red };
inline const juce::Colour FocusAccent { Palette::Red };
// White with alpha 0x19, 25 of 255 or about a tenth. It lightens what is already painted instead
// of covering it, so it has to be drawn after the background.
inline const juce::Colour FocusFill { 0x19ffffff };
inline const juce::Colour SelectionAccent { Palette::Red };

// Panels, title bars and overlays
inline const juce::Colour BubbleBackground { Palette::Night };
inline const juce::Colour OverlayColour1 { Palette::Night };
// The red, green and blue of Palette::Coal at about half alpha (127 of 255). The number is written
// out, so a change to Coal has to be repeated here, in OverlayColour4, OverlayColour5 and
// HandleForeground.
inline const juce::Colour OverlayColour2 { 0x7f1e1d1e };
// Palette::Grey at about 70 % alpha (0xb3 is 179 of 255), also written out.
inline const juce::Colour OverlayColour3 { 0xb36a6a6c };
inline const juce::Colour OverlayColour4 { 0x7f1e1d1e };
inline const juce::Colour OverlayColour5 { 0x7f1e1d1e };
inline const juce::Colour PanelBackground { Palette::Slate };
inline const juce::Colour TitleBarBackground { Palette::Graphite };
inline const juce::Colour TitleBarSubtitle { Palette::Mist };
inline const juce::Colour TitleBarTitle { Palette::White };
inline const juce::Colour TitleStripBackground { Palette::Night };
inline const juce::Colour TitleStripOutline { Palette::Grey };
inline const juce::Colour TitleStripText { Palette::White };

// Buttons and faces
inline const juce::Colour ButtonDownFill { Palette::Mist };
// Drawn on ButtonDownFill: the look picks both by the same "down" flag, so the two have to
// contrast with each other.
inline const juce::Colour ButtonDownText { Palette::Slate };
inline const juce::Colour ButtonOutline { Palette::Grey };
inline const juce::Colour ButtonText { Palette::Grey };
inline const juce::Colour ComboBoxColour1 { Palette::White };
inline const juce::Colour ComboBoxColour2 { Palette::Mist };
inline const juce::Colour ComboBoxColour3 { Palette::White };
inline const juce::Colour ComboBoxColour4 { Palette::Graphite };
inline const juce::Colour ComboBoxColour5 { Palette::Night };
inline const juce::Colour ComboBoxColour6 { Palette::Graphite };
inline const juce::Colour ImageFaceDefault { Palette::Grey };
inline const juce::Colour SwitchColour1 { Palette::Coal };
inline const juce::Colour SwitchColour2 { Palette::Graphite };
inline const juce::Colour SwitchColour3 { Palette::White };
inline const juce::Colour SwitchColour4 { Palette::Graphite };
inline const juce::Colour SwitchColour5 { Palette::White };

// Sliders, knobs and faders
inline const juce::Colour FaderBody { Palette::Graphite };
inline const juce::Colour KnobColour1 { Palette::Black };
inline const juce::Colour KnobColour2 { Palette::Slate };
inline const juce::Colour KnobColour3 { Palette::Slate };
inline const juce::Colour KnobValue { Palette::Red };
inline const juce::Colour ScaleMarks { Palette::Grey };
// GetDefaultSliderColours hands this out as the background, with SliderForeground as the outline
// and SliderValue as the value.
inline const juce::Colour SliderBackground { Palette::Graphite };
inline const juce::Colour SliderBlack { Palette::Black };
inline const juce::Colour SliderForeground { Palette::Grey };
inline const juce::Colour SliderThumbBlack { Palette::Black };
inline const juce::Colour SliderValue { Palette::Red };
inline const juce::Colour SliderWhite { Palette::White };
inline const juce::Colour ValueBarDark { Palette::Night };
inline const juce::Colour ValueBarFill { Palette::Red };
inline const juce::Colour ValueBarTrack { Palette::Graphite };

// Meters and progress
inline const juce::Colour LevelMeterColour1 { 0xff212022 };
inline const juce::Colour LevelMeterColour2 { 0xff363437 };
inline const juce::Colour LevelMeterColour3 { 0xff12bf70 };
inline const juce::Colour LevelMeterColour4 { 0xffc4ccce };
inline const juce::Colour LevelMeterColour5 { 0xff5c6164 };
inline const juce::Colour LevelMeterColour6 { Palette::White };
inline const juce::Colour ProgressBackground { Palette::Night };
inline const juce::Colour ProgressBar { Palette::Red };
// The text starts at the left of the bar and can lie partly on ProgressBar and partly on
// ProgressBackground, so it has to be readable on both.
inline const juce::Colour ProgressText { Palette::White };

// Envelopes
inline const juce::Colour EnvelopeColour1 { Palette::Grey };
inline const juce::Colour EnvelopeColour2 { Palette::Graphite };
inline const juce::Colour EnvelopeColour3 { Palette::Night };
inline const juce::Colour EnvelopeOverlayColour1 { Palette::Grey };
inline const juce::Colour EnvelopeOverlayColour2 { 0x00000000 };
inline const juce::Colour EnvelopeOverlayColour3 { Palette::Mist };
inline const juce::Colour EnvelopeOverlayColour4 { Palette::Grey };
inline const juce::Colour EnvelopeOverlayColour5 { Palette::Coal };
inline const juce::Colour HandleFill { 0x7f6a6a6c };
inline const juce::Colour HandleForeground { 0x7f1e1d1e };
// Alpha is zero, so a fill with this colour leaves the pixels as they were.
inline const juce::Colour HandleHighlightFill { 0x00000000 };
inline const juce::Colour HandleHighlightForeground { 0x7fffffff };

// Keyboards and editors
inline const juce::Colour Caret { Palette::Coal };
inline const juce::Colour KeyboardBackground { Palette::Night };
inline const juce::Colour KeyboardBackground2 { Palette::Night };
inline const juce::Colour KeycapAccentText { Palette::Red };
inline const juce::Colour KeycapFill { 0x00000000 };
inline const juce::Colour KeycapKind1Fill { Palette::Graphite };
// Lighter than the resting KeycapKind1Fill: its red is 116 against 47. It has no palette entry.
inline const juce::Colour KeycapKind1PressedFill { 0xff747477 };
inline const juce::Colour KeycapLabel { Palette::White };
inline const juce::Colour KeycapLabelDark { Palette::Slate };
inline const juce::Colour KeycapOutline { Palette::Grey };
inline const juce::Colour KeycapPressedFill { Palette::Slate };
inline const juce::Colour NumericEditorButtonBackground { 0x00000000 };
inline const juce::Colour NumericEditorValueBackground { 0x00000000 };
inline const juce::Colour NumericEntryBackground { 0x00000000 };
// TextEditField marks selected text with this fill and writes on it in TextEditFieldColour3. That
// swaps its usual pair, dark text on a light field.
inline const juce::Colour TextEditFieldColour1 { Palette::Coal };
inline const juce::Colour TextEditFieldColour2 { Palette::Coal };
// Also the resting background of the clear button in TextEditField. It equals
// TextEditorBackground, so the button blends into the field until it is pressed.
inline const juce::Colour TextEditFieldColour3 { Palette::Mist };
// Used by fillTextEditorBackground and set by TextEditField as its own background, so one change
// here keeps the two alike.
inline const juce::Colour TextEditorBackground { Palette::Mist };

// Rows, lists, menus and tables
inline const juce::Colour ListColour1 { Palette::Grey };
inline const juce::Colour MenuBackground { Palette::Night };
inline const juce::Colour MenuHighlightText { Palette::White };
inline const juce::Colour MenuSeparator { Palette::Graphite };
// Also fills the band behind the scroll arrows of a long menu, on which the arrow is drawn in
// MenuBackground. The two therefore have to contrast both ways round.
inline const juce::Colour MenuText { Palette::White };
inline const juce::Colour RowBackground { Palette::Night };
inline const juce::Colour RowHighlightFill { Palette::Mist };
inline const juce::Colour RowHighlightText { Palette::Black };
inline const juce::Colour RowOutline { Palette::Slate };
inline const juce::Colour RowText { Palette::White };
// TouchScrollBar copies this and ScrollBarTrack into its public members when it is built, so one
// bar can be recoloured without touching the others.
inline const juce::Colour ScrollBarThumb { Palette::Graphite };
inline const juce::Colour ScrollBarTrack { Palette::Night };
inline const juce::Colour SegmentAccentFill { Palette::Red };
inline const juce::Colour SegmentHighlightFill { Palette::Mist };
inline const juce::Colour SegmentHighlightText { Palette::Black };
inline const juce::Colour SegmentOutline { Palette::Slate };
inline const juce::Colour SegmentText { Palette::White };
inline const juce::Colour TabUnderline { Palette::Slate };
inline const juce::Colour TabUnderlineAccent { Palette::Red };
inline const juce::Colour TableHeaderBackground { Palette::Slate };
inline const juce::Colour TableHeaderSeparator { Palette::Night };
// The look darkens it for a column while the table is sorted by another one, so it needs enough
// brightness to lose a third.
inline const juce::Colour TableHeaderText { Palette::Grey };
inline const juce::Colour TreeViewIcon { Palette::Grey };
} // namespace TouchColours
