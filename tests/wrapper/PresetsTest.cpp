/*
 * Checks which preset files the plug-in lists and in what order, how the host's fixed programs
 * relate to that changing list, and how preset files and saved states are read when they are
 * whole, cut short or foreign. The fixture writes three presets and then creates the plug-in,
 * which lists them and loads the first. Most tests change the files or hand over a state and then
 * look at the value of a parameter, since each preset sets the first one to a number of its own.
 */
#include "FakeEngine.h"
#include "wrapper/StateBlock.h"

#include <csignal>
#include <sys/resource.h>

using namespace std::string_literals;
using testing::HasSubstr;

namespace
{
struct Presets : InstalledProduct
{
    // The files must be there before Create, which reads the list and fixes the host's programs.
    // The values are exact in binary, so they can be compared with EXPECT_EQ after their way
    // through text.
    Presets()
    {
        WritePreset (content.getChildFile ("Presets/Bass-Deep-One.xpl"), 0.125f);
        WritePreset (content.getChildFile ("Expansions/Club/Low/Bass - Two.xpl"), 0.25f);
        WritePreset (userPresets.getChildFile ("Three.xpl"), 0.5f);
        plugin = Create();
    }

    // Declared before the plug-in, so that it hears what creation complains of and outlives it.
    Complaints complaints;
    std::unique_ptr<Processor> plugin;
};

using State = Presets;
} // namespace

TEST_F (Presets, AreListedBySourceAndSplitByName)
{
    WritePreset (userPresets.getChildFile ("Z 10.xpl"), 0);
    WritePreset (userPresets.getChildFile ("Z 9.xpl"), 0);
    plugin->RefreshPresetList();

    // Source, category, subcategory and short name. Two hyphens fill all of them, one leaves the
    // subcategory empty, none leaves a short name alone. The folder "Low" does not show, "Z 9"
    // comes before "Z 10" because numbers are compared by value, and the last index lies past the
    // end and gives empty texts.
    const char* const expected[] = { "Factory|Bass|Deep|One", "Club|Bass||Two",
                                     "User|||Three",          "User|||Z 9",
                                     "User|||Z 10",           "|||" };

    for (int i = 0; i < 6; ++i)
        EXPECT_EQ (plugin->GetPresetSourceName (i) + "|" + plugin->GetPresetCategory (i) + "|"
                       + plugin->GetPresetSubCategory (i) + "|" + plugin->GetPresetShortName (i),
                   juce::String (expected[i]));

    EXPECT_EQ (GetValue (*plugin), 0.125f) << "the first one is loaded at creation";
}

TEST_F (Presets, ASavedOneDoesNotChangeTheHostsProgramCount)
{
    // A VST3 host answers the program that it is told of by selecting it.
    struct Host : juce::AudioProcessorListener
    {
        void audioProcessorParameterChanged (juce::AudioProcessor*, int, float) override {}
        void audioProcessorChanged (juce::AudioProcessor* p, const ChangeDetails&) override
        {
            // Asks during the call, as a host would.
            told.push_back (p->getCurrentProgram());
        }

        std::vector<int> told;
    } host;

    EXPECT_EQ (plugin->getNumPrograms(), 3);
    WritePreset (userPresets.getChildFile ("Vier.xpl"), 0.75f);
    plugin->RefreshPresetList ("Vier");
    plugin->addListener (&host);
    // "Vier" sorts after "Three" and gets index 3, one past the host's programs 0 to 2.
    plugin->GetWrapper().SetPluginCurrentPreset (3);
    plugin->removeListener (&host);

    EXPECT_EQ (plugin->getNumPrograms(), 3);
    EXPECT_EQ (plugin->GetWrapper().GetPluginNumPrograms(), 4);
    EXPECT_EQ (plugin->GetWrapper().GetPluginCurrentProgram(), 3);
    EXPECT_EQ (host.told, std::vector { plugin->getCurrentProgram() }) << "never the index stored in the file";
    EXPECT_EQ (plugin->getCurrentProgram(), 3) << "none of the host's, which may choose its last one";
    EXPECT_EQ (GetValue (*plugin), 0.75f);
}

