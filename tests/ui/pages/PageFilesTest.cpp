/*
 * Checks how page files become descriptions, and what is said about files that are wrong. Single
 * records are read straight from a JSON node, while whole pages go through TestContent, which
 * collects the complaints. A mistake makes the description invalid, whereas lesser trouble leaves
 * it usable and is listed in its complaints; both are named with the file and the path of keys.
 * Some trouble, such as a missing picture or an unknown element, shows up when a GuiScriptablePage
 * is built from the description, so those tests open the page twice to see that nothing is said
 * twice.
 */
#include "ui/PageFiles.h"
#include "ui/TestPage.h"
#include "ui/pages/ScriptablePage.h"

#include <gmock/gmock.h>

#include <sys/stat.h>

using namespace PageJson;
using testing::EndsWith;
using testing::HasSubstr;

namespace
{
// Loads a record by itself, without a file around it. What Load throws passes through to the
// caller, which is how a test can expect a Node::Error.
template <class Record>
Record Read (const Json& json)
{
    Record record;
    record.Load (Node (json));
    return record;
}

ParameterRemapping Remap (const Entries& entries) { return Read<ParameterRemapping> (Remapping (entries)); }

// The reference points beyond the tab description, which is a temporary here, so the caller must
// keep the page alive while using the map.
const ComponentDefinitionMap& DefinitionsOf (const PageDescription& page)
{
    return *page.GetTabDescription ({ 0, 0 }).componentDefinitions;
}

/** As "name offset, name offset". */
std::string ListTabs (const PageDescription& page, unsigned count)
{
    juce::StringArray tabs;
    page.ForEachTab (count, [&] (TabIndex, TabDescription tab)
                     { tabs.add (tab.tabName + " " + juce::String (tab.indexOffset)); });
    return tabs.joinIntoString (", ").toStdString();
}

// The tests below reach into this page by index: definition 0 is Main, whose child 0 is Pad and
// child 1 is Stop, and definition 1 is Switch. Changing the order breaks their JSON pointers. No
// test writes dot.png next to this page, so opening it brings a complaint.
Json MakeSamplePage()
{
    const Json pad { { "version", 1 }, { "image", "dot.png" }, { "xPositionHandle", "X" }, { "yPositionHandle", "Y" } };
    return Page (Block ({ { "Main", Definition ({ Child ("Pad", "XYPad", "0 0 50 50", {}, pad),
                                                  Child ("Stop", "Switch", "50 0 50 50", { { "Data", "On" } }) }) },
                          { "Switch", Pressable() } }));
}
} // namespace

TEST (Remapping, ExpandsIncrementsForEachRepeat)
{
    // The number is the base plus the step times the repeat, and the step is 1 if it is left out:
    // Base1 at repeat 2 gives 3, and Offset10 makes that 13. Where -1 would come out, the text
    // gets 0. Base7x is no number and counts as 0. An increment without a base leaves the whole
    // text as it was, even the valid increment before it. A missing closing brace does no harm,
    // and a step too large for an int must not disturb repeat 0.
    const std::tuple<const char*, int, const char*> cases[] {
        { "Level{Increment:Base1,Step1}", 2, "Level3" },
        { "Level{Increment: Offset10, Base1}", 2, "Level13" },
        { "{increment:base3}", 2, "5" },
        { "{Increment:Base0,Step-1}", 1, "0" },
        { "{Increment:Base=7}/{Increment:Base7x}/{Increment:Base 12 }", 0, "7/0/12" },
        { "{Increment:Base1}{Increment:Step2}", 1, "{Increment:Base1}{Increment:Step2}" },
        { "A{Increment:Base4", 1, "A5" },
        { "{Increment:Base2147483647,Step99999999999999999999}", 0, "2147483647" },
    };

    for (const auto& [value, repeat, expected] : cases)
        EXPECT_EQ (RemapHandleName (MakeChildRemapping ({}, Remap ({ { "Data", value } }), repeat), "Data"), expected);
}

