// Texts, JSON, states in files, file systems and tuning.

#include "engine/framework/Descriptions.h"
#include "engine/framework/FileSystem.h"
#include "engine/framework/Files.h"
#include "engine/framework/Texts.h"
#include "engine/framework/Tuning.h"
#include "support/CommaLocale.h"
#include "tools/support/ScratchFolder.h"

#include <gmock/gmock.h>
#include <juce_core/juce_core.h>

#include <thread>

using namespace Ostrak;
using testing::ElementsAre;

namespace
{
picojson::value parsed (std::string const& text)
{
    picojson::value value;
    EXPECT_EQ (parseJson (value, text), "");
    return value;
}

std::string repeated (std::string const& text, int count)
{
    return juce::String::repeatedString (juce::String (text), count).toStdString();
}

struct Store : Serializable
{
    using Serializable::getState;
    using Serializable::setState;
    void getState (picojson::value& out) override { out = state; }
    bool setState (picojson::value const& in) override
    {
        state = in;
        return true;
    }
    void jonParseError (std::string const&) override { ++numErrors; }

    picojson::value state;
    int numErrors = 0;
};
} // namespace

TEST (Texts, ValuesRead)
{
    std::pair<std::string, char const*> const cases[] = { { formatTime (0.0123f), "12.3 ms" },
                                                          { formatTime (0.5f), "500 ms" },
                                                          { formatTime (1), "1.00 s" },
                                                          { formatFrequency (439.6f), "440 Hz" },
                                                          { formatFrequency (1000), "1.00 kHz" },
                                                          { formatOnOff (0.5f), "OFF" },
                                                          { formatBalance (0.004f), "L" },
                                                          { formatBalance (0.5f), "C" },
                                                          { formatBalance (0.125f), "88:12" },
                                                          { formatBalance (0.95f), "05:95" },
                                                          { getMidiControllerName (97), "97 - Data-" },
                                                          { getMidiControllerName (3), "" } };

    for (auto const& [text, expected] : cases)
        EXPECT_EQ (text, expected);
}

TEST (Texts, OnlyFiniteNumbersAreParsed)
{
    float number = 0;
    EXPECT_TRUE (parseNumber (" +50.5 %", number));

    for (auto* text : { "", " ", "+", "abc", "nan", "inf", "1e99" })
        EXPECT_FALSE (parseNumber (text, number)) << text;

    EXPECT_EQ (number, 50.5f);
}

TEST (Texts, ADecimalCommaChangesNothing)
{
    CommaLocale const comma;
    float number = 0;
    parseNumber ("50.5", number);

    EXPECT_EQ (toJsonText (parsed ("[0.5]")) + formatTwoDecimals (number), "[0.50000000]50.50");
}

TEST (Json, KeepsTheTwoKindsOfNumberApart)
{
    auto const value = parsed (R"({"b":1.0,"a":2,"c":[1e2],"d":{},"e":[]})" + std::string (1, '\0'));

    EXPECT_EQ (toDouble (getMember (value, "a")), 2);
    EXPECT_FALSE (isReal (getMember (value, "a")));
    EXPECT_EQ (toJsonText (value), R"({"a":2,"b":1.00000000,"c":[100.00000000],"d":{},"e":[]})");
    EXPECT_EQ (toInt64 (parsed ("1e30")), INT64_MAX);
    EXPECT_THROW (toDouble (value), std::runtime_error);
}

TEST (Json, WhatIsWrittenReadsBack)
{
    picojson::value notANumber (0.0);
    notANumber.get<double>() = NAN;
    picojson::value const list (picojson::array { notANumber, picojson::value ("\xc3\xa4\"\xff\xe2\x82") });

    EXPECT_EQ (toJsonText (list), "[null,\"\xc3\xa4\\\"\xef\xbf\xbd\xef\xbf\xbd\xef\xbf\xbd\"]");
}

TEST (Json, BadTextsAreRefusedWithAShortReason)
{
    for (auto const& text : { repeated ("[", 100000), repeated ("{\"a\":", 100000), repeated ("?", 100000),
                              std::string ("[1e999]"), std::string() })
    {
        picojson::value value (true);
        EXPECT_THAT (parseJson (value, text).size(), testing::AllOf (testing::Gt (0u), testing::Lt (120u)));
        EXPECT_TRUE (value.is<bool>());
    }

    parsed ("[\"\\\"" + repeated ("{", 200) + "\"]");
}

