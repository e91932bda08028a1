#pragma once

#include "datamodel/Element.h"
#include "datamodel/plugin/ParameterLink.h"

#include <optional>

/** One parameter of the hosted plug-in. It shows a write at once, before the plug-in has it.
    Disabled without a link and for an index that the plug-in does not have. */
class PluginWrapperElement final : public SimpleBaseNumericDataModelElement
{
public:
    PluginWrapperElement (ParameterLink*, int index);
    ~PluginWrapperElement() override;

    ElementRange GetValueRange() override;
    double GetIncrement (bool coarse) override;
    double GetDefaultValue() override;
    juce::String GetDisplayString() override;
    juce::String GetTextForValue (double) override;
    double GetValueForText (juce::String) override;
    juce::StringArray GetHierarchicalTextForValue (double) override;
    juce::String GetName() override;
    double GetValue() override;
    void SetValue (double) override;
    void SetGestureActive (bool begin) override;
    bool IsEnabled() override;
    bool HasTextForValue() override;
    bool HasValueForText() override;
    NumericInputPointer GetNumericInputDisplayData() override;

    /** An editor that closes in mid-drag must not leave the host recording. */
    void EndOpenGesture();

    /** Takes everything anew from the plug-in behind the link, which may be null. */
    void Reload (ParameterLink*);

    // What the link reports for this parameter.
    void OnChanged (float newValue);
    void OnWritten (float newValue);
    void OnWriteDone (bool overtaken);

private:
    float ReadValue();
    std::optional<float> ToPluginValue (double);

    TrackingPointer<ParameterLink> link;
    const int index;
    float value;
    bool gestureActive = false;
    /** The text that was last handed out, so that a write can tell whether it changed. */
    std::optional<juce::String> displayString;
};
