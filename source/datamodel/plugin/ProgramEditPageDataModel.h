#pragma once

#include "datamodel/DataModel.h"
#include "datamodel/plugin/ProgramEditParameterMap.h"

/** For each program-edit page an element that chooses its group, which is the editor's sub-tab.
    It is disabled while another page is shown. */
class ProgramEditPageDataModel : public SimpleDataModel<int>
{
public:
    /** The index of the element that stands for whichever page is shown. */
    static constexpr int currentPage = -1;

    ProgramEditPageDataModel (ConstProperty<TabIndex>& currentTab, ConstProperty<ProgramEditParameterMap*>& map)
        : tab (currentTab), parameterMap (map)
    {
    }

private:
    ElementPointer CreateElement (const int& page) override;

    ConstProperty<TabIndex>& tab;
    ConstProperty<ProgramEditParameterMap*>& parameterMap;
};
