#pragma once

#include "datamodel/Bindings.h"
#include "datamodel/Modifiers.h"
#include "datamodel/PageSettings.h"

/** "FromGesture/": the inner element is at its maximum while a gesture lasts and at its minimum afterwards. */
class FromGestureElement final : public FixedDelegatingElement
{
public:
    using FixedDelegatingElement::FixedDelegatingElement;

    void SetValue (double) override {}

    void SetGestureActive (bool begin) override
    {
        const auto element = inner; // the write may release this element

        if (begin)
        {
            element->SetGestureActive (true);
            element->SetValue (element->GetValueRange().max);
        }
        else
        {
            element->SetValue (element->GetValueRange().min);
            element->SetGestureActive (false);
        }
    }
};

/** "CommandGroup12[name]/": a gesture opens that command group, unless it is open, and its end closes it. */
class GroupingElement final : public FixedDelegatingElement
{
public:
    GroupingElement (const ElementHandle& element, const GroupingDataModelIndexType& index)
        : FixedDelegatingElement (element), id (index.id), name (index.name)
    {
    }

    void SetGestureActive (bool begin) override
    {
        if (const auto groups = commandGroup.Get())
        {
            if (! begin)
                groups->EndCommandGroup (id);
            else if (! groups->IsCommandGroupOpen (id))
                groups->BeginCommandGroup (id, name.toStdString());
        }

        FixedDelegatingElement::SetGestureActive (begin);
    }

    ConstProperty<std::shared_ptr<CommandGroupInterface>> commandGroup;

private:
    const unsigned id;
    const juce::String name;
};

class GroupingDataModel : public WrappingModel<GroupingDataModelIndexType, GroupingElement>
{
public:
    using WrappingModel::WrappingModel;

    ConstProperty<std::shared_ptr<CommandGroupInterface>> commandGroup;

private:
    void Prepare (GroupingElement& element) override { Follow (element.commandGroup, commandGroup); }
};
