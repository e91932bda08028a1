#pragma once

// Values that belong to the page and have no inner element.

#include "datamodel/DataModel.h"
#include "datamodel/ElementPaths.h"
#include "datamodel/LocalStorage.h"

/** "Fixed/": a constant, described by the path itself:
    displayRange a b valueRange a b fineIncrement x coarseIncrement x defaultValue x displayString 's' name 's' value x
 */
class FixedDataModel : public SimpleDataModel<juce::String>
{
    ElementPointer CreateElement (const juce::String& description) override;
};

/** "Local/count/name": a number from 0 to count - 1 in the page's storage. Disabled while there is no storage. */
class LocalDataModel : public SimpleDataModel<LocalDataModelIndex>
{
public:
    ConstProperty<std::shared_ptr<LocalStorageInterface>> localStorage;

private:
    ElementPointer CreateElement (const LocalDataModelIndex&) override;
};