TEST (Remapping, TranslatesLevelByLevel)
{
    // A child's entry leads to a name of the parent, which the parent's entry then translates:
    // Knob gives Value, and that gives Osc1/Level. The parent's plain names are not visible from
    // within the child, so Value stays Value, even if the child maps it to itself. Swapped names
    // show that an entry is translated once, against the parent alone: A gives B, which is 2
    // there. With a star in the key, the part it stands for is looked up by itself, so Osc2
    // becomes Osc5, but Osc3 stays, as 3 has no entry.
    const struct
    {
        Entries parent, child;
        const char *name, *expected;
    } cases[] {
        { { { "Value", "Osc1/Level" } }, { { "Knob", "Value" } }, "Knob", "Osc1/Level" },
        { { { "Value", "Osc1/Level" } }, { { "Knob", "Value" } }, "Value", "Value" },
        { { { "Value", "Osc1/Level" } }, { { "Value", "Value" } }, "Value", "Value" },
        { { { "A", "1" }, { "B", "2" } }, { { "A", "B" }, { "B", "A" } }, "A", "2" },
        { { { "A", "1" }, { "B", "2" } }, { { "A", "B" }, { "B", "A" } }, "B", "1" },
        { { { "Osc*", "*" }, { "2", "5" } }, {}, "Osc2", "Osc5" },
        { { { "Osc*", "*" }, { "2", "5" } }, {}, "Osc3", "Osc3" },
        { { { "B1", "X" } }, { { "A*", "*" } }, "BA1", "AX" },
        { { { "Stars", "**" } }, {}, "Stars", "**" },
    };

    for (const auto& [parent, child, name, expected] : cases)
        EXPECT_EQ (RemapHandleName (MakeChildRemapping (Remap (parent), Remap (child), 0), name), expected);
}

TEST (PageFiles, KeysDependOnTheVersion)
{
    // In order: the version, the repeats as written, the repeats as read and whether the bounds
    // are hidden. Version 2 ignores both keys, version 3 knows the repeats and version 4 both. A
    // count of -1 is read as 1.
    const std::tuple<int, int, unsigned, bool> cases[] {
        { 2, 4, 1, false }, { 3, 4, 4, false }, { 4, 4, 4, true }, { 4, -1, 1, true }
    };

    for (const auto& [version, written, repeats, hides] : cases)
    {
        auto json = Definition ({}, "", written);
        json.update ({ { "version", version }, { "hideMorrelBounds", true } });
        const auto definition = Read<CustomComponentDefinition> (json);
        EXPECT_EQ (std::pair (definition.repeats, definition.hideMorrelBounds), std::pair (repeats, hides));
    }

    using ChildDefinition = CustomComponentDefinition::ChildComponentDefinition;
    // A child of version 1 takes its names from its own "map" and must have one. The entry that
    // Child wrote is left aside, so Data ends up as Own.
    auto child = Child ("old", "Other", "0 0 1 1", { { "Data", "Ignored" } });
    child["version"] = 1;
    EXPECT_THROW (Read<ChildDefinition> (child), Node::Error);
    child["map"] = Map ({ { "Data", "Own" } });
    EXPECT_EQ (RemapHandleName (Read<ChildDefinition> (child).remapping, "Data"), "Own");
}

TEST (PageFiles, OldTabsBringTheirDefinitionsAlong)
{
    auto tabs = std::vector { Tab ("", 0), Tab ("", 1) };
    for (auto& tab : tabs)
        tab.update ({ { "version", 1 }, { "componentDefinition", Definition() } });

    auto json = Page (Block ({ { "Tab", Definition() } }), tabs)["pageData"];
    // One entry that is no list empties the replacement strings as a whole, the good entry
    // included, but the page is still read.
    json["replacementStrings"] = Map ({ { "good", Json::array ({ "a" }) }, { "bad", "no list" } });
    auto page = Read<PageData> (json);

    // The page has a definition named Tab already, so the ones that come inside the tabs get names
    // with stars added until they are free. That makes three definitions in all.
    EXPECT_EQ ((page.tabs[{ 0, 0 }].componentName), "Tab*");
    EXPECT_EQ ((page.tabs[{ 1, 0 }].componentName), "Tab**");
    // The tab was written with an empty size and falls back to this one.
    EXPECT_EQ ((page.tabs[{ 1, 0 }].initialSize.toString()), "0 0 1280 628");
    EXPECT_EQ (page.componentDefinitions.localComponentDefinitions.size(), 3u);
    EXPECT_TRUE (page.replacementStrings.empty());
}

