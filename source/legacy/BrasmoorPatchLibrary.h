#pragma once

// The legacy synth's library: groups hold categories, categories hold patches. On disk each level has a list of
// names, one to a line, and an entry's folder or file is named after its position in that list:
//
//     groupList    0/catagoryList    0/0/patchList    0/0/0.wow
//
// Every vector of names runs parallel to the vector of objects beside it. A save answers false when it failed; the
// files and the "modified" marks are then as they were.

#include "legacy/BrasmoorPatch.h"
#include "wrapper/Presets.h"

#include <functional>
#include <memory>

class BrasmoorPatchCategory
{
public:
    BrasmoorPatchCategory (const std::string& folderName, const std::string& name, const std::string& folder,
                           char separator);
    BrasmoorPatchCategory (const std::string& folderName, const std::string& name, const std::string& folder,
                           char separator, std::string_view dumpText);

    std::string GetPath() const { return folder + separator + folderName; }
    void SetFolderName (const std::string&);
    void SetFolder (const std::string&);
    void SetModified (int mark);

    void LoadPatchList();

    /** Only modified patches are written, so whoever moves a patch marks it. */
    bool SavePatchList();
    void AddTo (Legacy::FileBatch&);

    std::string folderName, name, folder;
    char separator;
    int modified = 0;
    std::vector<std::string> patchNames; // for display: "6: name" where the patch has a program number
    std::vector<std::unique_ptr<BrasmoorPatch>> patches;

private:
    void TellPatchesTheirFolder();
};

class BrasmoorPatchGroup
{
public:
    BrasmoorPatchGroup (const std::string& folderName, const std::string& name, const std::string& folder,
                        char separator);

    /** From the category items of a dump. */
    BrasmoorPatchGroup (const std::string& folderName, const std::string& name, const std::string& folder,
                        char separator, std::string_view dumpText);

    /** With one category, from the patch items of a dump. */
    BrasmoorPatchGroup (const std::string& folderName, const std::string& name, const std::string& folder,
                        char separator, const std::string& categoryName, std::string_view dumpText);

    std::string GetPath() const { return folder + folderName; }
    void SetFolderName (const std::string&);
    void SetModified (int mark);

    bool LoadCategoryList();
    bool SaveCategoryList();
    void AddTo (Legacy::FileBatch&);

    /** Of two patches with the same program number the first keeps it. */
    void RebuildProgramTable();

    std::string folderName, name, folder;
    char separator;
    int modified = 0;
    std::array<BrasmoorPatch*, 128> programTable {};
    std::vector<std::string> categoryNames;
    std::vector<std::unique_ptr<BrasmoorPatchCategory>> categories;

private:
    template <class... DumpText>
    void AddCategory (const std::string& categoryName, DumpText... dumpText)
    {
        categories.push_back (std::make_unique<BrasmoorPatchCategory> (std::to_string (categories.size()), categoryName,
                                                                       GetPath(), separator, dumpText...));
        categoryNames.push_back (categoryName);
    }
};

class BrasmoorPatchLibrary
{
public:
    /** Both folders end with the separator. A user without a library gets the factory's, written out at once;
        an empty factory folder means that there is none. */
    BrasmoorPatchLibrary (const std::string& factoryFolder, const std::string& libraryFolder, char separator);

    /** Every patch of the user's library, as the wrapper lists presets. */
    static std::vector<AudioPluginInstanceWithPresets::Preset> ListPresets (const SynthContentLocations&);

    void LoadGroupList();
    bool SaveGroupList();
    bool HasGroupNamed (const std::string& name) const;

    /** Adds the dump's content as new groups, up to its first error, and says in importStatus how it went. */
    void ImportDump (const char* path);

    /** Imports the next group item and answers the text behind it; without a whole item, the text as it came. */
    std::string_view ImportGroupDump (std::string_view text);

    BrasmoorPatch resetPatch, sessionPatch;
    int builtFromDefault = 0; // and not saved yet
    std::string libraryFolder, factoryFolder;
    char separator;
    int currentGroup = 0;
    std::vector<std::string> groupNames;
    std::vector<std::unique_ptr<BrasmoorPatchGroup>> groups;
    std::function<void()> saveObserver;
    std::string importStatus;

private:
    template <class... Dump>
    BrasmoorPatchGroup& AddGroup (const std::string& name, const Dump&... dump)
    {
        groups.push_back (std::make_unique<BrasmoorPatchGroup> (std::to_string (groups.size()), name, libraryFolder,
                                                                separator, dump...));
        groupNames.push_back (name);
        return *groups.back();
    }

    class UnusedNames;

    template <class... Dump>
    BrasmoorPatchGroup& ImportGroup (UnusedNames&, std::string_view wantedName, const Dump&... dump);
    std::string_view ImportGroupDump (UnusedNames&, std::string_view text);
    std::string ImportBlocks (std::string_view text);
};
