#pragma once

#include "datamodel/DataModel.h"
#include "datamodel/Indices.h"
#include "datamodel/PageSettings.h"

/** Puts the modifier prefixes in front of another model's paths: "Hold/Invert/Parameter 3".
    Every element comes wrapped in the layer of value texts, so compare with IsSameElement and not by pointer. */
class StandardModifiersDataModel : public NumericDataModel<juce::String>
{
public:
    /** The inner model outlives this one. */
    explicit StandardModifiersDataModel (NumericDataModel<juce::String>& inner);
    ~StandardModifiersDataModel() override;

    ElementHandle GetElement (const juce::String& path) override;

    /** Takes a page's value texts, storage and command groups, also for the elements that are alive. */
    void Initialise (StandardModifiersDataModelInitialisationInterface&);

    ConstProperty<TabIndex> currentTab;

private:
    struct Models;

    const std::unique_ptr<Models> models;
    int nesting = 0;
};
