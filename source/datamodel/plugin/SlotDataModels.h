#pragma once

// The slots of the program-edit pages as elements.

#include "datamodel/DataModel.h"
#include "datamodel/plugin/ProgramEditParameterMap.h"

/** The element of a slot stands for the parameter that is assigned to it, whichever that is at the moment. */
class ParameterIndexDataModel : public SimpleDataModel<ParameterIndex>, private ProgramEditParameterMapListener
{
public:
    ParameterIndexDataModel (ConstProperty<ProgramEditParameterMap*>& parameterMap,
                             NumericDataModel<AutomationParameter>& automation);

private:
    ElementPointer CreateElement (const ParameterIndex&) override;
    ElementPointer FindTarget (ParameterIndex);
    void RetargetAll();
    void OnSlotAssigned (ProgramEditParameterMap*, ParameterIndex, int parameter) override;

    ConstProperty<ProgramEditParameterMap*>& parameterMap;
    NumericDataModel<AutomationParameter>& automation;
};

/** The element of a slot chooses its parameter: the value is a position in the list "--", then the named ones. */
class ParameterMapSetterDataModel : public SimpleDataModel<ParameterIndex>, private ProgramEditParameterMapListener
{
public:
    explicit ParameterMapSetterDataModel (ConstProperty<ProgramEditParameterMap*>& parameterMap);
    ~ParameterMapSetterDataModel() override;

private:
    class Element;

    struct Choice
    {
        juce::String name;
        int parameter;
        bool operator== (const Choice& other) const { return name == other.name && parameter == other.parameter; }
    };

    ElementPointer CreateElement (const ParameterIndex&) override;
    void RebuildChoices();
    void OnSlotAssigned (ProgramEditParameterMap*, ParameterIndex, int parameter) override;
    void OnParameterNameChanged (ProgramEditParameterMap*, int, juce::String) override { RebuildChoices(); }

    ConstProperty<ProgramEditParameterMap*>& parameterMap;
    const ElementInterface::NameSetterPointer nameSetterData;
    std::vector<Choice> choices;
};
