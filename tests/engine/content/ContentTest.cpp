#include "engine/content/Base64.h"
#include "engine/content/ContentFiles.h"
#include "engine/content/Crypt.h"
#include "engine/content/ParametersDefinition.h"
#include "engine/content/Project.h"
#include "support/RecordedAlerts.h"
#include "tools/support/ScratchFolder.h"

#include <gmock/gmock.h>

using namespace Vto;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::StartsWith;

namespace
{
struct Content : testing::Test
{
    VtoProject& open (std::string const& descriptionText = "{}")
    {
        description.parse (descriptionText);
        project.open (path, [] (picojson::value const& required) { return ! required.contains ("@Unknown"); });
        return project;
    }

    ScratchFolder folder;
    std::string const path = folder.GetPath();
    RecordedAlerts alerts;
    Ostrak::PluginDescription description;
    PluginEvents hub;
    VtoProject project { description, &hub };
    ParametersDefinition parameters;
};
} // namespace

TEST_F (Content, TheOverlayReplacesWholeMembers)
{
    folder.Write ("pluginDescription.json", R"({"name":"Tape","o":{"a":1}})");
    folder.Write ("pluginDescription.json.mac", R"({"useCompression":true,"o":{"b":2}})");

    EXPECT_TRUE (loadDescription (description, path));
    EXPECT_EQ (Ostrak::toJsonText (description.json), R"({"name":"Tape","o":{"b":2},"useCompression":true})");
    EXPECT_THAT (alerts.shown, IsEmpty());
}

TEST_F (Content, WhatIsWrongWithADescriptionIsNamed)
{
    auto const holding = [&] (std::string const& name, std::string const& text)
    {
        folder.Write (name + "/pluginDescription.json", text);
        return path + "/" + name;
    };

    std::pair<std::string, std::string> const cases[] = {
        { path + "/none", "Folder " + path + "/none is missing" },
        { folder.Write ("empty", ""), path + "/empty: empty or missing" },
        { folder.Write ("foreign", "RIFF...."), path + "/foreign: not a content archive" },
        { holding ("blank", ""), "pluginDescription.json: empty or missing" },
        { holding ("cut", R"({"name":"Ta)"),
          "pluginDescription.json in " + path + "/cut: not JSON, the text ends too early" },
        { holding ("deep", std::string (9999, '[')), "pluginDescription.json in " + path + "/deep: not JSON, nested" },
        { holding ("list", "[]"), "pluginDescription.json in " + path + "/list: not a JSON object" },
        { holding ("nameless", "{}"), "pluginDescription.json in " + path + "/nameless: names no product" }
    };

    for (auto const& [contentPath, message] : cases)
    {
        alerts.shown.clear();
        EXPECT_FALSE (loadDescription (description, contentPath));
        EXPECT_THAT (alerts.shown, ElementsAre (StartsWith ("Vorto Engine: " + message)));
    }
}

TEST_F (Content, ParametersAreReadWithTheirRelations)
{
    ASSERT_TRUE (parameters.read (R"({"pg":["Main"],"p":[
        {"n":"Both","id":"a","pg":0,"m":{"t":["X","Y"],"p":3,"l":0.2,"x2":1},"M":["a"],"cd":["one",2],"submenuDelimiter":"/-"},
        {"id":"b","cba":false,"fl":1.0,"tr":true,"sd0":"Off","sd1":"On","m":[{"t":"X","p":3.0}]},
        {"id":"a","M":["b","nobody"],"tr":true,"sd0":"Off","pa":[1]}],
        "pr":[{"src":"a","dst":"b","mode":3,"full":true},{"src":"a","dst":"b","full":false,"delay":2,"endEdit":true}]})"));

    auto const &both = parameters[0], &trigger = parameters[1], &macro = parameters[2];
    ASSERT_EQ (both.mappings.size(), 2u);
    EXPECT_THAT (both.mappings[1], testing::FieldsAre ("Y", 3, -1, 0.2f, 1, 0, 1));
    EXPECT_TRUE (both.automatable && both.displayTexts.empty() && both.macroTargets.empty());
    EXPECT_EQ (both.submenuDelimiter, '/');
    EXPECT_EQ (parameters.getPageName (both.page), "Main");

    EXPECT_TRUE (trigger.trigger && trigger.steps == 2 && ! trigger.automatable);
    EXPECT_EQ (trigger.mappings.at (0).parameter, 0);
    EXPECT_THAT (trigger.displayTexts, ElementsAre ("Off", "On"));

    EXPECT_TRUE (! macro.trigger && macro.displayTexts.empty());
    EXPECT_THAT (macro.macroTargets, ElementsAre (1));
    EXPECT_THAT (macro.relations,
                 ElementsAre (testing::FieldsAre (1, 3, 0, false), testing::FieldsAre (1, 2, 2, true)));
    EXPECT_THAT (alerts.shown, ElementsAre ("Error looking up parameter: nobody"));
    EXPECT_TRUE (parameters[3].page == -1 && ! parameters.isAutomatable (-1));
}

