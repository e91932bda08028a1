#pragma once

// Modifiers that make one read-only element of several. They are enabled only while they have listeners.

#include "datamodel/DataModel.h"
#include "datamodel/ElementPaths.h"

/** "Max[a, b]" and "Min[a, b]": whichever of two alike elements has the larger or smaller value. */
class MaxMinDataModel : public SimpleDataModel<MaxMinHandles>
{
public:
    explicit MaxMinDataModel (NumericDataModel<juce::String>& lookupModel) : lookup (lookupModel) {}

private:
    ElementPointer CreateElement (const MaxMinHandles&) override;

    NumericDataModel<juce::String>& lookup;
};

/** "ModulatedParameter[...]": the amount of a modulation, whose range is the stretch over which it moves a parameter.
 */
class ModulatedParameterDataModel : public SimpleDataModel<ModulatedParameterHandles>
{
public:
    explicit ModulatedParameterDataModel (NumericDataModel<juce::String>& lookupModel) : lookup (lookupModel) {}

private:
    ElementPointer CreateElement (const ModulatedParameterHandles&) override;

    NumericDataModel<juce::String>& lookup;
};
