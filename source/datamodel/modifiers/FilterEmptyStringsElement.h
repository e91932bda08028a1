#pragma once

#include "datamodel/Bindings.h"
#include "datamodel/DelegatingElements.h"

#include <optional>
#include <vector>

/** "FilterEmptyStrings/": one position for each step of the inner element that has a text.
    While none has, it shows the inner element and takes no writes. */
class FilterEmptyStringsElement final : public FixedDelegatingElement
{
public:
    explicit FilterEmptyStringsElement (const ElementHandle&);

    ElementRange GetDisplayRange() override { return HasPositions() ? GetValueRange() : inner->GetDisplayRange(); }
    ElementRange GetValueRange() override;
    double GetIncrement (bool coarse) override { return HasPositions() ? 1 : inner->GetIncrement (coarse); }
    double GetDefaultValue() override { return ToPosition (inner->GetDefaultValue()); }
    juce::String GetTextForValue (double position) override;
    double GetValueForText (juce::String text) override { return ToPosition (steps->GetValueForText (text)); }
    juce::StringArray GetHierarchicalTextForValue (double position) override;
    double GetValue() override { return ToPosition (inner->GetValue()); }
    void SetValue (double position) override;

private:
    const std::vector<unsigned>& GetKeptSteps();
    bool HasPositions() { return ! GetKeptSteps().empty(); }
    double ToPosition (double innerValue);
    std::optional<unsigned> ToStep (double position);

    /** Found when asked for: a continuous parameter has a thousand texts, and announces them with every write. */
    std::optional<std::vector<unsigned>> keptSteps;
    /** Listens before the base does, so the list is dropped when the change that spoils it is passed on. */
    Binding<DataModelElementIndexAccessor> steps;
};
