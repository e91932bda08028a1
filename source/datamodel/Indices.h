#pragma once

// Places on the pages of an editor.

#include <limits>
#include <tuple>

/** The tab and sub-tab that a page shows; -1 stands for none or any. */
struct TabIndex
{
    TabIndex() = default;
    TabIndex (int tabNumber, int subTabNumber) : tab (tabNumber), subTab (subTabNumber) {}

    bool operator== (const TabIndex& other) const { return tab == other.tab && subTab == other.subTab; }
    bool operator!= (const TabIndex& other) const { return ! (*this == other); }

    /** -1 sorts behind every real tab. */
    bool operator<(const TabIndex& other) const
    {
        return std::tuple (unsigned (tab), unsigned (subTab))
               < std::tuple (unsigned (other.tab), unsigned (other.subTab));
    }

    int tab = -1, subTab = -1;
};

/** A slot of the program-edit pages, counted from 0. */
struct ParameterIndex
{
    static constexpr unsigned numPages = 32, numGroups = 8, numSlots = 16;
    static constexpr unsigned noSlot = std::numeric_limits<int>::max();

    ParameterIndex (unsigned pageNumber, unsigned groupNumber, unsigned slotNumber)
        : page (pageNumber), group (groupNumber), slot (slotNumber < numSlots ? slotNumber : noSlot)
    {
    }

    bool IsValid() const { return page < numPages && group < numGroups && slot < numSlots; }
    bool operator== (const ParameterIndex& other) const { return ! (*this < other) && ! (other < *this); }

    bool operator<(const ParameterIndex& other) const
    {
        return std::tie (page, group, slot) < std::tie (other.page, other.group, other.slot);
    }

    unsigned page, group, slot;
};

/** An automation id, of which one block stands for the parameters of the plug-in. */
struct AutomationParameter
{
    static constexpr int firstPluginId = 4096, numPluginIds = 4096;
    static constexpr int none = std::numeric_limits<int>::max();

    int id = none;
};
