#pragma once

#include "datamodel/DataModel.h"
#include "datamodel/DelegatingElements.h"

/** Answers from copies of what its inner element said, and passes on only changes that somebody could notice.
    The copies are kept up to date while it has listeners. Comparisons look straight through it. */
class CachingElement : public FixedDelegatingElement
{
public:
    /** The handle must not be empty. */
    explicit CachingElement (const ElementHandle& inner);

    ElementRange GetDisplayRange() override { return GetRanges().display; }
    ElementRange GetValueRange() override { return GetRanges().value; }
    double GetIncrement (bool coarse) override { return coarse ? GetRanges().coarse : GetRanges().fine; }
    double GetDefaultValue() override { return GetRanges().defaultValue; }
    juce::String GetDisplayString() override;
    juce::String GetName() override { return name; }
    double GetValue() override { return value; }
    void SetValue (double) override;
    void SetGestureActive (bool begin) override;
    bool IsEnabled() override { return enabled; }
    bool IsEditable() override { return editable; }
    bool HasTextForValue() override { return hasTextForValue; }
    bool HasValueForText() override { return hasValueForText; }
    NumericInputPointer GetNumericInputDisplayData() override;
    bool CanSetName() override { return canSetName; }
    NameSetterPointer GetNameSetterData() override;
    void SetName (juce::String) override;
    const juce::StringArray* GetStringList() override { return enabled ? inner->GetStringList() : nullptr; }
    ElementPlotData GetPlotData() override { return enabled ? inner->GetPlotData() : ElementPlotData(); }
    bool Equals (const NumericDataModelElement* other, ResolveMode mode) override
    {
        return inner->Equals (other, mode);
    }
    NumericDataModelElement* Resolve (ResolveMode mode) override { return inner->Resolve (mode); }

private:
    struct Ranges
    {
        ElementRange display, value;
        double fine, coarse, defaultValue;
    };

    const Ranges& GetRanges();
    void Refresh();
    void RefreshTexts();

    void OnActiveChanged (bool isActive) override;
    void OnValueChanged (ElementPointer) override;
    void OnRangeChanged (ElementPointer) override;
    void OnTextChanged (ElementPointer) override;
    void OnNameChanged (ElementPointer) override;
    void OnEnabledChanged (ElementPointer) override;
    void OnElementChanged (ElementPointer) override;

    juce::String name;
    double value = 0;
    bool enabled = false, editable = false, hasTextForValue = false, hasValueForText = false, canSetName = false;

    // Read on first use.
    std::optional<Ranges> ranges;
    std::optional<juce::String> displayString;
    std::optional<NumericInputPointer> numericInput;
    std::optional<NameSetterPointer> nameSetter;
};

/** Puts a caching element in front of every element of another model. */
template <class Index>
class CachingDataModel : public SimpleDataModel<Index>
{
public:
    explicit CachingDataModel (NumericDataModel<Index>& innerModel) : inner (innerModel) {}

private:
    ElementPointer CreateElement (const Index& index) override
    {
        const auto element = inner.GetElement (index);
        return element ? std::make_shared<CachingElement> (element) : nullptr;
    }

    NumericDataModel<Index>& inner;
};