TEST_F (Presets, TheHostsProgramsStayWhatTheyWereWhenTheFolderChanges)
{
    // Sorts before the others and moves each of them up by one.
    WritePreset (content.getChildFile ("Presets/A new first.xpl"), 0.75f);
    // Still an index into the old list, so this is "Bass - Two". After the refresh it is preset 2
    // but remains program 1.
    plugin->SelectPreset (1);
    plugin->RefreshPresetList();
    EXPECT_EQ (plugin->GetCurrentPreset(), 2);
    EXPECT_EQ (plugin->getCurrentProgram(), 1);

    const std::pair<const char*, float> programs[] { { "Bass-Deep-One", 0.125f },
                                                     { "Bass - Two", 0.25f },
                                                     { "Three", 0.5f } };
    // Each program must find its own file again, although the indices in the list have moved.
    for (int i = 0; i < 3; ++i)
    {
        EXPECT_EQ (plugin->getProgramName (i), juce::String (programs[i].first));
        plugin->setCurrentProgram (i);
        EXPECT_EQ (GetValue (*plugin), programs[i].second);
        EXPECT_EQ (plugin->getCurrentProgram(), i);
    }
}

TEST_F (Presets, ThoseOfOtherInstancesAreListedWhenAnEditorOpens)
{
    plugin->SelectPreset (2);
    // Together these two move "Three" from 2 to 4: one sorts first among the factory presets, and
    // the namesake in "Sub" comes just before it among the user's.
    WritePreset (content.getChildFile ("Presets/Another.xpl"), 0.75f);
    WritePreset (userPresets.getChildFile ("Sub/Three.xpl"), 0.75f);

    // Opening the editor is what reads the folders again; the test does not call
    // RefreshPresetList.
    const std::unique_ptr<juce::AudioProcessorEditor> editor (plugin->createEditorIfNeeded());
    EXPECT_EQ (plugin->GetNumPresets(), 5);
    EXPECT_EQ (plugin->GetCurrentPreset(), 4) << "the same file, not its namesake";
    EXPECT_EQ (GetValue (*plugin), 0.5f);
}

TEST_F (Presets, ABrokenOneIsNamedAndSteppedOver)
{
    const auto file = userPresets.getChildFile ("Three.xpl");
    // The list already holds this file, so program 2 still exists and fails as it is loaded.
    file.replaceWithText ("<pluginstate");
    plugin->setCurrentProgram (2);

    EXPECT_EQ (plugin->GetLastLoadResult(), 1);
    // The selection moves on although the sound stays that of the first preset. Otherwise a host
    // that steps through the programs would be stuck here.
    EXPECT_EQ (plugin->getCurrentProgram(), 2);
    EXPECT_EQ (GetValue (*plugin), 0.125f);
    EXPECT_THAT (complaints.latest, HasSubstr ("Three.xpl\" was not loaded: Error parsing preset file"));
}

