/*
 * Builds a tree of shared entries and walks it afresh for each question. Counting and indexing
 * flatten it into a list of ids, so nothing has to be kept in step when entries are added. A popup
 * is built from the tree as it stands at the call.
 */
#include "datamodel/Menu.h"

#include <juce_gui_basics/juce_gui_basics.h>

namespace
{
// A sub-menu puts the ids of its entries in its place and leaves out its own: 5, a sub-menu of 7
// and 8, then 9 give 5, 7, 8, 9.
std::vector<int> GetItemIds (const MenuItem& menu)
{
    std::vector<int> ids;

    for (const auto& child : menu.children)
    {
        const auto childIds = child->IsSubMenu() ? GetItemIds (*child) : std::vector { child->id };
        ids.insert (ids.end(), childIds.begin(), childIds.end());
    }

    return ids;
}
} // namespace

std::shared_ptr<MenuItem> MenuItem::CreateSubMenu (const juce::String& title, bool isEnabled)
{
    return std::make_shared<MenuItem> (MenuItem { title, noId, isEnabled, Type::SubMenu, {} });
}

std::shared_ptr<MenuItem> MenuItem::AddItem (int itemId, const juce::String& itemText, bool isEnabled)
{
    return children.emplace_back (
        std::make_shared<MenuItem> (MenuItem { itemText, itemId, isEnabled, Type::Item, {} }));
}

std::shared_ptr<MenuItem> MenuItem::AddSubMenu (const juce::String& title, bool isEnabled)
{
    return children.emplace_back (CreateSubMenu (title, isEnabled));
}

// Tests only what lies below this entry, not the entry itself. Of duplicate ids the first wins.
std::shared_ptr<MenuItem> MenuItem::FindItemWithId (int wanted) const
{
    for (const auto& child : children)
        if (auto found = child->id == wanted ? child : child->FindItemWithId (wanted))
            return found;

    return nullptr;
}

juce::PopupMenu MenuItem::CreatePopupMenu() const
{
    juce::PopupMenu popup;

    for (const auto& child : children)
    {
        if (child->text.isEmpty())
            continue;

        if (child->IsSubMenu())
            popup.addSubMenu (child->text, child->CreatePopupMenu(), child->enabled);
        else
            popup.addItem (child->id, child->text, child->enabled);
    }

    return popup;
}

Menu::Menu (const juce::String& title) : root (MenuItem::CreateSubMenu (title)) {}

void Menu::Clear()
{
    root->children.clear();
    // Listeners run with the tree already emptied but selectedId still at its old value.
    changed.Emit();
    selectedId.Set (MenuItem::noId);
}

int Menu::GetNumItems() const { return int (GetItemIds (*root).size()); }

std::optional<int> Menu::GetItemIdAtIndex (int index) const
{
    const auto ids = GetItemIds (*root);
    return juce::isPositiveAndBelow (index, ids.size()) ? std::optional (ids[size_t (index)]) : std::nullopt;
}
