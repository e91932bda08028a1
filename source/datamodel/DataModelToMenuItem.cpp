#include "datamodel/DataModelToMenuItem.h"

#include "datamodel/Choices.h"

namespace
{
/** Neighbouring steps whose texts begin with the same levels share those sub-menus. */
std::shared_ptr<MenuItem> BuildMenu (const DataModelElementIndexAccessor& element)
{
    const auto root = MenuItem::CreateSubMenu (element.GetName());
    const auto numSteps = unsigned (GetNumChoices (element));

    for (unsigned step = 0; step < numSteps; ++step)
    {
        const auto levels = element.GetHierarchicalTextForIndex (step);
        auto parent = root;

        for (int level = 0; level < levels.size(); ++level)
        {
            const auto& text = levels[level];
            const auto previous = parent->children.empty() ? nullptr : parent->children.back();

            if (level == levels.size() - 1)
                parent->AddItem (int (step + 1), text, text.isNotEmpty());
            else if (previous && previous->IsSubMenu() && previous->text == text)
                parent = previous;
            else
                parent = parent->AddSubMenu (text, text.isNotEmpty());
        }
    }

    return root;
}
} // namespace

DataModelToMenuItem::DataModelToMenuItem (const ElementHandle& handle)
    : element (handle, [this] (int changes) { ShowElement (changes); })
{
    ShowElement (anyChange);
    selectedId.Connect (&DataModelToMenuItem::OnSelectedIdChanged, this);
    gestureActive.Connect (&DataModelToMenuItem::OnGestureChanged, this);
}

void DataModelToMenuItem::ShowElement (int changes)
{
    // Nothing is written back meanwhile: that would round automation to the steps of the menu.
    const juce::ScopedValueSetter<bool> showing (showingElement, true);

    if (changes & (choicesChange | nameChange))
    {
        menu.Set (element->IsEnabled() ? BuildMenu (*element) : nullptr);
        enabled.Set (element->IsEnabled());
        editable.Set (element->IsEditable());
    }

    selectedId.Set (element->IsEnabled() ? int (element->GetIndex() + 1) : 0);
}

void DataModelToMenuItem::OnSelectedIdChanged (int id)
{
    if (! showingElement && id > 0)
        element->SetIndex (unsigned (id - 1));
}

void DataModelToMenuItem::OnGestureChanged (bool begin)
{
    if (editable.Get() || ! begin)
        element->SetGestureActive (begin);
}