TEST_F (Presets, FilesRoundTripAndFaultsAreToldApart)
{
    plugin->getParameters()[2]->setValue (0.625f);
    plugin->SetCurrentPresetName ("Mine");
    const auto state = Save (*plugin);
    const auto file = userPresets.getChildFile ("New/File.xpl");
    ASSERT_EQ (PluginPresetFile::Write (file, { state.data(), state.size() }, GetProductDescription(), "Mine").code, 0);

    const auto other = Create();
    // Without a plug-in to load into, the answer is 9.
    EXPECT_EQ (PluginPresetFile::LoadInto (file, nullptr), 9);
    EXPECT_EQ (PluginPresetFile::LoadInto (file, other.get()), 0);
    // The whole state must match, name and all, and not just the one value that was changed.
    EXPECT_EQ (Save (*other), state);

    const auto text = file.loadFileAsString();
    // Each text with the result it must give: 6 another version, 7 no version, 4 another product,
    // 5 a state that does not decode, 1 what cannot be parsed or has the wrong root, 0 a good
    // file. A replace that finds nothing leaves the file good, so a row that expects a fault would
    // then fail. The 200000 nested elements and the entity that refers to itself must end in 1
    // too, without exhausting stack or memory.
    const std::pair<juce::String, int> faults[] = {
        { text.replace ("version=\"1\"", "version=\"2\""), 6 },
        { text.replace ("version=\"1\"", ""), 7 },
        { text.replace ("name=\"Spindra II\"", "name=\"Other\""), 4 },
        { text.replace ("<PLUGIN", "<OTHER"), 1 },
        { text.replace ("<state>", "<state>2000000"), 5 },
        { text.replace ("<state>", "<state>-"), 5 },
        { text.dropLastCharacters (30), 1 },
        { "", 1 },
        { "<a><?x?>t</a>", 1 },
        { "<a b='<!--'><?x?> <!-- -->t&#;</a>", 1 },
        { text.replace ("<state>", "<!-- <?x?> t --> <?x?> <state>"), 0 },
        { "<pluginstate><![CDATA[<?x?>t]]></pluginstate><?x?>", 7 },
        { "<?xml version='1.0'?> <!-- <? --> <?style?> <pluginstate/>", 7 },
        { "<pluginstate a='<![CDATA[>'><![CDATA[a & b]]>&amp;&#x41;</pluginstate>", 7 },
        { "<pluginstate><a><? ?>&#x4", 1 },
        { "<pluginstate>R&<b>D&#x41;</b></pluginstate>", 1 },
        { "<pluginstate a='<![CDATA['>&#x4</pluginstate>", 1 },
        { juce::String::repeatedString ("<pluginstate>", 200000), 1 },
        { "<!DOCTYPE a [<!ENTITY e \"&e;&e;\">]><pluginstate version=\"&e;\"/>", 1 },
    };

    for (const auto& [faulty, result] : faults)
    {
        file.replaceWithText (faulty);
        // The text is cut for the message, as the nested one is over two million characters long.
        EXPECT_EQ (PluginPresetFile::LoadInto (file, other.get()), result) << faulty.substring (0, 600);
        // Checked after each file, so a fault that leaves half a state behind shows at the row
        // that caused it.
        EXPECT_EQ (Save (*other), state);
    }
}

TEST_F (Presets, AFailedWriteLeavesTheOldFile)
{
    const auto file = userPresets.getChildFile ("Three.xpl");
    const auto before = file.loadFileAsString();

    // A limit on the size of files stands in for a full disk.
    rlimit usual {};
    getrlimit (RLIMIT_FSIZE, &usual);
    // Lowers the soft limit and keeps the hard one, so that the process may raise it again.
    const rlimit tiny { 100, usual.rlim_max };
    // By default the signal would end the process. Ignored, it lets the write fail with an error
    // instead.
    const auto handler = std::signal (SIGXFSZ, SIG_IGN);
    setrlimit (RLIMIT_FSIZE, &tiny);
    const auto result = PluginPresetFile::Write (file, juce::MemoryBlock (1000, true), GetProductDescription(), "Big");
    // The limit holds for the whole process, so it is lifted before the expectations, whose output
    // may itself go to a file.
    setrlimit (RLIMIT_FSIZE, &usual);
    std::signal (SIGXFSZ, handler);

    EXPECT_EQ (result.code, 1);
    EXPECT_EQ (result.error, juce::String ("Failed to write file"));
    EXPECT_EQ (file.loadFileAsString(), before);
    // Still one file, so no half-written one was left beside it.
    EXPECT_EQ (userPresets.getNumberOfChildFiles (juce::File::findFiles), 1);
}

TEST_F (State, HasItsLayout)
{
    // Mark, program index 2 in four bytes with the lowest first, chunk, name, length of the name
    // (8), closing mark. The s suffix keeps the zero bytes, at which a plain literal would end.
    auto bytes = "ULMS\2\0\0\0{}Deep One\x08\0\0\0PRESETNAME"s;
    EXPECT_EQ (BytesOf (StateBlock { 2, "{}", "Deep One" }.Write()), bytes);

    Restore (*plugin, bytes);
    EXPECT_EQ (plugin->GetLastLoadResult(), 0);
    EXPECT_EQ (plugin->getCurrentProgram(), 2);
    EXPECT_EQ (plugin->getProgramName (2), juce::String ("Deep One"));

    const auto loads = GetEngine().loads;
    // Byte 18 begins the name's length: 4 for the mark, 4 for the index, 2 for the chunk, 8 for
    // the name. It now claims 255 characters, more than the block holds.
    bytes[18] = '\xff';
    Restore (*plugin, bytes);
    EXPECT_EQ (plugin->GetLastLoadResult(), 5);
    // An unreadable block must be refused before the engine gets a chunk.
    EXPECT_EQ (GetEngine().loads, loads);
}

