#pragma once

#include "datamodel/Modifiers.h"
#include "datamodel/PageSettings.h"

/** With a list of texts from the page, an element of one position for each; without, its inner element as it is. */
class AlternativeValueStringReplacingElement final : public FixedDelegatingElement
{
public:
    AlternativeValueStringReplacingElement (const ElementHandle& element, const juce::String& ownPath)
        : FixedDelegatingElement (element), path (ownPath)
    {
    }

    void SetReplacementStrings (const std::vector<juce::String>& list);

    ElementRange GetDisplayRange() override { return strings.empty() ? inner->GetDisplayRange() : GetValueRange(); }
    ElementRange GetValueRange() override;
    double GetIncrement (bool coarse) override { return strings.empty() ? inner->GetIncrement (coarse) : 1; }
    double GetDefaultValue() override { return strings.empty() ? inner->GetDefaultValue() : 0; }
    juce::String GetDisplayString() override;
    juce::String GetTextForValue (double) override;
    double GetValueForText (juce::String) override;
    juce::StringArray GetHierarchicalTextForValue (double) override;
    double GetValue() override;
    void SetValue (double) override;
    bool HasTextForValue() override { return ! strings.empty() || inner->HasTextForValue(); }
    bool Equals (const NumericDataModelElement* other, ResolveMode) override;
    NumericDataModelElement* Resolve (ResolveMode) override;

    const juce::String path;

private:
    std::vector<juce::String> strings;
};

/** The layer that every path passes, at every level of its nesting. */
class ValueStringReplacingDataModel : public WrappingModel<juce::String, AlternativeValueStringReplacingElement>
{
public:
    using WrappingModel::WrappingModel;

    /** Both reach live elements as well as later ones. */
    void SetReplacementStrings (const juce::String& path, const std::vector<juce::String>& list);
    void ClearAllReplacementStrings();

private:
    using Element = AlternativeValueStringReplacingElement;

    void Prepare (Element&) override;

    ValueStringReplacements replacementLists;
};
