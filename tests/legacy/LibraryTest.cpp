/*
 * Opens and imports patch libraries over two scratch folders, one with a factory dump named
 * defaultLibrary and one for the user's installed files. Dumps are put together by the small text
 * builders, and results are checked both in the tree of groups, categories and patches and in the
 * bytes of the user folder. Opening is not a plain read: without a groupList it imports the
 * factory dump and writes the user files, so the order of writing files and opening decides what a
 * test sees. The later tests break lists, disks and dumps to see what survives.
 */
#include "legacy/BrasmoorContent.h"
#include "legacy/BrasmoorPatchLibrary.h"
#include "support/CommaLocale.h"

#include <gmock/gmock.h>

#include <csignal>
#include <random>
#include <sys/resource.h>

using testing::ElementsAre;

namespace
{
const std::string header = "Brasmoor Version 1.5 Dump\n";
const std::string error = "The imported file contained errors.";

std::string Patch (const std::string& name, const std::string& lines = "")
{
    return "Start Patch: " + name + "\n" + lines + "End Patch: " + name + "\n";
}

std::string Item (const std::string& kind, const std::string& name, const std::string& content = "")
{
    return kind + " Dump: " + name + "\n" + content + "End " + kind + " Dump: " + name + "\n";
}

// The count is what the block announces. It may differ from the number of items in the content,
// and some cases rely on that.
std::string Block (const std::string& kind, int count, const std::string& content)
{
    return "Multi " + kind + ": " + std::to_string (count) + "\n" + content + "End Multi " + kind + ":\n";
}

// The trailing blank of "Velvet " has to be trimmed, and its PatchName loses to the name in the
// dump. The nameless patch is listed as 1. Twin asks for program 5, which Velvet already holds,
// and the 200 of the next patch puts no number before its name.
const std::string warmPatches =
    Patch ("Velvet ", "1 : vffc = 0.25\n2 : wave = saw\n9 : 1, 2, 3, 4, 0, 1, 0, 1, 0, 1, 1, 2, 3, 4, 5, 6\n15 : 5\n"
                      "4 : PatchName = Other\n7 : PatchNotes = Soft\n")
    + Patch ("", "11 : 1\n") + Patch ("Twin", "15 : 5\n11 : 2\n") + Patch ("Far \xe4", "15 : 200\n11 : 345\n")
    + Patch ("Bare");
// Both groups are called Pads, so the second is renamed to Pads 1. Ice asks for program 5 too,
// which is free in its own group.
const std::string factoryDump =
    header
    + Block ("Group", 2,
             Item ("Group", "Pads", Item ("Category", "Warm", warmPatches) + Item ("Category", "None"))
                 + Item ("Group", "Pads", Item ("Category", "Cold", Patch ("Ice", "15 : 5\n"))));

/** Writes beyond this many bytes fail, as on a full disk. */
class FullDisk
{
public:
    explicit FullDisk (rlim_t bytesPerFile)
    {
        // A write over the limit raises SIGXFSZ, which by default ends the process. Once it is
        // ignored, the write fails with an error instead.
        std::signal (SIGXFSZ, SIG_IGN);
        getrlimit (RLIMIT_FSIZE, &before);
        // The hard limit stays as it was, because a process without privileges could not raise it
        // again for the destructor.
        const rlimit limit { bytesPerFile, before.rlim_max };
        setrlimit (RLIMIT_FSIZE, &limit);
    }

    ~FullDisk() { setrlimit (RLIMIT_FSIZE, &before); }

private:
    rlimit before {};
};

struct Library : testing::Test
{
    BrasmoorPatchLibrary Open() const { return { factory.GetPath() + "/", user.GetPath() + "/", '/' }; }