TEST (Serializable, ACompressedStateRestoresAndACutOneDoesNot)
{
    Store source, copy;
    source.state = parsed (R"({"a":[1,2.5,"x"]})");
    auto const text = source.getState (true);
    ASSERT_EQ (text[0], 'x');

    EXPECT_FALSE (copy.setState (std::string ("{")));
    EXPECT_EQ (copy.numErrors, 1);

    for (size_t length = 0; length < text.size(); ++length)
        EXPECT_FALSE (copy.setState (text.substr (0, length)));

    EXPECT_TRUE (copy.state.is<picojson::null>());
    EXPECT_TRUE (copy.setState (text));
    EXPECT_EQ (copy.getState (false), source.getState (false));
}

TEST (Serializable, AStateThatInflatesWithoutEndIsDamaged)
{
    picojson::value state;
    auto const text = toStateText (picojson::value (std::string (65 << 20, 'a')), true);
    EXPECT_THAT (parseStateText (state, text), testing::HasSubstr ("damaged"));
}

TEST (Serializable, GoesThroughFiles)
{
    ScratchFolder const folder;
    Store source, copy;
    source.state = parsed (R"({"a":[{"uid":"x"}],"uid":{"b":"y","uid":"z"}})");
    Serializable::updateValueForKeys (source.state, { "uid" }, [] (std::string& uid) { uid += "2"; });

    EXPECT_FALSE (source.saveToFile (folder.GetPath() + "/missing/state", false));
    EXPECT_TRUE (source.saveToFile (folder.GetPath() + "/state", true));
    EXPECT_TRUE (copy.loadFromFile (folder.GetPath() + "/state"));
    EXPECT_EQ (copy.getState (false), R"({"a":[{"uid":"x2"}],"uid":{"b":"y","uid":"z2"}})");
}

TEST (Configuration, AFileThatDoesNotParseIsMovedAside)
{
    ScratchFolder const folder;
    auto const path = folder.Write ("config.json", "{\"precious\":");
    Configuration configuration (path);

    configuration.saveIfChanged();
    EXPECT_EQ (readWholeFile (path), "{\"precious\":");

    configuration.setInt ("bendUp", 7);
    configuration.saveIfChanged();
    EXPECT_EQ (readWholeFile (path + ".bad"), "{\"precious\":");
    EXPECT_EQ (Configuration (path).getInt ("bendUp", 0), 7);
}

TEST (Configuration, InstancesAddToWhatTheFileHoldsNow)
{
    ScratchFolder const folder;
    auto const path = folder.Write ("config.json", R"({"bendUp":1,"bendDown":1})");
    Configuration one (path), two (path);

    one.setInt ("bendUp", 7);
    one.setString ("Mine.state", "{}");
    one.saveIfChanged();
    two.setInt ("bendDown", 5);
    two.saveIfChanged();
    EXPECT_EQ (readWholeFile (path), R"({"Mine.state":"{}","bendDown":5,"bendUp":7})");
}

TEST (Configuration, NothingIsLostWhenTwoHostsSaveAtOnce)
{
    constexpr int numKeys = 100;
    ScratchFolder const folder ("/dev/shm"); // so many saves to a busy disk could take longer than the other host waits
    auto const path = folder.GetPath() + "/config.json";

    auto const store = [&] (std::string const& host)
    {
        Configuration configuration (path);

        for (int i = 0; i < numKeys; ++i)
        {
            configuration.setInt (host + std::to_string (i), i);
            configuration.saveIfChanged();
        }
    };

    std::thread other (store, "other");
    store ("one");
    other.join();
    EXPECT_EQ (Configuration (path).json.get<picojson::object>().size(), 2u * numKeys);
}

TEST (PluginDescription, KeysFallBackOnEachOther)
{
    PluginDescription description;
    description.parse (R"({"pitchBendRange":24,"pitchBendRangeUp":2,"pitchBendRangeDown":3.0,"controlRate":64,
                           "numOutputs":4.0,"isSynth":0,"canDo":[],"vuMeters":[{"name":"a"},{"name":"b","target":"Input"}]})");

    EXPECT_EQ (description.getPitchBendRangeUp(), 2);
    EXPECT_EQ (description.getPitchBendRangeDown(), 24);
    EXPECT_EQ (description.getControlRate(), 64);
    EXPECT_EQ (description.getNumOutputs(), 4);
    EXPECT_TRUE (description.isSynth());
    EXPECT_TRUE (description.getCanDos().empty());
    EXPECT_EQ (description.getVuMeters().size(), 1u);
}

