#pragma once

#include "datamodel/Element.h"

/** The number entry of a plug-in parameter, or of a view of one in another unit. A plug-in knows its values only
    as 0 to 1 and as texts, so limits, steps and unit are read from the texts, all in the unit of the lower end. */
class PluginNumericInputDisplayData final : public ElementInterface::NumericInputDisplayDataInterface
{
public:
    explicit PluginNumericInputDisplayData (ElementInterface& parameter);

    double GetMinimum() override { return minimum; }
    double GetMaximum() override { return maximum; }
    double GetCoarseStep() override { return coarseStep; }
    double GetFineStep() override { return fineStep; }
    int GetNumDecimals() override { return decimals; }
    juce::String GetUnit() override { return unit; }
    double GetValueForText (const juce::String&) override;

private:
    juce::String unit;
    double minimum = 0, maximum = 0, coarseStep, fineStep;
    int decimals;
};
