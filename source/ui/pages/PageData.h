// A page file: its tabs, each formed by one custom component, and the definitions that it brings along.
#pragma once

#include "datamodel/Indices.h"
#include "datamodel/PageSettings.h"
#include "ui/pages/Definitions.h"

/** A complete description lists every tab. A partial one has a single tab, repeated for each `offset` items. */
struct OffsetInfo
{
    enum class DescriptionType
    {
        CompleteDescription,
        PartialDescription
    };
    friend auto Names (DescriptionType) { return std::array { "CompleteDescription", "PartialDescription" }; }

    DescriptionType type = DescriptionType::CompleteDescription;
    int offset = 0;

    void Load (const Node&);
    bool IsPartial() const { return type == DescriptionType::PartialDescription; }
};

struct TabData
{
    juce::String componentName, tabName;
    juce::Rectangle<int> initialSize;
    std::vector<juce::Rectangle<int>> morrelBoundsData;
    float scale = 1;
};

struct PageData
{
    PageData() = default;

    /** JSON, or the older XML when the name ends in ".xml". Throws what is wrong with the file. */
    explicit PageData (const juce::File&);

    ComponentDefinitions componentDefinitions;
    ValueStringReplacements replacementStrings;
    bool useMacRepaintManager = false;
    OffsetInfo info;
    std::map<TabIndex, TabData> tabs;

    void Load (const Node&);
};
