/*
 * Loads and saves the tree of groups, categories and patches below the user's folder. Each level
 * has a list file of names, and a name's position in it is the number of the child's folder or
 * patch file. Loading runs down from LoadGroupList, with each constructor reading its own list;
 * without a group list the factory's dump is imported and saved instead. Saving gathers files with
 * AddTo into one batch and clears the modified marks only after the commit, so a failed save can
 * be repeated.
 */
#include "legacy/BrasmoorPatchLibrary.h"

#include "legacy/LegacyText.h"

#include <algorithm>
#include <filesystem>

namespace
{
constexpr auto groupList = "groupList";
constexpr auto categoryList = "catagoryList"; // spelled so in every user's folder
constexpr auto patchList = "patchList";
constexpr size_t maxDisplayNameLength = 199;

std::vector<std::string> ReadNames (std::string_view text)
{
    std::vector<std::string> names;
    while (! text.empty())
        if (auto name = TrimWhitespace (Legacy::TakeLine (text)); ! name.empty())
            names.push_back (std::move (name));
    return names;
}

// Exactly one line for each name: a blank or a second one would give every later entry its neighbour's file.
std::string WriteNames (const std::vector<std::string>& names)
{
    std::string text;
    for (size_t i = 0; i < names.size(); ++i)
    {
        const auto line = Legacy::ToSingleLine (names[i]);
        // ReadNames skips blank lines, so "Lead", "" and "Bass" are written as "Lead", "1" and
        // "Bass": Bass is still read third and keeps folder 2.
        text += (line.empty() ? std::to_string (i) : line) + "\n";
    }
    return text;
}

/** Gives each child the folder of its position, then adds the list that points to them. */
template <class Children>
void AddLevel (Legacy::FileBatch& batch, const std::string& listPath, const std::vector<std::string>& names,
               Children& children)
{
    for (size_t i = 0; i < children.size(); ++i)
    {
        // The number is set first, because the child's path and the paths below it depend on it.
        children[i]->SetFolderName (std::to_string (i));
        batch.MakeFolder (children[i]->GetPath());
        children[i]->AddTo (batch);
    }
    batch.Add (listPath, WriteNames (names));
}

template <class Level>
bool Save (Level& level)
{
    Legacy::FileBatch batch;
    level.AddTo (batch);
    if (! batch.Commit())
        return false;

    level.SetModified (0);
    return true;
}
} // namespace

BrasmoorPatchCategory::BrasmoorPatchCategory (const std::string& folderName, const std::string& name,
                                              const std::string& folder, char separator)
    : folderName (folderName), name (name), folder (folder), separator (separator)
{
    LoadPatchList();
}

void BrasmoorPatchCategory::SetFolderName (const std::string& newName)
{
    folderName = newName;
    TellPatchesTheirFolder();
}

void BrasmoorPatchCategory::SetFolder (const std::string& newFolder)
{
    folder = newFolder;
    TellPatchesTheirFolder();
}

void BrasmoorPatchCategory::TellPatchesTheirFolder()
{
    // Patches hold a copy of the path, not a link to the category, so each change of folder or
    // number has to be passed on.
    for (auto& patch : patches)
        patch->folder = GetPath();
}

void BrasmoorPatchCategory::SetModified (int mark)
{
    modified = mark;
    // A patch writes its file only when its own mark is set, so the category's mark alone would
    // not save it.
    for (auto& patch : patches)
        patch->modified = mark;
}

void BrasmoorPatchCategory::LoadPatchList()
{
    patchNames = ReadNames (Legacy::ReadText (GetPath() + separator + patchList).value_or (""));
    // The third name is loaded from "2.wow". Patches are added to those already there, so a second
    // call would double them.
    for (const auto& patchName : patchNames)
        patches.push_back (
            std::make_unique<BrasmoorPatch> (std::to_string (patches.size()), patchName, GetPath(), separator));
}

bool BrasmoorPatchCategory::SavePatchList()
{
    const auto holdsOnlyPlaceholder = patches.empty() && patchNames.size() == 1;
    const auto markBefore = modified;
    const auto saved = Save (*this);

    // Save clears the mark when it succeeds. For an empty category that shows one placeholder
    // name, the earlier mark is put back.
    if (holdsOnlyPlaceholder)
        modified = markBefore;
    return saved;
}

void BrasmoorPatchCategory::AddTo (Legacy::FileBatch& batch)
{
    std::vector<std::string> names;
    for (auto& patch : patches)
    {
        patch->fileName = std::to_string (names.size());
        patch->AddTo (batch);
        // The list takes the patch's own name, since patchNames may carry a program number, as in
        // "5: Velvet".
        names.push_back (patch->name);
    }
    batch.Add (GetPath() + separator + patchList, WriteNames (names));

    // An empty category may show a placeholder; any other difference is left over from an owner's edit.
    if (! patches.empty() && patchNames.size() != patches.size())
        patchNames = names;
}