    // The keys are relative paths such as 0/0/patchList, so two snapshots can be compared whole.
    std::map<std::string, std::string> ReadUserFiles() const
    {
        std::map<std::string, std::string> files;
        for (const auto& entry : std::filesystem::recursive_directory_iterator (user.GetPath()))
            if (entry.is_regular_file())
                files[entry.path().lexically_relative (user.GetPath())] = *Legacy::ReadText (entry.path());
        return files;
    }

    // The dump is not called defaultLibrary, so Open does not install it and the groups come from
    // ImportDump alone.
    BrasmoorPatchLibrary Import (const std::string& dump) const
    {
        auto library = Open();
        library.ImportDump (factory.Write ("dump", dump).c_str());
        return library;
    }

    ScratchFolder factory, user;
};
} // namespace

TEST_F (Library, TheFirstStartWritesTheFactoryDump)
{
    // With neither a groupList nor a defaultLibrary the flag is 1 and nothing is written.
    EXPECT_EQ (Open().builtFromDefault, 1);
    EXPECT_TRUE (ReadUserFiles().empty());

    factory.Write ("defaultLibrary", factoryDump);
    const auto first = Open();
    EXPECT_EQ (first.importStatus, "2 Groups imported");
    EXPECT_EQ (
        first.builtFromDefault + first.groups[0]->modified + first.groups[0]->categories[0]->patches[0]->modified, 0);

    auto files = ReadUserFiles();
    EXPECT_EQ (files["groupList"], "Pads\nPads 1\n");
    EXPECT_EQ (files["0/catagoryList"], "Warm\nNone\n");
    EXPECT_EQ (files["0/0/patchList"], "Velvet\n1\nTwin\nFar \xe4\nBare\n");

    const auto second = Open();
    const auto& warm = *second.groups.at (0)->categories.at (0);
    // This start reads the files that the first one wrote. Program numbers count from 0 but are
    // shown from 1, so "15 : 5" gives the prefix 6 and slot 5 of the table.
    EXPECT_THAT (warm.patchNames, ElementsAre ("6: Velvet", "1", "Twin", "Far \xe4", "Bare"));
    EXPECT_EQ (second.groups[0]->programTable[5], warm.patches[0].get());
    // The first patch of a group keeps the number, and Twin, which asked later, is left with -1.
    EXPECT_EQ (warm.patches[2]->programNumber, -1);
    EXPECT_EQ (warm.patches[3]->value11, 345);
    EXPECT_THAT (second.groups.at (1)->categories.at (0)->patchNames, ElementsAre ("6: Ice"));
}

TEST_F (Library, SavedLoadedAndSavedAgainItIsTheSameWithEveryLineEnd)
{
    const auto withLineEnd = [] (const std::string& text, const std::string& lineEnd)
    {
        std::string result;
        for (const auto character : text)
            result += character == '\n' ? lineEnd : std::string (1, character);
        return result;
    };

    factory.Write ("defaultLibrary", factoryDump);
    Open();
    // Taken before the comma locale is set, so the saves below must still write decimal points.
    const auto expected = ReadUserFiles();

    const CommaLocale comma;
    for (const auto* lineEnd : { "\n", "\r", "\r\n" })
    {
        // Without a groupList the next Open imports the dump again.
        std::filesystem::remove (user.GetPath() + "/groupList");
        factory.Write ("defaultLibrary", withLineEnd (factoryDump, lineEnd));
        Open();
        EXPECT_EQ (ReadUserFiles(), expected);

        for (const auto& [path, text] : expected)
            user.Write (path, withLineEnd (text, lineEnd));

        auto library = Open();
        // Save skips a patch that is not marked, so the marks are what gets the files rewritten
        // with plain line ends.
        for (auto& group : library.groups)
            group->SetModified (1);
        EXPECT_TRUE (library.SaveGroupList());
        EXPECT_EQ (ReadUserFiles(), expected);
    }
}

