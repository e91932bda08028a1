#pragma once

#include "ui/controls/Pictures.h"

#include <juce_graphics/juce_graphics.h>

/** An outline half a pixel inside the area, so that a line of one pixel is sharp. */
void DrawPixelOutline (juce::Graphics&, juce::Rectangle<float> area, float corner, float thickness = 1);

/** A font of the default family, sized by its letters instead of its lines. */
juce::Font WithCapHeight (const juce::Font&, float capHeight);

void FillTriangle (juce::Graphics&, juce::Point<float>, juce::Point<float>, juce::Point<float>);
void DrawDownTriangle (juce::Graphics&, juce::Rectangle<float>, bool fill);
void DrawRightTriangle (juce::Graphics&, juce::Rectangle<float>, bool fill);

/** The slanted stripes of a busy progress bar, where they stand at this moment. */
juce::Path MakeMovingStripes (int width, int height);

/** The thumb of a scroll bar on its track, shaded across: the same in the simple and the touch look. */
void DrawShadedScrollbar (juce::Graphics&, juce::Rectangle<int> track, bool vertical, int thumbStart, int thumbSize);

/** Head and tail of a text that is too wide, with one full stop between them. */
juce::String AbbreviateTextInMiddle (const juce::String& text, const juce::Font&, int maxWidth);

/** Text that stays inside its area without being squeezed. */
void DrawLabelText (juce::Graphics&, const juce::String& text, juce::Rectangle<int> area, const juce::Font&,
                    juce::Justification);
