// The import of dumps: one text that carries whole groups, categories or patches.
//
//     Brasmoor Version 1.0 Dump
//     Multi Group: 1
//     Group Dump: Pads
//     Category Dump: Warm
//     Start Patch: Velvet
//     ...the lines of a ".wow" file...
//     End Patch: Velvet
//     End Category Dump: Warm
//     End Group Dump: Pads
//     End Multi Group:
//
// A "Multi Category" block names a new group and holds category items; a "Multi Patch" block names a new group and
// its only category and holds patch items.

#include "legacy/BrasmoorPatchLibrary.h"
#include "legacy/LegacyText.h"

#include <unordered_map>

namespace
{
using Legacy::Scan;
using Legacy::TakeLine;

struct ItemKind
{
    std::string_view start, end; // each followed by the item's name
};

constexpr ItemKind groupItem { "Group Dump: ", "End Group Dump: " };
constexpr ItemKind categoryItem { "Category Dump: ", "End Category Dump: " };
constexpr ItemKind patchItem { "Start Patch: ", "End Patch: " };

struct Item
{
    std::string name;
    std::string_view content;
};

/** Takes all up to the end mark, and the mark's line with it. Without the mark the text stays as it is. */
std::optional<std::string_view> TakeUpTo (std::string_view& text, std::string_view endMark)
{
    const auto length = text.find (endMark);
    if (length == std::string_view::npos)
        return {};

    const auto content = text.substr (0, length);
    text.remove_prefix (length);
    TakeLine (text);
    return content;
}

/** Takes the next item and all before it. Without a whole item the text stays as it is. */
std::optional<Item> TakeItem (std::string_view& text, const ItemKind& kind)
{
    const auto start = text.find (kind.start);
    if (start == std::string_view::npos)
        return {};

    auto rest = text.substr (start + kind.start.size());
    const std::string name (TakeLine (rest));
    const auto content = TakeUpTo (rest, std::string (kind.end) + name);
    if (! content)
        return {};

    text = rest;
    return Item { name, *content };
}

std::string DescribeImport (int64_t count, const char* one, const char* several)
{
    return std::to_string (count) + " " + (count > 1 ? several : one) + " imported";
}
} // namespace

BrasmoorPatchCategory::BrasmoorPatchCategory (const std::string& folderName, const std::string& name,
                                              const std::string& folder, char separator, std::string_view dumpText)
    : folderName (folderName), name (name), folder (folder), separator (separator)
{
    while (const auto item = TakeItem (dumpText, patchItem))
    {
        patches.push_back (std::make_unique<BrasmoorPatch> (std::to_string (patches.size()), item->name, GetPath(),
                                                            separator, item->content));
        patchNames.push_back (item->name);
    }
}

BrasmoorPatchGroup::BrasmoorPatchGroup (const std::string& folderName, const std::string& name,
                                        const std::string& folder, char separator, std::string_view dumpText)
    : folderName (folderName), name (name), folder (folder), separator (separator)
{
    while (const auto item = TakeItem (dumpText, categoryItem))
        AddCategory (item->name, item->content);

    if (const auto brokeOff = dumpText.find (categoryItem.start) != std::string_view::npos; ! brokeOff)
        RebuildProgramTable();
}

BrasmoorPatchGroup::BrasmoorPatchGroup (const std::string& folderName, const std::string& name,
                                        const std::string& folder, char separator, const std::string& categoryName,
                                        std::string_view dumpText)
    : folderName (folderName), name (name), folder (folder), separator (separator)
{
    AddCategory (categoryName, dumpText);
    RebuildProgramTable();
}

/** Hands out "Pads", "Pads 1", "Pads 2" and so on, passing over what is taken, without trying any of them twice. */
class BrasmoorPatchLibrary::UnusedNames
{
public:
    explicit UnusedNames (const std::vector<std::string>& taken)
    {
        for (const auto& name : taken)
            lastSuffixes.emplace (name, 0);
    }

    std::string Take (const std::string& wanted)
    {
        auto name = wanted;
        while (! lastSuffixes.emplace (name, 0).second)
            name = wanted + " " + std::to_string (++lastSuffixes[wanted]);
        return name;
    }

private:
    std::unordered_map<std::string, int> lastSuffixes; // of every name that is taken
};

template <class... Dump>
BrasmoorPatchGroup& BrasmoorPatchLibrary::ImportGroup (UnusedNames& names, std::string_view wantedName,
                                                       const Dump&... dump)
{
    auto& group = AddGroup (names.Take (std::string (wantedName)), dump...);
    group.SetModified (1);
    return group;
}

std::string_view BrasmoorPatchLibrary::ImportGroupDump (std::string_view text)
{
    UnusedNames names (groupNames);
    return ImportGroupDump (names, text);
}

std::string_view BrasmoorPatchLibrary::ImportGroupDump (UnusedNames& names, std::string_view text)
{
    if (const auto item = TakeItem (text, groupItem))
        ImportGroup (names, item->name, item->content);
    return text;
}

std::string BrasmoorPatchLibrary::ImportBlocks (std::string_view text)
{
    const std::string error = "The imported file contained errors.";
    std::string status;
    int64_t groupsAnnounced = 0;
    UnusedNames names (groupNames);

    while (! text.empty())
    {
        const auto line = TakeLine (text);
        int count = 0;

        if (Scan (line, "Multi Group: %", count))
        {
            groupsAnnounced += std::max (count, 0);

            // The count is only the file's word: a round that finds no item ends the search.
            for (auto sizeBefore = std::string_view::npos; count > 0 && text.size() != sizeBefore; --count)
            {
                sizeBefore = text.size();
                text = ImportGroupDump (names, text);
            }

            if (TakeLine (text).rfind ("End Multi Group:", 0) != 0)
                return error;
            status = DescribeImport (groupsAnnounced, "Group", "Groups");
        }
        else if (Scan (line, "Multi Category: %", count))
        {
            const auto groupName = TakeLine (text);
            const auto items = TakeUpTo (text, "End Multi Category:");
            if (! items)
                return error;

            const auto& group = ImportGroup (names, groupName, *items);
            status = DescribeImport (int64_t (group.categories.size()), "Category", "Categories");
        }
        else if (Scan (line, "Multi Patch: %", count))
        {
            const auto groupName = TakeLine (text);
            const std::string categoryName (TakeLine (text));
            const auto items = TakeUpTo (text, "End Multi Patch:");
            if (! items)
            {
                status = error; // a block that opens on the next line is still read
                continue;
            }

            const auto& group = ImportGroup (names, groupName, categoryName, *items);
            status = DescribeImport (int64_t (group.categories.front()->patches.size()), "Patch", "Patches");
        }
        else if (status.empty() || status == error)
        {
            return error;
        }
    }

    return status;
}

void BrasmoorPatchLibrary::ImportDump (const char* path)
{
    const auto file = Legacy::ReadText (path).value_or ("");
    std::string_view text = file;
    importStatus.clear();

    if (float version = 0; ! Scan (TakeLine (text), "Brasmoor Version %", version))
        return;

    importStatus = ImportBlocks (text);

    if (size_t (currentGroup) < groups.size())
        groups[size_t (currentGroup)]->RebuildProgramTable();
}
