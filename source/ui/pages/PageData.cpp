/*
 * Reads a page document into its tabs, definitions and settings, and refuses tab sizes and scales
 * beyond fixed limits. The constructor brings both file formats to one JSON document, has `Load`
 * fill the members from it, and then adds what depends on the file's place. `Load` goes through
 * temporary records, because an old tab may carry the definition of its component, which has to
 * join the page's definitions under a name before the tab is stored.
 */
#include "ui/pages/PageData.h"

#include "ui/pages/LegacyPage.h"
#include "ui/widgets/PageComplaint.h"

#include <nlohmann/json.hpp>

namespace
{
struct TabRecord
{
    TabIndex index;
    TabData data;
    std::optional<CustomComponentDefinition> inlineDefinition;

    void Load (const Node& node)
    {
        const auto version = node.ReadVersion (3);
        node.Read ("tabName", data.tabName);
        node.Read ("fnKeyIndex", index.tab);
        node.Read ("fnKeySubIndex", index.subTab);
        node.Read ("morrelBoundsData", data.morrelBoundsData);

        // A tab of version 1 holds its definition itself and brings no size, hence the fixed 1280
        // by 628.
        if (version >= 2)
        {
            node.Read ("componentName", data.componentName);
            node.Read ("initialSize", data.initialSize);
        }
        else
        {
            node.Read ("componentDefinition", inlineDefinition.emplace());
            data.initialSize = { 1280, 628 };
        }

        if (version >= 3)
            node.Read ("scale", data.scale);

        CheckSize();
    }

    /** The host is asked for a window of this size, and the tabs' widths are added up. */
    void CheckSize() const
    {
        constexpr int mostPixels = 1 << 14;
        constexpr float largestScale = 8;

        const auto& area = data.initialSize;
        for (const auto pixels : { area.getX(), area.getY(), area.getWidth(), area.getHeight() })
            if (pixels < -mostPixels || pixels > mostPixels)
                throw Node::Error ("\"initialSize\": larger than any screen");

        // Negated so that NaN, for which both comparisons are false, is refused as well. A scale
        // of 0 passes.
        if (! (data.scale >= 0 && data.scale <= largestScale))
            throw Node::Error ("\"scale\": not between 0 and 8");
    }
};
} // namespace

void OffsetInfo::Load (const Node& node)
{
    node.RequireVersion (1);
    node.Read ("type", type);
    if (IsPartial())
        node.Read ("offset", offset);
}

PageData::PageData (const juce::File& file)
{
    const PagePlace place (file.getFullPathName());
    const auto text = ReadPageText (file);
    const auto document = file.hasFileExtension (".xml") ? ConvertLegacyPage (text, file) : ParsePageText (text);

    Node (document).Read ("pageData", *this);
    // The loader derives from this folder where imports may lie, so it must be set before the
    // definitions are collected.
    componentDefinitions.folder = file.getParentDirectory();
    CheckColours (document, file);

    for (const auto& [index, tab] : tabs)
        if (tab.initialSize.isEmpty())
            ComplainOfPage (file.getFullPathName().quoted() + ": " + tab.tabName.quoted()
                            + ": \"initialSize\" leaves no room");
}

void PageData::Load (const Node& node)
{
    std::vector<TabRecord> records;

    node.RequireVersion (1);
    node.Read ("componentDefinitions", componentDefinitions);
    node.Try ("replacementStrings", replacementStrings);
    node.Try ("useMacRepaintManager", useMacRepaintManager);
    node.Read ("info", info);
    node.Read ("tabs", records);

    auto& definitions = componentDefinitions.localComponentDefinitions;

    for (auto& [index, tab, inlineDefinition] : records)
    {
        if (inlineDefinition)
        {
            // The name must be new: `emplace` keeps an existing entry, and the tab would then show
            // that one instead.
            tab.componentName = MakeUnusedName (tab.tabName.isEmpty() ? "tab" : tab.tabName, definitions);
            definitions.emplace (tab.componentName, std::move (*inlineDefinition));
        }
        // Of two tabs with the same index the later replaces the earlier.
        tabs[index] = std::move (tab);
    }
}
