#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

enum class MarkerKind
{
    Start,
    Play,
    End,
    Loop,
    Line
};

/** A flag on a line that marks a place in a waveform. */
class MarkerComponent : public juce::Component
{
public:
    virtual MarkerKind GetKind() const = 0;
    virtual int GetLineX() const = 0;
};

/** What the desktop look and the touch look can both draw. Markers are numbered from 0; a negative number means none.
 */
class SharedLookAndFeel
{
public:
    virtual ~SharedLookAndFeel() = default;
    virtual void DrawMarker (juce::Graphics&, const MarkerComponent&, const juce::Colour&,
                             const juce::Rectangle<float>& flagArea, int number) = 0;
    virtual void FillMarkerFlag (juce::Graphics&, const juce::Rectangle<float>& flagArea, int number,
                                 const juce::Colour&, MarkerKind) = 0;
};
