/*
 * Builds the large pop-up faders on one shared `paint`, which draws a scale and then the cap at
 * the normalised value. A subclass picks the cap picture and the track width through the base
 * constructor and supplies its scale through `PaintScale`. Touch, typing and value handling come
 * from the slider base classes.
 */
#include "ui/touch/knobs/Faders.h"

using juce::Graphics;
using TouchSliderTypes::ScaleTypes;

// The polarity and the minus sign setting of `setup` are not passed on: a fader is built unipolar
// and with the sign shown.
TouchFaderOverlayBase::TouchFaderOverlayBase (const SliderSetup& setup, const char* capPicture, int track)
    : TouchSliderOverlay ({ setup.scale, TouchSliderTypes::PolarityTypes::Unipolar, true, setup.minimum, setup.maximum,
                            setup.displayMinimum, setup.displayMaximum }),
      cap (GetPicture (capPicture)), trackWidth (track)
{
}

void TouchFaderOverlayBase::paint (Graphics& g)
{
    // The scale goes first so that the track and cap cover it.
    auto& look = TouchLookAndFeel::GetFor (*this);
    PaintScale (look, g, cap.getHeight());
    if (trackWidth == noTrack)
        look.DrawFaderCap (g, getWidth(), getHeight(), cap, GetNormalisedValue (*this));
    else
        look.DrawFaderTrackAndCap (g, getWidth(), getHeight(), trackWidth, cap, GetNormalisedValue (*this));
}

void TouchFaderCapGenericOverlay::PaintScale (TouchLookAndFeel& look, Graphics& g, int capHeight)
{
    look.DrawLinearScale (g, getWidth(), getHeight(), capHeight);
}

void TouchFaderCapMidiOverlay::PaintScale (TouchLookAndFeel& look, Graphics& g, int capHeight)
{
    look.DrawMidiScale (g, getWidth(), getHeight(), capHeight, false);
}

TouchFaderCapVolumeOverlay::TouchFaderCapVolumeOverlay (const SliderSetup& setup)
    : TouchFaderOverlayBase (setup, "fader-cap", wideTrack)
{
    // A default is a position, not decibels: 0 dB lies at about 0.708 of the travel.
    defaultValue = GetFaderLaw (ScaleTypes::SquareLaw)->GetPosition (0);
}

void TouchFaderCapVolumeOverlay::PaintScale (TouchLookAndFeel& look, Graphics& g, int capHeight)
{
    look.DrawVolumeScale (g, getWidth(), getHeight(), capHeight, false);
}

void TouchFaderThresholdArrowOverlay::PaintScale (TouchLookAndFeel& look, Graphics& g, int capHeight)
{
    look.DrawThresholdScale (g, getWidth(), getHeight(), capHeight);
}

void TouchFaderCapMinimalOverlay::PaintScale (TouchLookAndFeel& look, Graphics& g, int capHeight)
{
    // The scale is chosen at each paint, so a later change of `scaleType` shows at the next
    // repaint.
    switch (scaleType)
    {
        case ScaleTypes::SquareLaw:
        case ScaleTypes::SquareLaw24dB: return look.DrawVolumeScale (g, getWidth(), getHeight(), capHeight, true);
        case ScaleTypes::SquareLawAttenuating: return look.DrawThresholdScale (g, getWidth(), getHeight(), capHeight);
        case ScaleTypes::Linear: return look.DrawMidiScale (g, getWidth(), getHeight(), capHeight, true);
        case ScaleTypes::LinearDB: return look.DrawLinearScale (g, getWidth(), getHeight(), capHeight);
    }
}
