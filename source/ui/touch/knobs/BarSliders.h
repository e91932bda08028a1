#pragma once

#include "ui/touch/knobs/Sliders.h"

/** A wide bar with a ruler for a pop-up, its name at the top left and its value at the top right. */
class TouchHorizontalBarSliderOverlay : public TouchSliderOverlay, public ControlWithHeader
{
public:
    /** With `fillToEnd` a unipolar bar is filled from the value to the right end. */
    TouchHorizontalBarSliderOverlay (const juce::String& headerText, const SliderSetup&, bool fillToEnd = false);

    Orientation GetOrientation() const override { return Orientation::Horizontal; }
    void paint (juce::Graphics&) override;
    void resized() override;

private:
    bool fillToEnd;
};

/** What the bar sliders of a page share. Their overlay is a wide bar unless another is given. */
class TouchHorizontalBarSliderBase : public TouchSliderWithOverlay
{
public:
    Orientation GetOrientation() const override { return Orientation::Horizontal; }
    int GetOverlayWidth() const override { return 669; }
    int GetOverlayHeight() const override { return 210; }
    juce::BorderSize<int> GetOverlayBorder() const override;

protected:
    TouchHorizontalBarSliderBase (OverlaySupport&, const juce::String& headerText, const SliderSetup&,
                                  std::unique_ptr<TouchSliderOverlay>, const SliderColours&);
};

/** A compact bar with its value below it. */
class TouchHorizontalBarMixerPadSlider : public TouchHorizontalBarSliderBase
{
public:
    TouchHorizontalBarMixerPadSlider (OverlaySupport&, const juce::String& headerText, const SliderSetup&,
                                      std::unique_ptr<TouchSliderOverlay> = nullptr);

    juce::Rectangle<int> GetPaintBounds() const override;
    void resized() override;
};

/** A bar between its name and its value. */
class TouchHorizontalBarSlider : public TouchHorizontalBarSliderBase, public ControlWithHeader
{
public:
    TouchHorizontalBarSlider (OverlaySupport&, const juce::String& headerText, const SliderSetup&,
                              std::unique_ptr<TouchSliderOverlay> = nullptr, bool showHeader = true);

    void SetHeaderText (const juce::String&) override;
    juce::Rectangle<int> GetPaintBounds() const override
    {
        return { 0, getHeight() / 3, getWidth(), getHeight() * 292 / 1000 };
    }
    void resized() override;

private:
    bool showHeader;
};