TEST (PageFiles, APartialPageRepeatsItsTab)
{
    TestContent content;
    const auto load = [&] (int offset, int tabIndex)
    {
        auto page = Page (Block ({}), std::vector<Json> (1, Tab ("0 0 9 9", tabIndex)));
        page["pageData"]["info"].update ({ { "type", "PartialDescription" }, { "offset", offset } });
        return content.Load (page);
    };

    // The single tab is repeated at steps of the offset as long as its first element is below the
    // count: 0, 8 and 16 for 20 elements, but just 0 and 8 for 16.
    EXPECT_EQ (ListTabs (load (8, 0), 20), "1 0, 2 8, 3 16");
    EXPECT_EQ (ListTabs (load (8, 0), 16), "1 0, 2 8");
    EXPECT_EQ (ListTabs (load (8, 0), 0), "");
    // An offset of 0 would repeat the tab at the same element without end, so it gives one tab.
    EXPECT_EQ (ListTabs (load (0, 0), 20), "1 0");
    EXPECT_EQ (ListTabs (load (8, 1), PageDescription::everyTab), "");
    // The offset follows from the first index alone: 5 * 8 = 40.
    EXPECT_EQ (load (8, 0).GetTabDescription ({ 5, 3 }).indexOffset, 40);
}

TEST (PageFiles, AMistakeIsNamedWithItsFileAndKey)
{
    const std::string main = "/pageData/componentDefinitions/localComponentDefinitions/0/value";
    // Each case overwrites or adds one value in the sample page. 12.0 is refused because a number
    // written with a fraction is not whole, even if nothing follows the point. The 4000000000
    // repeats still fit an unsigned int, so it is the count of components that has to stop them.
    const std::tuple<std::string, Json, const char*> cases[] {
        { "/pageData/version", 2, R"("pageData": Unsupported version)" },
        { "/pageData/tabs/0/fnKeyIndex", 12.0, R"("tabs": "fnKeyIndex": no whole number)" },
        { "/pageData/tabs/0/initialSize", "0 0 2000000000 5", R"("initialSize": larger than any screen)" },
        { "/pageData/tabs/0/scale", -1, R"("scale": not between 0 and 8)" },
        { "/pageData/info/type", "PartialDescription", R"("info": "offset": missing)" },
        { main + "/componentsData/0/componentData/data/image", 5,
          R"(in "Main": "value": "componentsData": "componentData": "data": "image": no text)" },
        { main + "/componentsData/1/bounds/bounds", 5, R"(in "Stop": "bounds": "bounds": no text)" },
        { main + "/componentsData/1/componentData/data/version", 3, R"("Main": "Stop": "data": Unsupported version)" },
        { main + "/repeats", 4000000000u, R"("Main": "repeats": the page would have more than 10000 components)" },
    };

    for (const auto& [pointer, value, message] : cases)
    {
        TestContent content;
        auto json = MakeSamplePage();
        json[Json::json_pointer (pointer)] = value;
        const auto page = content.Load (json);

        EXPECT_FALSE (page.IsValid());
        EXPECT_THAT (page.GetMistake().toStdString(),
                     testing::AllOf (HasSubstr ("Skins/page.json"), HasSubstr (message)));
        // A mistake is also passed on as a complaint, once, and with the same text.
        EXPECT_EQ (content.complaints, juce::StringArray ("Spindra II: " + page.GetMistake()));
    }

    TestContent content;
    // The stray bracket is the second character of the third line. The byte after it is not valid
    // UTF-8, so the message must cope with text that cannot be decoded.
    EXPECT_THAT (content.LoadText ("{\n\n ]\xff").GetMistake().toStdString(), HasSubstr ("line 3, column 2"));
    // A million open brackets would exhaust the stack of a parser or destructor that calls itself
    // for each level.
    EXPECT_FALSE (content.LoadText (std::string (1000000, '[') + std::string (1000000, ']')).IsValid());
    EXPECT_FALSE (PageDataHolder::LoadPageDescription (juce::File ("/nowhere/page.json"), 1).IsValid());
}