TEST_F (Library, ListsIgnoreBlankLinesAndEndAtAZeroByte)
{
    factory.Write ("defaultLibrary", factoryDump);
    // The zero byte is added as a character, since a C string would end at it. E comes after it
    // and is lost.
    user.Write ("groupList", std::string (" A \n\n \t\nB\nC\r\nD") + '\0' + "\nE\n");
    EXPECT_THAT (Open().groupNames, ElementsAre ("A", "B", "C", "D"));

    // An empty list is a library without groups, not a first start, so the factory dump stays out.
    user.Write ("groupList", "");
    EXPECT_TRUE (Open().groups.empty());
}

TEST_F (Library, AnUnreadableGroupListDoesNotLetTheFactoryIn)
{
    factory.Write ("defaultLibrary", factoryDump);
    // Writing a file below groupList makes groupList a folder, which exists but cannot be read.
    // Taken for a missing list, it would let the import write over the user's library.
    user.Write ("groupList/cannot be read as a file", "");
    EXPECT_TRUE (Open().groups.empty());
}

TEST_F (Library, AListThatCannotBeReadIsNotSavedOver)
{
    factory.Write ("defaultLibrary", factoryDump);
    Open();

    // A link to itself, since permissions do not stop every user.
    const auto list = user.GetPath() + "/0/0/patchList";
    std::filesystem::remove (list);
    std::filesystem::create_symlink (list, list);

    EXPECT_FALSE (Open().SaveGroupList());
    EXPECT_TRUE (std::filesystem::is_symlink (list));
}

TEST_F (Library, ImportsSayHowTheyWent)
{
    const auto a = Item ("Group", "A"), category = Item ("Category", "C", Patch ("P"));
    // Each row has a dump, the status and the number of groups left. Category blocks begin with
    // the name of their group, Patch blocks with group and category, hence the G and C lines. For
    // groups the status repeats the announced count, 3 even where 2 came, but for categories and
    // patches it gives the number found, 1 where 9 were announced. A stray line is an error before
    // the first block but not between two blocks.
    const std::tuple<std::string, std::string, size_t> cases[] = {
        { Block ("Group", 1, a), "", 0 },
        { header, "", 0 },
        { header + "stray\n" + Block ("Group", 1, a), error, 0 },
        { header + Block ("Group", 1, a) + "stray\n" + Block ("Group", 1, a), "2 Groups imported", 2 },
        { header + Block ("Group", 1, a + a), error, 1 },
        { header + Block ("Group", 3, a + a), "3 Groups imported", 2 },
        { header + "Multi Group: 2000000000\n" + a, error, 1 },
        { header + Block ("Category", 9, "G\n" + category), "1 Category imported", 1 },
        { header + Block ("Category", 9, "G\n" + category + category + category), "3 Categories imported", 1 },
        { header + "Multi Category: 1\nG\n" + category, error, 0 },
        { header + Block ("Patch", 9, "G\nC\n" + Patch ("P")), "1 Patch imported", 1 },
        { header + Block ("Patch", 9, "G\nC\n" + Patch ("P") + Patch (std::string (300, 'x'))), "2 Patches imported",
          1 },
        { header + "Multi Patch: 1\nG\nC\n" + Block ("Group", 1, a), "1 Group imported", 1 },
    };

    for (const auto& [dump, status, numGroups] : cases)
    {
        const auto library = Import (dump);
        EXPECT_EQ (library.importStatus, status) << dump;
        EXPECT_EQ (library.groups.size(), numGroups) << dump;
    }
}

TEST_F (Library, ThousandsOfGroupsOfOneNameAreNumberedInAMoment)
{
    constexpr int count = 20000;
    // A 2 is taken first and leaves a gap, so the groups after it become A, A 1 and A 3. From
    // there the number equals the position, up to A 19999. A search that began at 1 for each group
    // would need about 200 million tries.
    auto groups = Item ("Group", "A 2");
    for (int i = 1; i < count; ++i)
        groups += Item ("Group", "A");

    // Processor time is measured, so other programs on a busy machine do not count.
    const auto start = std::clock();
    const auto names = Import (header + Block ("Group", count, groups)).groupNames;
    EXPECT_LT (std::clock() - start, 2 * CLOCKS_PER_SEC);

    ASSERT_EQ (names.size(), size_t (count));
    EXPECT_THAT (std::vector (names.begin(), names.begin() + 4), ElementsAre ("A 2", "A", "A 1", "A 3"));
    EXPECT_EQ (names.back(), "A 19999");
}

