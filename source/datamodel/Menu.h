#pragma once

#include "wrapper/threading/Signals.h"

#include <juce_core/juce_core.h>

#include <functional>
#include <memory>
#include <optional>
#include <vector>

namespace juce
{
class PopupMenu;
}

/** An entry of a menu, or a sub-menu with its entries. */
struct MenuItem
{
    enum class Type
    {
        Item,
        SubMenu
    };

    static constexpr int noId = -1;

    static std::shared_ptr<MenuItem> CreateSubMenu (const juce::String& text, bool enabled = true);

    std::shared_ptr<MenuItem> AddItem (int id, const juce::String& text, bool enabled);
    std::shared_ptr<MenuItem> AddSubMenu (const juce::String& text, bool enabled);

    /** Searches depth first; null when there is none. */
    std::shared_ptr<MenuItem> FindItemWithId (int id) const;

    /** Entries without a text are left out. */
    juce::PopupMenu CreatePopupMenu() const;

    bool IsSubMenu() const { return type == Type::SubMenu; }

    juce::String text;
    int id = noId;
    bool enabled = true;
    Type type = Type::Item;
    std::vector<std::shared_ptr<MenuItem>> children;
};

/** A tree of entries with a selection, shared by a combo box and the overlays that present it. */
class Menu
{
public:
    explicit Menu (const juce::String& title);

    void Clear();

    /** Plain items count, through all sub-menus, in the order in which they are shown. */
    int GetNumItems() const;
    std::optional<int> GetItemIdAtIndex (int index) const;

    std::shared_ptr<MenuItem> root;
    ConstProperty<int> selectedId { MenuItem::noId };
    /** Set by the owner; the presenter calls it with the chosen id. */
    std::function<void (int id)> callback;
    /** The entries changed. */
    Signal<void, LockingPolicies::RecursiveMutexLocking> changed;
};
