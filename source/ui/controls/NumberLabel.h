#pragma once

#include "wrapper/threading/Signals.h"

#include <juce_gui_basics/juce_gui_basics.h>

class EditNumberSlider;

class EditNumberSliderListener : public Trackable
{
public:
    virtual ~EditNumberSliderListener() = default;
    virtual void OnEditNumberSliderValueChanged (EditNumberSlider*) = 0;
};

/** A number that is dragged up and down, typed after a click, or set to its default by a click with Alt. */
class EditNumberSlider : public juce::Label, public Notifier<EditNumberSliderListener>
{
public:
    explicit EditNumberSlider (const juce::String& componentName);

    /** The sensitivity is in units of the value for each pixel of a drag. */
    void SetRange (float newMinimum, float newMaximum, float newSensitivity);

    virtual void SetValue (bool notify, float newValue);
    virtual void UpdateText();

    void paint (juce::Graphics&) override;
    void resized() override;
    void enablementChanged() override;
    void mouseDown (const juce::MouseEvent&) override;
    void mouseDrag (const juce::MouseEvent&) override;
    void mouseUp (const juce::MouseEvent&) override;

    float value = 0, defaultValue = 0;
    float minimum = 1, maximum = 100, dragMinimum = 1, dragMaximum = 100, sensitivity = 0.5f;
    bool dragging = false;

    // How the value is written. A formatter replaces all the rest.
    std::function<juce::String (float)> formatter;
    int decimals = 1, displayDivisor = 1, maxTextLength = 6;
    bool logarithmic = false, integerDisplay = false;
    juce::String zeroText { "0.0" }, zeroReplacementText { "0" };

    juce::Colour markerColour = juce::Colours::white, outlineColour;
    bool drawOutline = false;
    juce::BorderSize<int> editorInsets;

protected:
    juce::TextEditor* createEditorComponent() override;
    void textEditorReturnKeyPressed (juce::TextEditor&) override;

private:
    juce::String FormatValue() const;
    void PaintPlusAndMinus (juce::Graphics&) const;

    float dragStartValue = 0;
};

/** A bar slider in a frame of one pixel. A click with Alt gives it its double-click value. */
class SliderWithOutline : public juce::Slider
{
public:
    class TextConverter
    {
    public:
        virtual ~TextConverter() = default;
        virtual juce::String GetTextForValue (double) = 0;
        virtual double GetValueForText (const juce::String&) = 0;
    };

    SliderWithOutline (SliderStyle, TextEntryBoxPosition);

    juce::String getTextFromValue (double) override;
    double getValueFromText (const juce::String&) override;
    void paint (juce::Graphics&) override;
    void mouseDown (const juce::MouseEvent&) override;
    void mouseDrag (const juce::MouseEvent&) override;
    void mouseUp (const juce::MouseEvent&) override;

    std::unique_ptr<TextConverter> textConverter;

private:
    bool dragging = false;
};
