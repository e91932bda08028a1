#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

/** All components of a class at any depth below another, in the order in which they are drawn. */
template <class Part>
std::vector<Part*> FindAll (const juce::Component& parent)
{
    std::vector<Part*> found;
    for (auto* child : parent.getChildren())
    {
        if (auto* part = dynamic_cast<Part*> (child))
            found.push_back (part);

        const auto below = FindAll<Part> (*child);
        found.insert (found.end(), below.begin(), below.end());
    }
    return found;
}

/** As "Off, A (1, 2), +Ticked". */
inline std::string Describe (const juce::PopupMenu& menu)
{
    juce::StringArray entries;
    for (juce::PopupMenu::MenuItemIterator items (menu); items.next();)
    {
        const auto& item = items.getItem();
        entries.add ((item.isTicked ? "+" : "") + item.text
                     + (item.subMenu ? " (" + Describe (*item.subMenu) + ")" : ""));
    }
    return entries.joinIntoString (", ").toStdString();
}