TEST (PageFiles, ALostWidgetIsNamedOnceWithItsFileAndKey)
{
    TestContent content;
    auto json = MakeSamplePage();
    // Entry 1 is the definition of Switch, so the type of Stop leads nowhere now.
    json["pageData"]["componentDefinitions"]["localComponentDefinitions"].erase (1);
    const auto description = content.Load (json);

    FakeModel model;
    // The page is built and destroyed twice from one description. The second opening meets the
    // same trouble and must add nothing to the complaints.
    for (int opening = 0; opening < 2; ++opening)
        GuiScriptablePage page (description, model, PageDescription::everyTab, nullptr);

    ASSERT_EQ (content.complaints.size(), 2);
    EXPECT_THAT (content.complaints[0].toStdString(),
                 HasSubstr (R"(/page.json": "Main": "Stop": "type": "Switch" is)"));
    EXPECT_THAT (content.complaints[1].toStdString(),
                 testing::ContainsRegex (R"(/page.json": "Main": "Pad": the picture ".*/dot.png" cannot be read)"));
}

TEST (PageFiles, AMistakeThatLeavesThePageUsableIsNamedToo)
{
    const std::tuple<const char*, const char*, const char*> cases[] {
        { "componentData/type", "XYPod", R"("type": "XYPod" is neither a widget nor a definition)" },
        { "bounds/bounds", "0 0 9", R"("bounds": "0 0 9" is not four numbers with one blank between)" },
        { "bounds/bounds", "0, 0, 9, 9", R"("bounds": "0, 0, 9, 9" is not four numbers with one blank between)" },
        { "bounds/bounds", "left 0 9 9", R"("bounds": "left 0 9 9" is not four numbers with one blank between)" },
        { "componentData/data/lineColour", "#ffa630",
          R"("lineColour": "#ffa630" is no colour, which has eight digits, as "ffffa630")" },
        { "componentData/data/colour", "ffa630",
          R"("colour": "ffa630" is no colour, which has eight digits, as "ffffa630")" },
        { "bounds/whenVisible", "allways",
          R"("whenVisible": "allways" is none of "Always", "WhenFocussed", "WhenNotFocussed")" },
    };

    for (const auto& [key, value, message] : cases)
    {
        TestContent content;
        auto json = MakeSamplePage();
        json[Json::json_pointer (
            std::string ("/pageData/componentDefinitions/localComponentDefinitions/0/value/componentsData/0/") + key)] =
            value;
        const auto page = content.Load (json);
        EXPECT_TRUE (page.IsValid());
        // The sample causes no complaint while it is only loaded, since its missing picture is
        // noticed on opening. The one complaint therefore belongs to the changed key.
        ASSERT_EQ (content.complaints.size(), 1);
        EXPECT_EQ ("Spindra II: " + page.GetComplaints().joinIntoString ("|"), content.complaints[0]);
        EXPECT_THAT (content.complaints[0].toStdString(),
                     EndsWith (std::string (R"(page.json": "Main": "Pad": )") + message));
    }

    // Two more complaints that leave the page valid: a size of three numbers, which gives the tab
    // no room, and a child of Main whose type is Main itself.
    TestContent content;
    const auto page = content.Load (Page (Block ({ { "Main", Definition ({ Child ("Own", "Main", "0 0 9 9") }) } }),
                                          std::vector<Json> (1, Tab ("0 0 400"))));
    EXPECT_THAT (page.GetComplaints().joinIntoString ("|").toStdString(),
                 testing::ContainsRegex (
                     R"("Tab": "initialSize" leaves no room\|.*"Own": "type": this would lie inside of itself)"));
}

TEST (PageFiles, AMisspeltPathIsNamedOnceWhereItIsWritten)
{
    // Knows a single path and answers any other with an empty handle, so a misspelt path can be
    // told from a good one. A plain FakeModel stands behind it for the path that exists.
    struct : NumericDataModel<juce::String>
    {
        ElementHandle GetElement (const juce::String& name) override
        {
            return name == "Parameter/Named/On" ? known.GetElement (name) : ElementHandle();
        }
        FakeModel known;
    } model;

    const auto switchOf = [] (const char* name, const char* path) {
        return Child (name, "Switch", "0 0 9 9", { { "Data", path } });
    };
    // The handles are written in the widget's own data and not in a map. "Invalid" means that no
    // element is wanted, so just the misspelt peakHandle is worth a complaint.
    const Json meter { { "version", 3 },
                       { "direction", "Up" },
                       { "invert", false },
                       { "inactiveImage", "" },
                       { "peakImage", "" },
                       { "rmsImage", "" },
                       { "peakHoldSize", 0 },
                       { "peakHoldColour", "" },
                       { "peakHandle", "Info/Named/Levle" },
                       { "rmsHandle", "Invalid" },
                       { "peakHoldHandle", "Invalid" } };
    TestContent content;
    // Free maps nothing, so its Data is a name without a path and no mistake. Bad must be reported
    // at its own map, where the path is written, and not inside the Switch definition that uses
    // it.
    const auto description = content.Load (Page (Block (
        { { "Main",
            Definition ({ switchOf ("Good", "Parameter/Named/On"), switchOf ("Bad", "Parameter/Named/Onn"),
                          Child ("Free", "Switch", "0 0 9 9"), Child ("Meter", "Meter", "0 0 9 9", {}, meter) }) },
          { "Switch", Definition ({ Child ("Inner", "Picture", "0 0 9 9") }) },
          { "Picture", Definition() } })));

    for (int opening = 0; opening < 2; ++opening)
        GuiScriptablePage page (description, model, PageDescription::everyTab, nullptr);

    ASSERT_EQ (content.complaints.size(), 2) << content.complaints.joinIntoString ("\n");
    EXPECT_THAT (content.complaints[0].toStdString(),
                 EndsWith (R"(page.json": "Main": "Bad": "map": "Data": "Parameter/Named/Onn" does not exist)"));
    EXPECT_THAT (content.complaints[1].toStdString(),
                 EndsWith (R"(page.json": "Main": "Meter": "peakHandle": "Info/Named/Levle" does not exist)"));
}

TEST (PageFiles, CutOrPoisonedFilesAreRefusedOrOpen)
{
    TestContent content;
    const auto good = MakeSamplePage();
    const auto text = good.dump();

    // A JSON object that lacks its end is incomplete wherever it is cut. Steps of 37 keep the
    // number of loads small.
    for (size_t length = 0; length < text.size(); length += 37)
        EXPECT_FALSE (content.LoadText (text.substr (0, length)).IsValid());

    // Flattening gives the JSON pointer of each value that is not a filled object or array, so
    // that every one of them can be replaced in turn by every poison.
    const auto leaves = good.flatten();
    for (const auto& leaf : leaves.items())
        for (const auto& poison :
             Json::parse (R"([ null, -1, 0, 4294967295, 1e300, "", "Main", "-1e38 nan 1e38 inf" ])"))
        {
            auto json = good;
            json[Json::json_pointer (leaf.key())] = poison;
            const auto description = content.Load (json);
            // Exactly one of the two holds: the page is valid, or it has a mistake to show.
            EXPECT_NE (description.IsValid(), description.GetMistake().isNotEmpty());

            FakeModel model;
            // The page is built even from an invalid description and must cope with it. Nothing is
            // compared from here on: what counts is that building, layout and painting come to an
            // end without a crash. The snapshot is there to force the painting.
            GuiScriptablePage page (description, model, PageDescription::everyTab, nullptr);
            page.GetComponent().createComponentSnapshot ({ 100, 100 });
        }
}

TEST (PageFiles, DefinitionsThatMultiplyOrNestWithoutEndAreRefused)
{
    const auto load = [] (int levels, size_t fanOut)
    {
        Entries definitions;
        // Level n consists of fanOut children whose type is level n + 1. The type of the last
        // level has no definition, so the chain ends there.
        for (int level = 0; level < levels; ++level)
            definitions.emplace_back (level == 0 ? "Main" : std::to_string (level),
                                      Definition (std::vector (fanOut, Child ("", std::to_string (level + 1), ""))));
        return TestContent().Load (Page (Block (definitions))).GetMistake().toStdString();
    };

    EXPECT_EQ (load (60, 1), "");
    EXPECT_THAT (load (1000, 1), HasSubstr ("nested more than 64 levels deep"));
    // 40 levels are within the allowed depth, so the count must stop this one. Eight levels of
    // three make 9840 components, and the ninth goes past 10000. The full tree could not be
    // counted one by one, so the check has to give up early.
    EXPECT_THAT (load (40, 3), HasSubstr ("more than 10000 components"));
}

TEST (PageFiles, ImportsAreFollowedOnceAndStayInsideTheContent)
{
    TestContent content;
    // Besides a name of its own, each file defines Shared and Main, so that it shows which file
    // wins when several define the same name.
    const auto write = [&] (const char* path, const char* name, const std::vector<std::string>& imports)
    {
        const auto block =
            Block ({ { name, Definition() }, { "Shared", Definition() }, { "Main", Definition() } }, imports);
        return content.Write (path, Json { { "componentDefinitions", block } }.dump());
    };

    const auto first = write ("parts/first.json", "First", { "first.json", "../../Common/second.json" });
    // Second leads back to first by a detour in the path, and first also imports itself. Loading
    // ends only if files are recognised by where they really are and not by how the path is spelt.
    write ("../Common/second.json", "Second", { "../Skins/parts/../parts/first.json" });
    const auto outside = write ("../../outside.json", "Outside", {});
    // An object without definitions, for a case further down. Writing it also yields the folder in
    // which the pages lie.
    const auto skins = content.Write ("broken.json", "{}").getParentDirectory();
    write ("parts/careless.json", "Careless", { "missing.json" });
    // The link lies inside the content but its target does not, and it is the target that decides.
    outside.createSymbolicLink (skins.getChildFile ("link.json"), true);
    // Opening a pipe for reading blocks until somebody writes to it, so it must be refused before
    // it is opened.
    mkfifo (skins.getChildFile ("pipe.json").getFullPathName().toRawUTF8(), 0600);

    const auto load = [&] (const std::vector<std::string>& imports) {
        return content.Load (Page (Block ({ { "Main", Definition() } }, imports)));
    };

    const auto page = load ({ "parts/first.json" });
    ASSERT_TRUE (page.IsValid());

    const auto& definitions = DefinitionsOf (page);
    EXPECT_THAT (definitions, testing::ElementsAre (testing::Key ("First"), testing::Key ("Main"),
                                                    testing::Key ("Second"), testing::Key ("Shared")));
    // The page's own Main wins over the imported ones. The second part of an entry is the folder
    // of the file it came from.
    EXPECT_TRUE (definitions.at ("Main").second == skins);
    // Of two imported files the one that was named first wins, here first.json over second.json.
    EXPECT_TRUE (definitions.at ("Shared").second == first.getParentDirectory());

    const std::pair<const char*, const char*> mistakes[] {
        { "broken.json", R"(/broken.json": "componentDefinitions": missing$)" },
        { "parts/careless.json", R"(/careless.json": "importFiles": ".*/parts/missing.json": there is no such file$)" },
        { "pipe.json", "no such file$" },
        { "link.json", "outside the content$" },
        { "/dev/zero", "outside the content$" },
        { "parts/../../../outside.json", "outside the content$" },
    };

    for (const auto& [import, message] : mistakes)
    {
        // The good import comes first, to show that one bad import is enough to refuse the page.
        const auto refused = load ({ "parts/first.json", import });
        EXPECT_FALSE (refused.IsValid()) << import;
        EXPECT_THAT (refused.GetMistake().toStdString(), testing::ContainsRegex (message));
    }
}

TEST (PageFiles, PanelsOfTheOlderFormBecomeTabs)
{
    TestContent content;
    for (const auto& [name, width, height] :
         { std::tuple ("panel.png", 300, 100), { "strip.png", 40, 4000 }, { "dot.png", 10, 12 } })
    {
        // A FileOutputStream appends to what is there, so the file is created empty first.
        juce::FileOutputStream stream (content.Write (name, ""));
        juce::PNGImageFormat().writeImageToStream (juce::Image (juce::Image::RGB, width, height, true), stream);
    }

    const auto description = content.LoadText (R"(<Skin><Panels>
        <Panel number="3" subnumber="7"><Background>panel.png</Background>
            <Slider><Width>50</Width><Height>20</Height><Parameter>4096</Parameter></Slider>
            <Slider><Parameter>4097</Parameter></Slider>
            <ComboBox><Parameter>2</Parameter><Width>9</Width><Item>A</Item><Item/><Item>B</Item></ComboBox>
            <RadioGroup><Image>dot.png</Image><ImageSelected>dot.png</ImageSelected><YPos>5</YPos>
                <NumItems>2</NumItems><ItemDistance>25</ItemDistance></RadioGroup>
            <Knob><XPos>100</XPos><YPos>50</YPos><Image>strip.png</Image><NumFrames>100</NumFrames></Knob>
            <Knob><Image>missing.png</Image><NumFrames>100</NumFrames></Knob>
        </Panel>
        <Panel number="4"><YOffset>100</YOffset><Background>panel.png</Background></Panel>
        <Panel number="33"><XOffset>1</XOffset><Background>panel.png</Background></Panel>
        </Panels></Skin>)",
                                               "page.xml");

    // The number 33 gives no tab, and a picture that cannot be found costs its control but not the
    // page.
    ASSERT_EQ (ListTabs (description, PageDescription::everyTab), "Panel 3,4 0") << description.GetMistake();
    EXPECT_THAT (content.complaints[0].toStdString(), HasSubstr (R"(<Knob> <Image>: the picture "missing.png")"));
    const auto tab = description.GetTabDescription ({ 2, 3 });
    // The width is that of the picture. The height reaches to the end of the second panel, whose
    // picture is 100 high and begins at 100.
    EXPECT_EQ (tab.tabData->initialSize.toString(), "0 0 300 200");
    EXPECT_EQ (tab.componentDefinitions->at ("Panel 3,4").first.componentsData.size(), 2u);

    std::vector<juce::String> controls;
    for (const auto& child : tab.componentDefinitions->at ("Panel 3,4 (inner)").first.componentsData)
        controls.push_back ((child.componentData.type != nullptr ? child.componentData.type->name : "?") + " "
                            + child.bounds.bounds.toString());

    // The controls come in the reverse of their written order, though the two buttons of the group
    // keep theirs. The strip of 4000 holds 100 frames of 40 x 40, and the knob's position is its
    // centre, so 100, 50 becomes 80, 30. The buttons take their size from the picture and lie 25
    // apart. The slider without a size and the knob without a picture are left out, while a box
    // with a width alone stays.
    EXPECT_THAT (controls, testing::ElementsAre ("GuiKnob 80 30 40 40", "GuiButton 0 5 10 12", "GuiButton 0 30 10 12",
                                                 "GuiComboBox 0 0 9 0", "EditNumberSlider 0 0 50 20"));
    // The empty item is skipped, so B follows A directly.
    EXPECT_THAT (PageDescription (description).GetValueStringReplacements()->at ("Parameter 2"),
                 testing::ElementsAre ("A", "B"));
    // The name of the file decides how it is read, so JSON text in an .xml file is a mistake.
    EXPECT_THAT (content.LoadText ("{}", "page.xml").GetMistake().toStdString(), EndsWith ("XML file is invalid"));
}
