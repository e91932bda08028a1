#pragma once

// Modifiers that change what an element says, not what it does.

#include "datamodel/Modifiers.h"

/** "WithName[name]/"; an empty name keeps the inner one. */
class ParameterStringReplacingElement final : public FixedDelegatingElement
{
public:
    ParameterStringReplacingElement (const ElementHandle& element,
                                     const ParameterStringReplacingDataModelIndexType& index)
        : FixedDelegatingElement (element), name (index.name)
    {
    }

    juce::String GetName() override { return name.isNotEmpty() ? name : inner->GetName(); }

private:
    const juce::String name;
};

/** "WithPrefix[text]/" and "WithSuffix[text]/": that text before or behind every value text. */
class PrefixSuffixElement final : public FixedDelegatingElement
{
public:
    PrefixSuffixElement (const ElementHandle&, const PrefixSuffixDataModelIndexType&);

    juce::String GetDisplayString() override { return prefix + inner->GetDisplayString() + suffix; }
    juce::String GetTextForValue (double value) override { return prefix + inner->GetTextForValue (value) + suffix; }
    double GetValueForText (juce::String) override;
    juce::StringArray GetHierarchicalTextForValue (double) override;

private:
    juce::String prefix, suffix;
};

/** "DisplayValue[format]/": the value through a printf format, or as a plain number when the format is no good. */
class DisplayValueElement final : public FixedDelegatingElement
{
public:
    DisplayValueElement (const ElementHandle& element, const DisplayValueDataModelIndexType& index)
        : FixedDelegatingElement (element), format (index.format.toStdString())
    {
    }

    juce::String GetDisplayString() override { return GetTextForValue (GetValue()); }
    juce::String GetTextForValue (double) override;
    double GetValueForText (juce::String text) override { return text.getDoubleValue(); }
    juce::StringArray GetHierarchicalTextForValue (double value) override { return { GetTextForValue (value) }; }
    bool HasTextForValue() override { return true; }
    bool HasValueForText() override { return true; }
    NumericInputPointer GetNumericInputDisplayData() override;

private:
    const std::string format;
};

/** "AsDB/" and "AsDBFromGain/": the value as a level. Disabled over a range for which that means nothing. */
class AsDBElement final : public FixedDelegatingElement
{
public:
    enum class Mode
    {
        Scale, // 0 to 1 is -100 to 0 dB
        Gain
    };

    using FixedDelegatingElement::FixedDelegatingElement;

    juce::String GetDisplayString() override { return GetTextForValue (GetValue()); }
    juce::String GetTextForValue (double) override;
    double GetValueForText (juce::String) override;
    bool HasValueForText() override { return true; }
    NumericInputPointer GetNumericInputDisplayData() override;
    bool IsEnabled() override;

    Mode mode = Mode::Scale;

private:
    void OnActiveChanged (bool isActive) override;
    void OnRangeChanged (ElementPointer) override;
    void OnEnabledChanged (ElementPointer) override;
    void OnElementChanged (ElementPointer) override;

    bool announcedAsEnabled = false;
};

class AsDBDataModel : public WrappingModel<juce::String, AsDBElement>
{
public:
    AsDBDataModel (NumericDataModel<juce::String>& lookupModel, AsDBElement::Mode elementMode)
        : WrappingModel (lookupModel), mode (elementMode)
    {
    }

private:
    void Prepare (AsDBElement& element) override { element.mode = mode; }

    const AsDBElement::Mode mode;
};
