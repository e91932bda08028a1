#pragma once

#include "ui/touch/knobs/Sliders.h"

/** A large vertical fader for a pop-up: a cap that travels in front of a scale. It is always unipolar. */
class TouchFaderOverlayBase : public TouchSliderOverlay
{
public:
    int GetDragLength() const override { return std::max (getHeight() - cap.getHeight(), 1); }
    void paint (juce::Graphics&) override;

protected:
    static constexpr int wideTrack = 49, arrowTrack = 53, noTrack = 0;

    TouchFaderOverlayBase (const SliderSetup&, const char* capPicture, int trackWidth);

private:
    virtual void PaintScale (TouchLookAndFeel&, juce::Graphics&, int capHeight) = 0;

    juce::Image cap;
    int trackWidth;
};

class TouchFaderCapGenericOverlay : public TouchFaderOverlayBase
{
public:
    explicit TouchFaderCapGenericOverlay (const SliderSetup& setup)
        : TouchFaderOverlayBase (setup, "fader-cap", wideTrack)
    {
    }

private:
    void PaintScale (TouchLookAndFeel&, juce::Graphics&, int capHeight) override;
};

/** Its scale runs from 0 to 127. */
class TouchFaderCapMidiOverlay : public TouchFaderOverlayBase
{
public:
    explicit TouchFaderCapMidiOverlay (const SliderSetup& setup) : TouchFaderOverlayBase (setup, "fader-cap", wideTrack)
    {
    }

private:
    void PaintScale (TouchLookAndFeel&, juce::Graphics&, int capHeight) override;
};

/** Its scale runs up to +6 dB, and a double tap takes it to 0 dB. */
class TouchFaderCapVolumeOverlay : public TouchFaderOverlayBase
{
public:
    explicit TouchFaderCapVolumeOverlay (const SliderSetup&);

private:
    void PaintScale (TouchLookAndFeel&, juce::Graphics&, int capHeight) override;
};

/** An arrow on a scale that ends at 0 dB. */
class TouchFaderThresholdArrowOverlay : public TouchFaderOverlayBase
{
public:
    explicit TouchFaderThresholdArrowOverlay (const SliderSetup& setup)
        : TouchFaderOverlayBase (setup, "fader-arrow", arrowTrack)
    {
    }

private:
    void PaintScale (TouchLookAndFeel&, juce::Graphics&, int capHeight) override;
};

/** A line without a track, on the scale that suits its law. */
class TouchFaderCapMinimalOverlay : public TouchFaderOverlayBase
{
public:
    explicit TouchFaderCapMinimalOverlay (const SliderSetup& setup)
        : TouchFaderOverlayBase (setup, "fader-line", noTrack)
    {
    }

private:
    void PaintScale (TouchLookAndFeel&, juce::Graphics&, int capHeight) override;
};