TEST_F (Content, ABrokenParameterKeepsItsPlace)
{
    EXPECT_FALSE (parameters.load (path));
    EXPECT_FALSE (parameters.read ("[{"));
    EXPECT_TRUE (parameters.read (R"([{"n":"Bad","m":{"t":"X","l":"low"},"hidden":true},{"n":"Good"}])"));

    EXPECT_TRUE (parameters[0].mappings.empty() && ! parameters[0].hidden);
    EXPECT_EQ (parameters.getParameterName (1), "Good");
    EXPECT_THAT (alerts.shown,
                 ElementsAre ("Vorto Engine: parameters.json in " + path + ": empty or missing",
                              StartsWith ("Error loading parameters.json: "), "Error: Error parsing parameter:Bad"));
}

TEST (ParameterMapping, MapsBothWays)
{
    ParameterMapping const mapping { "X", 0, -1, 0.2f, 0.8f, 0.5f, 1 }, flat { "X", 0, -1, 0.3f, 0.3f, 0.5f, 0.5f };

    for (auto [host, target] : { std::pair (0.25f, 0.2f), { 0.5f, 0.2f }, { 0.75f, 0.5f }, { 1.0f, 0.8f } })
        EXPECT_FLOAT_EQ (mapping.forward (host), target);
    for (auto [target, host] : { std::pair (0.5f, 0.75f), { 0.1f, 0.5f - 0.5f / 6 }, { 0.9f, 1.0f } })
        EXPECT_FLOAT_EQ (mapping.backward (target), host);

    EXPECT_EQ (flat.forward (0.5f), 0.3f);
    EXPECT_EQ (flat.backward (0.3f), 0.5f);
}

TEST_F (Content, ExpansionsOfTheProductAreFoundByTheirPrefix)
{
    for (auto* name : { "presets/sub/b.vtop", "presets/a.vtop", "presets/readme.txt", "samples/x.vtos" })
        folder.Write (name, "-");

    folder.Write ("panelVersions.json", R"({"panelVersions":{"@Unknown":1}})");
    folder.Write ("A/panelVersions.json", R"({"vstid":"ABCD","expansionID":"WXYZ","masterKey":4294967297})");
    folder.Write ("B/panelVersions.json", R"({"vstid":"ELSE"})");
    open (R"({"vstid":"ABCD","extraExpansionFolders":["A",5,"B","C"]})");

    ASSERT_EQ (project.expansions.size(), 2u);
    auto const *own = project.getMainExpansion(), *pack = project.findExpansion ("WXYZ");
    ASSERT_NE (pack, nullptr);

    EXPECT_THAT (own->presets, ElementsAre ("a.vtop", "sub/b.vtop"));
    EXPECT_TRUE (own->name == "Factory" && ! own->panelVersionsSupported && pack->masterKey == 1);
    EXPECT_EQ (own->resolvePath ("samples/x.vtos") + own->resolvePath ("y.wav"), "samples/x.vtossamples/y.wav");

    struct Case
    {
        std::string path, rest;
        VtoExpansion const *found, *exact;
    };

    for (auto c : { Case { "<WXYZ>:x", "x", pack, pack },
                    { "<NONE>:x", "x", own, nullptr },
                    { "x", "x", own, own },
                    { "<W", "", own, nullptr },
                    { "", "", nullptr, nullptr } })
    {
        auto copy = c.path;
        EXPECT_EQ (project.getExpansionForPath (copy), c.exact) << c.path;
        EXPECT_EQ (project.findExpansionForPath (c.path), c.found);
        EXPECT_EQ (c.path, c.rest);
    }
}