TEST (FileSystem, FolderAndArchiveAnswerAlike)
{
    ScratchFolder const folder;
    folder.Write ("x", "outside");
    juce::ZipFile::Builder builder;

    for (std::string const name : { "presets/sub/b.vtop", "presets/a.vtop", "presets/readme.txt", "presetsOld/c.vtop" })
        builder.addFile (juce::File (folder.Write ("content/" + name, name)), 9, name);

    juce::MemoryOutputStream zip;
    builder.writeToStream (zip, nullptr);
    std::string const bytes (static_cast<char const*> (zip.getData()), zip.getDataSize());

    for (auto const& path : { folder.GetPath() + "/content", folder.Write ("data.vtoz", bytes) })
    {
        auto files = Vto::newFileSystem (path);
        ASSERT_NE (files, nullptr);

        EXPECT_THAT (files->collectFilesOfType ("presets", "vtop", -1), ElementsAre ("a.vtop", "sub/b.vtop"));
        EXPECT_THAT (files->collectFilesOfType ("presets/", "vtop", 0), ElementsAre ("a.vtop"));
        EXPECT_THAT (files->collectFilesOfType ("", "vtop", 1), ElementsAre ("presets/a.vtop", "presetsOld/c.vtop"));
        EXPECT_EQ (files->loadToString ("/presets\\sub//b.vtop"), "presets/sub/b.vtop");

        for (auto const& name :
             std::vector<std::string> { "../x", "presets/../../x", "..\\x", "presets", "//", folder.GetPath() + "/x" })
            EXPECT_FALSE (files->isFile (name)) << name;

        auto const stream = files->openFile ("presets/a.vtop");
        files.reset();
        EXPECT_EQ (stream->readEntireStreamAsString(), "presets/a.vtop");
    }

    // Cut or changed anywhere, an archive gives the whole file or nothing.
    for (size_t place = 0; place < bytes.size(); ++place)
    {
        auto changed = bytes;
        changed[place] ^= 1;

        for (auto const& damaged : { bytes.substr (0, place), changed })
        {
            auto const files = Vto::newFileSystem (folder.Write ("damaged.vtoz", damaged));
            EXPECT_THAT (files != nullptr ? files->loadToString ("presets/a.vtop") : "",
                         testing::AnyOf ("", "presets/a.vtop"))
                << place;
        }
    }
}

TEST (Tuning, TheDefaultScaleIsEqualTemperament)
{
    auto const& scale = defaultTuningScale();

    EXPECT_FLOAT_EQ (scale.noteToFrequency (69), 440);
    EXPECT_FLOAT_EQ (scale.noteToFrequency (69.5f), 453.0819f);
    EXPECT_FLOAT_EQ (scale.noteToFrequency (139), 25087.71f);
    EXPECT_FLOAT_EQ (scale.getNoteFrequency (-3), 6.875f);
    EXPECT_FLOAT_EQ (scale.getIntervalRatio (12), 2);
    EXPECT_FLOAT_EQ (scale.getIntervalRatio (-12), 0.5f);
    EXPECT_FLOAT_EQ (scale.getIntervalRatio (0.5f), 1.0297315f);
    EXPECT_EQ (scale.frequencyToNote (0.00005f), -512);
    EXPECT_EQ (scale.frequencyToNote (INFINITY), -512);

    for (float const note : { -30.0f, 0.0f, 69.0f, 126.5f, 150.25f })
        EXPECT_NEAR (scale.frequencyToNote (scale.noteToFrequency (note)), note, 1e-3);

    for (float const note : { 1e9f, -1e30f, NAN })
        EXPECT_TRUE (std::isfinite (scale.noteToFrequency (note)));
}

TEST (Tuning, AScaleFileLoadsAndABadOneChangesNothing)
{
    ScratchFolder const folder;
    TuningScale scale, restored;
    ASSERT_TRUE (scale.loadScalaFile (
        folder.Write ("three.scl", "! comment\r\nThree steps\r\n 3\r\n 400.0 cents\r\n3/2 a fifth.\r\n2\r\n")));

    for (auto* text : { "short\n3\n2/1\n", "flat\n1\n0.0\n", "zero\n1\n1/0\n", "" })
        EXPECT_FALSE (scale.loadScalaFile (folder.Write ("bad.scl", text)));

    picojson::value state;
    scale.getState (state);
    EXPECT_TRUE (restored.setState (parsed (toJsonText (state))));
    EXPECT_FALSE (restored.setState (parsed (R"({"tunings":[100,-5]})")));

    EXPECT_EQ (getMemberOr (state, "name", std::string()), "three");
    EXPECT_FLOAT_EQ (restored.getNoteFrequency (71), 660);
    EXPECT_FLOAT_EQ (restored.getNoteFrequency (66), 220);
}
