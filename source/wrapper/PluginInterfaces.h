// Optional interfaces of a hosted plug-in, reached by casting PluginWrapper::GetPlugin. Message thread only.
#pragma once

#include <juce_core/juce_core.h>

class AudioPluginInstanceWithPresets;

// Into the range of every parameter, 0 to 1. Not-a-number becomes 0.
inline float LimitParameterValue (float value) { return value > 0.0f ? std::min (value, 1.0f) : 0.0f; }

// What a plug-in shows beside its parameters: meters, texts, curves.
class AudioPluginInstanceExtendedInformation
{
public:
    // The answers of GetInformationType.
    static constexpr int numericType = 0, textType = 1, stringListType = 2, plotType = 3;

    struct Range
    {
        float min = 0, max = 1;
    };

    struct PlotData
    {
        const float* data = nullptr;
        size_t size = 0;
    };

    virtual ~AudioPluginInstanceExtendedInformation() = default;

    virtual int GetNumInformation() = 0;
    virtual juce::String GetInformationName (int index) = 0;
    virtual int GetInformationType (int index) = 0;
    virtual float GetInformationValue (int) { return 0; }
    virtual Range GetInformationRange (int) { return {}; }
    virtual juce::String GetInformationText (int) { return {}; }
    virtual juce::StringArray GetInformationStringList (int) { return {}; }
    virtual PlotData GetInformationPlotData (int) { return {}; }

    // The counter grows with every change.
    virtual int GetChangeCounter() = 0;
    virtual bool HasChangedSince (int counter) { return counter < GetChangeCounter(); }
    virtual bool HasInformationChangedSince (int index, int counter) = 0;
};

class AudioPluginInstanceExtendedParameters
{
public:
    virtual ~AudioPluginInstanceExtendedParameters() = default;
    virtual juce::String GetParameterGroupName (int index) = 0; // empty: none
    virtual int GetParameterSubMenuSeparator (int index) = 0;   // a character code; 0: none
};

class AudioPluginInstanceExtendedParameterText
{
public:
    virtual ~AudioPluginInstanceExtendedParameterText() = default;
    virtual juce::String GetParameterTextForValue (int index, float value) = 0;
};

class AudioPluginInstanceExtendedParameterTextToValue
{
public:
    virtual ~AudioPluginInstanceExtendedParameterTextToValue() = default;
    virtual float GetParameterValueForText (int index, const juce::String& text) = 0;
};

class AudioPluginInstanceExtendedParameterHierarchicalText
{
public:
    virtual ~AudioPluginInstanceExtendedParameterHierarchicalText() = default;
    virtual juce::StringArray GetParameterHierarchicalTextForValue (int index, float value) = 0; // sub-menu, item
};

class AudioPluginInstanceExtendedParameterShouldBeHidden
{
public:
    virtual ~AudioPluginInstanceExtendedParameterShouldBeHidden() = default;
    virtual bool ShouldParameterBeHidden (int index) = 0;
};

class AudioPluginInstanceWithPresetsWrapper
{
public:
    virtual ~AudioPluginInstanceWithPresetsWrapper() = default;
    virtual AudioPluginInstanceWithPresets* GetAudioPluginInstanceWithPresets() = 0; // may be null
};