TEST_F (Content, AnExpansionMayLieBesideTheArchive)
{
    folder.Write ("Pack/contentDescription.json", R"({"expansionID":"PACK"})");
    description.parse (R"({"extraExpansionFolders":["../Pack"]})");
    project.open (folder.Write ("data.vtoz", "a file, not a folder"), {});

    EXPECT_NE (project.findExpansion ("PACK"), nullptr);
}

TEST_F (Content, BuiltInDivisionsRunFromShortToLong)
{
    auto const& divisions = open().tempoDivisions;
    EXPECT_EQ (divisions.entries.size(), 26u);
    EXPECT_EQ (project.divisionLabels.size(), 96u);
    EXPECT_EQ (project.divisionLabels.at (0.12903225f), "7 3/4");

    for (auto [value, label] : { std::pair (0.0f, "1/32"),
                                 { 0.28f, "1/4" },
                                 { 0.5f, "1 1/4" },
                                 { 1.0f, "8" },
                                 { 37.0f, "8" },
                                 { -5.0f, "1/32" } })
        EXPECT_EQ (divisions.getLabel (project, value), label);

    EXPECT_FLOAT_EQ (divisions.getValueForLabel (project, "1/4"), 0.28f);
    EXPECT_FLOAT_EQ (divisions.getDurationSeconds (project, 1 / 120.0f, 0.28f), 0.125f);
    EXPECT_FLOAT_EQ (divisions.getRateHz (project, 120, 0.28f), 8);

    open (R"({"flipTempoSyncDelays":true})");
    EXPECT_FLOAT_EQ (divisions.getDurationSeconds (project, 1 / 120.0f, 0), 4);
    EXPECT_EQ (divisions.getLabel (project, 0), "1/32");

    open (R"({"flipTempoSyncTimes":true})");
    EXPECT_EQ (divisions.getLabel (project, 0), "8");
}

TEST_F (Content, AProductsOwnDivisionsReplaceTheBuiltInOnesUnlessBroken)
{
    folder.Write ("tempoDivisions.json", R"([[4.0,true,"quick"],[2.0,false,"hidden"],[1,true,"slow"]])");
    EXPECT_EQ (open().tempoDivisions.entries.size(), 2u);
    EXPECT_EQ (project.tempoDivisions.getLabel (project, 1), "slow");

    folder.Write ("tempoDivisions.json", "[[4.0,true]]");
    EXPECT_EQ (open().tempoDivisions.entries.size(), 26u);
    EXPECT_THAT (alerts.shown, ElementsAre (HasSubstr ("tempoDivisions.json in " + path)));
}

TEST (TempoDivisions, AStoredListKeepsItsOrder)
{
    TempoSyncDivisionsManager divisions;
    EXPECT_EQ (divisions.select (defaultProject(), 0.5f).beats, 1);

    picojson::value state;
    Ostrak::parseJson (state, R"([4.0,"off",0.5,0.0])");
    divisions.setState (state);
    divisions.getState (state);
    divisions.setState (state);

    using testing::FieldsAre;
    EXPECT_THAT (divisions.entries,
                 ElementsAre (FieldsAre (4, 0.25f), FieldsAre (1e14f, 0), FieldsAre (0.5f, 2), FieldsAre (1e14f, 0)));
}

TEST (Base64, NeedsNoPadding)
{
    EXPECT_EQ (base64Encode ("abc", 3) + " " + base64Encode ("a", 1) + " " + base64Encode ("\xff\xfe", 2),
               "YWJj YQ //4");

    for (auto* text : { "YQ==", "YQ", "Y\nQ" })
        EXPECT_EQ (base64Decode (text), "a");

    EXPECT_EQ (base64Decode ("//4A"), std::string ("\xff\xfe\0", 3));
}

TEST (Crypt, TheInverseUndoesThePermutation)
{
    GlobalCrypt const crypt;

    for (size_t byte = 0; byte < 256; ++byte)
        EXPECT_EQ (crypt.inverse[crypt.permutation[byte]], byte);

    EXPECT_EQ (Crypt ("key 1").permutation, Crypt ("key 2").permutation);
    EXPECT_NE (Crypt ("key").permutation, crypt.permutation);
}