BrasmoorPatchGroup::BrasmoorPatchGroup (const std::string& folderName, const std::string& name,
                                        const std::string& folder, char separator)
    : folderName (folderName), name (name), folder (folder), separator (separator)
{
    LoadCategoryList();
}

void BrasmoorPatchGroup::SetFolderName (const std::string& newName)
{
    folderName = newName;
    for (auto& category : categories)
        category->SetFolder (GetPath());
}

void BrasmoorPatchGroup::SetModified (int mark)
{
    modified = mark;
    for (auto& category : categories)
        category->SetModified (mark);
}

bool BrasmoorPatchGroup::LoadCategoryList()
{
    const auto text = Legacy::ReadText (GetPath() + separator + categoryList);
    if (! text)
        return false;

    for (const auto& categoryName : ReadNames (*text))
        AddCategory (categoryName);
    RebuildProgramTable();
    return true;
}

bool BrasmoorPatchGroup::SaveCategoryList() { return Save (*this); }

void BrasmoorPatchGroup::AddTo (Legacy::FileBatch& batch)
{
    AddLevel (batch, GetPath() + separator + categoryList, categoryNames, categories);
    // Saving a category may have put plain names into patchNames, so the program numbers are set
    // before them again.
    RebuildProgramTable();
}

void BrasmoorPatchGroup::RebuildProgramTable()
{
    // The table only points at patches that the categories own, so it has to be rebuilt when
    // patches are removed or replaced.
    programTable = {};

    for (auto& category : categories)
    {
        for (size_t i = 0; i < category->patches.size(); ++i)
        {
            auto& patch = *category->patches[i];
            const auto slot = size_t (patch.programNumber);

            // The noProgram value of -1 becomes a huge size_t and fails the range test like other
            // numbers outside the table. When two patches claim one slot, the first in list order
            // keeps it and the later one loses its number.
            if (slot >= programTable.size() || programTable[slot] != nullptr)
            {
                patch.programNumber = BrasmoorPatch::noProgram;
                continue;
            }

            programTable[slot] = &patch;
            // Slot 4 with "Velvet" is shown as "5: Velvet", cut to 199 bytes with the number. It
            // starts from the patch's name, so repeated rebuilds do not pile up numbers.
            if (i < category->patchNames.size())
                category->patchNames[i] =
                    (std::to_string (slot + 1) + ": " + patch.name).substr (0, maxDisplayNameLength);
        }
    }
}

// The working patches have the letter w in the separator's place: their files are "wreset.wow" and "wsession.wow".
BrasmoorPatchLibrary::BrasmoorPatchLibrary (const std::string& factoryFolder, const std::string& libraryFolder,
                                            char separator)
    : resetPatch ("reset", "", libraryFolder, 'w'), sessionPatch ("session", "", libraryFolder, 'w'),
      libraryFolder (libraryFolder), factoryFolder (factoryFolder), separator (separator)
{
    LoadGroupList();
}

void BrasmoorPatchLibrary::LoadGroupList()
{
    // A list that is there but cannot be read still stands for the user's patches: the factory's must not replace them.
    if (std::error_code error; std::filesystem::exists (libraryFolder + groupList, error) || error)
    {
        for (const auto& name : ReadNames (Legacy::ReadText (libraryFolder + groupList).value_or ("")))
            AddGroup (name);
        return;
    }

    if (! factoryFolder.empty())
        ImportDump ((factoryFolder + "defaultLibrary").c_str());

    builtFromDefault = 1;
    // An empty library is not saved, since its list file would count as the user's own at the next
    // start and prevent another import.
    if (! groups.empty())
        SaveGroupList();
}

bool BrasmoorPatchLibrary::SaveGroupList()
{
    // The group list is the last file to arrive, so a first import that broke off is made again at the next start.
    Legacy::FileBatch batch;
    AddLevel (batch, libraryFolder + groupList, groupNames, groups);
    if (! batch.Commit())
        return false;

    builtFromDefault = 0;
    for (auto& group : groups)
        group->SetModified (0);
    // The observer is told last, after a successful commit and with the marks already cleared.
    if (saveObserver)
        saveObserver();
    return true;
}

bool BrasmoorPatchLibrary::HasGroupNamed (const std::string& name) const
{
    return std::find (groupNames.begin(), groupNames.end(), name) != groupNames.end();
}
