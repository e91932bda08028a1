/*
 * Turns a page file into a description that editors can build from, or into one that holds just
 * the mistake. `Load` reads the page, collects its definitions along with the imported ones,
 * checks both, and starts on the pictures. Trouble comes in two grades: an exception ends the
 * loading and becomes the mistake, while a complaint is gathered on the way and handed to the
 * finished description.
 */
#include "ui/pages/PageLoader.h"

#include "ui/widgets/PageComplaint.h"
#include "wrapper/Paths.h"

#include <filesystem>

namespace
{
/** Without links and "..", so that one file has one name. */
juce::File Resolve (const juce::File& file)
{
    // With an error code the call reports failure through it instead of throwing. The file need
    // not exist; the part of the path that does is resolved.
    std::error_code ignored;
    return juce::String (std::filesystem::weakly_canonical (file.getFullPathName().toStdString(), ignored).string());
}

/** Gathers a page's definitions and those that it imports, depth first. Of two with one name the first wins. */
class DefinitionCollector
{
public:
    // The content is the folder above the page's own: a page in /content/pages may import from
    // anywhere below /content. The page's definitions go in first, so they win over imported ones
    // of the same name.
    explicit DefinitionCollector (const ComponentDefinitions& ofThePage, const juce::File& pageFile)
        : content (Resolve (ofThePage.folder).getParentDirectory())
    {
        Add (ofThePage, pageFile, {});

        // A stack instead of recursion, so a long chain of imports cannot exhaust the call stack.
        while (! waiting.empty())
        {
            const auto import = waiting.back();
            waiting.pop_back();
            Read (import);
        }
    }

    ComponentDefinitionMap definitions;

private:
    struct Import
    {
        juce::File file;
        std::string listedBy; // the import that lists it, as a part of a message; empty for the page itself
    };

    void Add (const ComponentDefinitions& block, const juce::File& origin, const std::string& source)
    {
        // An entry keeps the folder of the block that brought it. The origin is written just for a
        // new entry, or messages about the winner would name the file of the loser.
        for (const auto& [name, definition] : block.localComponentDefinitions)
            if (const auto [entry, isNew] = definitions.try_emplace (name, definition, block.folder); isNew)
                entry->second.first.origin = origin.getFullPathName().quoted() + ": " + name.quoted();

        // Pushed in reverse, so that the first import is on top. If a page lists A and B, then A
        // is read, then what A imports, then B.
        const auto files = block.GetImports();
        for (auto file = files.rbegin(); file != files.rend(); ++file)
            waiting.push_back ({ *file, source });
    }

    void Read (const Import& import)
    {
        const auto resolved = Resolve (import.file);
        // Ends circles of imports, and skips a file that was reached before by another path.
        if (! visited.insert (resolved).second)
            return;

        const auto source = "\"importFiles\": " + import.file.getFullPathName().quoted().toStdString() + ": ";

        try
        {
            // Both sides of the comparison are resolved, so a path with ".." or a link is judged
            // by where it really leads.
            if (! resolved.isAChildOf (content) && ! resolved.isAChildOf (systemPages))
                throw std::runtime_error ("the file lies outside the content");

            Add (ComponentDefinitions (import.file), import.file, source);
        }
        catch (const std::exception& error)
        {
            // Names the failing file and, before it, the import that listed it, but not the levels
            // further up.
            throw std::runtime_error (import.listedBy + source + error.what());
        }
    }

    const juce::File content, systemPages = Resolve (Paths::System::ScriptedPages());
    std::vector<Import> waiting;
    std::set<juce::File> visited;
};

/** Tells of what a page can live with: an unknown type is an empty place, and a number that is missing is 0. */
void CheckComponents (const juce::File& pageFile, const std::vector<ComponentData>& tabs,
                      const ComponentDefinitionMap& definitions)
{
    const auto check = [&] (const ComponentData& component, const juce::String& origin, const char* typeKey)
    {
        const auto* custom = dynamic_cast<const CustomComponent::Data*> (component.record.get());
        if (custom == nullptr)
            return;

        // An unknown type leaves a gap in the page and is merely told. For a known one, a mistake
        // in its data ends the loading.
        if (definitions.count (custom->type) == 0)
            ComplainOfPage (origin + ": " + typeKey + ": " + custom->type.quoted()
                            + " is neither a widget nor a definition");
        else if (custom->mistake.isNotEmpty())
            throw std::runtime_error ((origin + ": \"data\": " + custom->mistake).toStdString());
    };

    for (const auto& tab : tabs)
        check (tab, pageFile.getFullPathName().quoted(), "\"tabs\": \"componentName\"");

    for (const auto& [name, entry] : definitions)
        for (const auto& child : entry.first.componentsData)
        {
            const auto origin = entry.first.Locate (child);
            check (child.componentData, origin, "\"type\"");
            if (const auto& text = child.bounds.doubtfulBounds; text.isNotEmpty())
                ComplainOfPage (origin + ": \"bounds\": " + text.quoted()
                                + " is not four numbers with one blank between");
        }
}

PageDescription Load (const juce::File& pageFile, float scale)
{
    juce::StringArray complaints;
    // Stands before the page is read, since reading already complains, for instance of a tab
    // without a size.
    const PageComplaints collector (complaints);

    const auto page = std::make_shared<PageData> (pageFile);
    const auto definitions = std::make_shared<ComponentDefinitionMap> (
        DefinitionCollector (page->componentDefinitions, pageFile).definitions);
    PageDescription description (std::make_shared<AssetsCache>(), page, definitions, scale);

    // `everyTab` gives the tabs that the file lists, so the single tab of a partial page is
    // checked once.
    std::vector<ComponentData> tabs;
    description.ForEachTab (PageDescription::everyTab,
                            [&] (TabIndex, TabDescription tab) { tabs.push_back (tab.GetTopComponent()); });
    ComponentFactory::CheckSize (*definitions, tabs);
    CheckComponents (pageFile, tabs, *definitions);

    description.PreloadAssets();
    // Copied at the end, when the checks have added theirs. The list is shared, so later copies of
    // the description show it too.
    description.GetComplaints() = complaints;
    return description;
}
} // namespace

PageDescription PageDataHolder::LoadPageDescription (const juce::File& pageFile, float scale)
{
    try
    {
        return Load (pageFile, scale);
    }
    catch (const std::exception& error)
    {
        const auto mistake = "The page " + pageFile.getFullPathName().quoted()
                             + " was not loaded: " + juce::String::fromUTF8 (error.what());
        Complain (mistake);
        return PageDescription (mistake);
    }
}