TEST_F (Library, AFullDiskLeavesTheOldLibraryAndTheMarks)
{
    factory.Write ("defaultLibrary", factoryDump);
    {
        // An empty patch takes 172 bytes as text, so short files fit into 250 while Velvet does
        // not. The files that fit must not stay behind either.
        const FullDisk full (250);
        EXPECT_EQ (Open().builtFromDefault, 1);
    }
    EXPECT_TRUE (ReadUserFiles().empty());

    auto library = Open();
    const auto before = ReadUserFiles();
    auto& warm = *library.groups.at (0)->categories.at (0);
    std::swap (warm.patches.front(), warm.patches.back()); // the short one fits and would replace the long one
    warm.SetModified (1);
    int numSaves = 0;
    library.saveObserver = [&] { ++numSaves; };
    {
        const FullDisk full (250);
        EXPECT_FALSE (library.SaveGroupList());
    }
    EXPECT_EQ (ReadUserFiles(), before);

    // Nothing is marked again, so this save does its work only if the failed one left the marks in
    // place. The count of 1 also shows that the failed save did not call the observer.
    EXPECT_TRUE (library.SaveGroupList());
    EXPECT_EQ (numSaves, 1);
    EXPECT_EQ (Open().groups[0]->categories[0]->patches.back()->notes, "Soft");
}

TEST_F (Library, WhenOneFileCannotBeReplacedAllStayAsTheyWere)
{
    factory.Write ("defaultLibrary", factoryDump);
    auto library = Open();
    auto& warm = *library.groups.at (0)->categories.at (0);
    // The swap changes existing files and the added patch needs a new one, so a save that got half
    // way would show in the comparison.
    std::swap (warm.patches.front(), warm.patches.back());
    warm.patches.push_back (std::make_unique<BrasmoorPatch> ("", "New", "", '/'));
    warm.SetModified (1);

    std::filesystem::remove (user.GetPath() + "/groupList");
    // A folder with something in it cannot be replaced by a file, so the group list fails while
    // the other files could be written.
    user.Write ("groupList/a folder in its place", "");
    const auto before = ReadUserFiles();
    EXPECT_FALSE (library.SaveGroupList());
    EXPECT_EQ (ReadUserFiles(), before);
}

TEST_F (Library, ADumpCutAnywhereGivesAnErrorAndWhatWasWhole)
{
    // 20 is the length of the text searched for, so from this size on the first group has its
    // whole end line.
    const auto endOfFirstGroup = factoryDump.find ("End Group Dump: Pads") + 20;
    // The header alone gives an empty status and no error, so the cuts begin one byte later. The
    // longest cut lacks the colon and the line end of the last line.
    for (auto size = header.size() + 1; size < factoryDump.size() - 1; ++size)
    {
        const auto library = Import (factoryDump.substr (0, size));
        EXPECT_EQ (library.importStatus, error) << size;
        if (size >= endOfFirstGroup)
        {
            EXPECT_EQ (library.groups.at (0)->categories.at (0)->patches.size(), 5u) << size;
        }
    }
}