TEST_F (State, ThatCannotBeReadLeavesTheSoundAndIsSavedAgain)
{
    const auto header = "ULMS\0\0\0\0"s;
    // The string holds an escaped quote and closing brackets, so a reader that merely counts
    // brackets would find the end too early. There is no name at the end, and the state is good
    // without one.
    const auto whole = header + R"([0.75, {"a\"]": "}"}])";
    // A foreign mark, an empty chunk, and brackets nested so deep that a recursive parser would
    // run out of stack.
    std::vector<std::string> states { "VstW of another product", header + "PRESETNAME",
                                      header + std::string (100000, '[') + std::string (100000, ']') };

    // A cut at any place must be noticed, inside the header as well as in the list. The empty
    // state is not among them.
    for (size_t length = 1; length < whole.size(); ++length)
        states.push_back (whole.substr (0, length));

    for (const auto& state : states)
    {
        // Cleared, so that the complaint below must come from this state.
        complaints.latest.clear();
        Restore (*plugin, state);
        EXPECT_EQ (plugin->GetLastLoadResult(), 5) << state.size();
        EXPECT_THAT (complaints.latest, HasSubstr ("The saved state was not loaded: it"));
        EXPECT_EQ (GetValue (*plugin), 0.125f);
        // The unread bytes come back unchanged, so a session that is opened and saved again loses
        // nothing. EXPECT_TRUE keeps a failure from printing 200000 brackets.
        EXPECT_TRUE (Save (*plugin) == state);
    }

    // A readable state ends this: from now on the plug-in saves its own sound again.
    Restore (*plugin, whole);
    EXPECT_EQ (GetValue (*plugin), 0.75f);
    EXPECT_THAT (Save (*plugin), HasSubstr ("PRESETNAME"));
}

TEST_F (State, ThatCannotBeReadGoesIntoAFileWhenThereIsANewerSound)
{
    Restore (*plugin, "Foreign state");
    // Now there is a sound newer than the unread bytes, and one saved state cannot hold both. The
    // save takes the sound, and the bytes go into a file.
    plugin->getParameters()[0]->setValue (1.0f);
    const auto other = Create();
    Restore (*other, Save (*plugin));
    EXPECT_EQ (GetValue (*other), 1.0f);

    const auto kept = Paths::User::UnreadableStates().findChildFiles (juce::File::findFiles, false);
    ASSERT_EQ (kept.size(), 1);
    EXPECT_EQ (kept[0].loadFileAsString(), juce::String ("Foreign state"));
    EXPECT_THAT (complaints.latest, HasSubstr (kept[0].getFullPathName().toStdString()));
}

TEST_F (State, WithWildNumbersReachesTheHostWithinRange)
{
    // The index bytes are all ff. An index that cannot be a program ends as program 0, and 37 and
    // -5 end at the limits 1 and 0.
    Restore (*plugin, "ULMS\xff\xff\xff\xff[37, -5]");
    EXPECT_EQ (GetValue (*plugin, 0), 1.0f);
    EXPECT_EQ (GetValue (*plugin, 1), 0.0f);
    EXPECT_EQ (plugin->getCurrentProgram(), 0);
}

TEST_F (State, SurvivesAMachineWithoutTheContent)
{
    const auto state = Save (*plugin);
    content.deleteRecursively();
    // Created after the content is gone, so it has no engine to load into. It must hand the state
    // back as it came, for a machine that has the content.
    const auto bare = Create();
    EXPECT_THAT (complaints.latest, HasSubstr ("data.vtoz"));
    EXPECT_TRUE (bare->getParameters().isEmpty());

    Restore (*bare, state);
    EXPECT_EQ (Save (*bare), state);
}
