/*
 * Hands out what editors need to build the tabs of a loaded page. `ForEachTab` settles which
 * indices to visit and takes the description of each from `GetTabDescription`; `CreateComponent`
 * of that description then builds the widgets, starting from a top component made up for the tab.
 * Descriptions share ownership of the page data, so they stay usable after the `PageDescription`
 * is gone. On a page that is not valid the lookups give empty results.
 */
#include "ui/pages/PageDescription.h"

// Reads `tabData` without a test, so an empty description must not get here. The type is the name
// under which the definition is found.
ComponentData TabDescription::GetTopComponent() const
{
    auto record = std::make_shared<CustomComponent::Data>();
    record->name = record->type = tabData->componentName;
    record->handleName = "Invalid";
    return { nullptr, record, {} };
}

void TabDescription::PreloadAssets (PageAssets& assets) const
{
    if (tabData != nullptr)
        ComponentFactory::PreloadAssets (assets, *componentDefinitions, folder, GetTopComponent());
}

ComponentHolder TabDescription::CreateComponent (NumericDataModel<juce::String>& model,
                                                 ActionHandlerFactory* handlers) const
{
    jassert (tabData != nullptr);

    BoundsData bounds;
    bounds.acceptsHWFocus = BoundsData::AcceptsFocus::Children;
    bounds.bounds = tabData->initialSize.toFloat();
    // A page scale of 1.5 and a tab scale of 0.5 make 0.75. A product of 0 sets no transform, as
    // it would shrink the tab to a point.
    if (const auto factor = scale * tabData->scale; factor != 0)
        bounds.transform = juce::AffineTransform::scale (factor);

    PageAssets assets (assetsCache);
    PreloadAssets (assets);
    auto component = ComponentFactory::CreateComponent (model, handlers, *componentDefinitions, assets,
                                                        GetTopComponent(), bounds, GetNullOverlaySupport());
    assets.ComplainOfMissingFiles();
    return component;
}

PageDescription::PageDescription (std::shared_ptr<AssetsCache> assets, std::shared_ptr<PageData> page,
                                  std::shared_ptr<const ComponentDefinitionMap> definitions, float pageScale)
    : assetsCache (std::move (assets)), pageData (std::move (page)), componentDefinitions (std::move (definitions)),
      scale (pageScale)
{
}

PageDescription PageDescription::WithScale (PageDescription description, float newScale)
{
    description.scale = newScale;
    return description;
}

std::shared_ptr<ValueStringReplacements> PageDescription::GetValueStringReplacements()
{
    // Points at a member but owns a share of the whole page, which thus lives as long as the
    // replacements are held.
    return { pageData, IsValid() ? &pageData->replacementStrings : nullptr };
}

void PageDescription::PreloadAssets()
{
    preloaded = std::make_shared<PageAssets> (assetsCache);
    ForEachTab (everyTab, [this] (TabIndex, TabDescription tab) { tab.PreloadAssets (*preloaded); });
}

juce::String PageDescription::GetTabName (TabIndex index) const
{
    if (! IsValid())
        return {};

    if (pageData->info.IsPartial())
        return juce::String (unsigned (index.tab) + 1);

    const auto tab = pageData->tabs.find (index);
    return tab != pageData->tabs.end() ? tab->second.tabName : juce::String();
}

TabDescription PageDescription::GetTabDescription (TabIndex index) const
{
    if (! IsValid())
        return {};

    // A partial page keeps its one tab at 0, 0, and that entry serves whatever index is asked for.
    const auto tab = pageData->tabs.find (pageData->info.IsPartial() ? TabIndex (0, 0) : index);
    if (tab == pageData->tabs.end())
        return {};

    // With an offset of 8, tab 3 begins at item 24. The product is unsigned because it may wrap
    // around, while signed overflow would be undefined.
    return { assetsCache,
             componentDefinitions,
             { pageData, &tab->second },
             pageData->componentDefinitions.folder,
             GetTabName (index),
             index,
             int (unsigned (index.tab) * unsigned (pageData->info.offset)),
             scale };
}

void PageDescription::ForEachTab (unsigned count, const std::function<void (TabIndex, TabDescription)>& call) const
{
    if (! IsValid())
        return;

    const auto visit = [&] (TabIndex index)
    {
        if (auto tab = GetTabDescription (index); tab.tabData != nullptr)
            call (index, std::move (tab));
    };

    // With `everyTab` a partial page gives its listed tab once, not the blocks that 0xffffffff
    // items would need.
    if (count == everyTab || ! pageData->info.IsPartial())
    {
        for (const auto& tab : pageData->tabs)
            visit (tab.first);
    }
    else if (count > 0)
    {
        // Rounds up: 17 items in blocks of 8 give 16 / 8 + 1 = 3 blocks, 16 items give 15 / 8 + 1
        // = 2. An offset that is not positive cannot divide, and means one block.
        const auto itemsPerBlock = pageData->info.offset;
        const auto numBlocks = itemsPerBlock > 0 ? (count - 1) / unsigned (itemsPerBlock) + 1 : 1;

        for (unsigned block = 0; block < numBlocks; ++block)
            visit ({ int (block), 0 });
    }
}