TEST_F (Library, DamagedFilesAreReadAsFarAsTheyGoAndLeftAlone)
{
    std::mt19937 random (1);
    // Overwrites 1 to 30 bytes and keeps the length. About half of the new bytes are arbitrary,
    // the others are characters that have a meaning in the format.
    const auto damage = [&] (std::string text)
    {
        const std::string likely = "\r\n =:,-.e0123456789";
        for (auto count = 1 + random() % 30; count > 0 && ! text.empty(); --count)
            text[random() % text.size()] = random() % 2 ? char (random()) : likely[random() % likely.size()];
        return text;
    };

    for (int round = 0; round < 2000; ++round)
    {
        std::string text;
        // The header stays whole, or nothing after it would be read. Nothing is expected here but
        // getting through reading and writing without a crash.
        for (const auto& group : Import (header + damage (factoryDump.substr (header.size()))).groups)
            for (const auto& category : group->categories)
                for (const auto& patch : category->patches)
                    patch->ToText (text);
    }

    factory.Write ("defaultLibrary", factoryDump);
    Open();
    auto files = ReadUserFiles();
    for (const auto& [path, text] : files)
    {
        for (size_t size = 0; size < text.size(); ++size)
        {
            // Opening must not write, whatever it finds. The comparison at the end checks this,
            // once the originals are back in place.
            for (const auto& broken : { text.substr (0, size), damage (text) })
            {
                user.Write (path, broken);
                const auto library = Open();
                if (path.find (".wow") != std::string::npos)
                {
                    // The patchList decides how many patches there are, so a broken patch file
                    // still leaves five.
                    ASSERT_EQ (library.groups.at (0)->categories.at (0)->patches.size(), 5u) << path;
                }
            }
        }
        user.Write (path, text);
    }
    EXPECT_EQ (ReadUserFiles(), files);
}

TEST (LegacyProducts, AreDescribedByTheirIds)
{
    EXPECT_TRUE (IsBrasmoorSynth (LegacyProductDescription (FourCharacterCode ("BRSM"))));
    EXPECT_FALSE (IsBrasmoorSynthName ("brasmoor") || IsBrasmoorSynthName ("Brasmoor "));

    const auto describe = [] (int32_t id)
    {
        const auto product = LegacyProductDescription (id);
        return product.fileOrIdentifier + " " + product.category + " " + juce::String (product.numInputChannels);
    };
    // A synth has no inputs, and an unknown id is described as an effect with two.
    EXPECT_EQ (describe (FourCharacterCode ("PLRN")), "ZUN:Pellorin Synth 0");
    EXPECT_EQ (describe (1), "ZUN:? Effect 2");
}

TEST_F (Library, ListingPresetsInstallsTheUserFolderOnce)
{
    SynthContentLocations locations;
    EXPECT_TRUE (BrasmoorPatchLibrary::ListPresets (locations).empty());
    const auto userFolder = GetBrasmoorUserFolder (locations);
    userFolder.deleteRecursively();

    for (const auto* file : { "Tunings/a.tun", "midiMapList", "0.mmap", "wreset.wow" })
        factory.Write (std::string ("Brasmoor/Content/Brasmoor/") + file, "x");
    factory.Write ("Brasmoor/Content/Brasmoor/defaultLibrary", factoryDump);
    locations.AddContentRoot (juce::File (factory.GetPath()));

    const auto presets = BrasmoorPatchLibrary::ListPresets (locations);
    // Five patches are from Warm and one is from Cold, while the empty category adds none.
    ASSERT_EQ (presets.size(), 6u);
    EXPECT_EQ (presets[5].sourceName + "/" + presets[5].category + "/" + presets[5].name, "Pads 1/Cold/6: Ice");
    EXPECT_EQ (presets[5].file, userFolder.getChildFile ("1/0/0.wow"));
    EXPECT_EQ (presets[3].name.getLastCharacter(), 0xe4);
    EXPECT_TRUE (userFolder.getChildFile ("Tunings/a.tun").exists());

    // The content is copied once, so a file that the user has deleted does not come back with the
    // next listing.
    ASSERT_TRUE (userFolder.getChildFile ("0.mmap").exists() && userFolder.getChildFile ("0.mmap").deleteFile());
    BrasmoorPatchLibrary::ListPresets (locations);
    EXPECT_FALSE (userFolder.getChildFile ("0.mmap").exists());
}
