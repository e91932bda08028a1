// A loaded page, from which editors build their widgets. Copies share everything but the scale.
#pragma once

#include "ui/pages/ComponentFactory.h"
#include "ui/pages/PageData.h"
#include "ui/widgets/PageAssets.h"

/** All that it takes to build one tab. Without `tabData` it is empty, and builds nothing. */
struct TabDescription
{
    std::shared_ptr<AssetsCache> assetsCache;
    std::shared_ptr<const ComponentDefinitionMap> componentDefinitions;
    std::shared_ptr<const TabData> tabData;
    juce::File folder;
    juce::String tabName;
    TabIndex tabIndex;
    int indexOffset = 0;
    float scale = 1;

    /** The custom component that forms the tab. */
    ComponentData GetTopComponent() const;

    void PreloadAssets (PageAssets&) const;
    ComponentHolder CreateComponent (NumericDataModel<juce::String>&, ActionHandlerFactory*) const;
};

class PageDescription : public StandardModifiersDataModelInitialisationInterface
{
public:
    /** As the count of items: the tabs that the file lists. */
    static constexpr unsigned everyTab = 0xffffffff;

    /** Not valid; it only knows why. */
    explicit PageDescription (const juce::String& mistakeOfTheFile = {}) : mistake (mistakeOfTheFile) {}

    PageDescription (std::shared_ptr<AssetsCache>, std::shared_ptr<PageData>,
                     std::shared_ptr<const ComponentDefinitionMap>, float scale);

    static PageDescription WithScale (PageDescription, float scale);

    bool IsValid() const { return pageData != nullptr; }
    const juce::String& GetMistake() const { return mistake; }

    /** What the page could not follow so far. All copies share the list, which the loader and the editors extend. */
    juce::StringArray& GetComplaints() const { return *complaints; }

    bool UsesMacRepaintManager() const { return IsValid() && pageData->useMacRepaintManager; }

    /** Starts decoding the pictures of all tabs, and keeps them, so that no editor waits for them twice. */
    void PreloadAssets();

    juce::String GetTabName (TabIndex) const;
    TabDescription GetTabDescription (TabIndex) const;

    /** A partial page has as many tabs as `count` items need. No description is empty. */
    void ForEachTab (unsigned count, const std::function<void (TabIndex, TabDescription)>&) const;

    std::shared_ptr<ValueStringReplacements> GetValueStringReplacements() override;
    std::shared_ptr<LocalStorageInterface> GetLocalStorage() override { return localStorage; }
    std::shared_ptr<CommandGroupInterface> GetCommandGroupInterface() override { return nullptr; } // the host undoes

private:
    std::shared_ptr<AssetsCache> assetsCache;
    std::shared_ptr<PageAssets> preloaded;
    std::shared_ptr<PageData> pageData;
    std::shared_ptr<const ComponentDefinitionMap> componentDefinitions;
    std::shared_ptr<LocalStorageInterface> localStorage = std::make_shared<SimpleLocalStorage>();
    float scale = 1;
    juce::String mistake;
    std::shared_ptr<juce::StringArray> complaints = std::make_shared<juce::StringArray>();
};
