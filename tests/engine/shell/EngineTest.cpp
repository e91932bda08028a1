// The engine as the wrapper sees it: sound, host, states, presets and display values.

#include "Product.h"
#include "engine/content/Base64.h"
#include "support/RealtimeProbe.h"
#include "tools/support/Signals.h"

#include <cmath>
#include <thread>

using namespace testing;
using Engine = Product;

namespace
{
std::vector<float> sine (int frames) { return signals::sine (440.0 / 48000, frames, 0.5f); }

/** Of the 50 ms from that frame. */
int frequencyAt (std::vector<float> const& samples, size_t frame)
{
    int crossings = 0;
    for (size_t i = frame; i < frame + 2400; ++i)
        crossings += (samples[i] > 0) != (samples[i + 1] > 0) ? 1 : 0;
    return crossings * 10;
}
} // namespace

TEST_F (Engine, ASineGoesThroughSinksToSilenceAndRunsUpAgain)
{
    open();
    auto const input = sine (36000);
    auto const play = [&]
    {
        auto samples = input;
        render (samples);
        return samples;
    };

    play();
    EXPECT_THAT (play(), Pointwise (FloatNear (1e-3f), input));

    plugin->setParameter (active, 1);
    auto const stopping = play();
    EXPECT_NEAR (frequencyAt (stopping, 11000), 220, 20);
    EXPECT_THAT (std::vector (stopping.begin() + 24500, stopping.end()), Each (0.0f));

    plugin->setParameter (active, 0);
    auto const starting = play();
    EXPECT_NEAR (frequencyAt (starting, 5000), 110, 20);
    EXPECT_NEAR (frequencyAt (starting, 33000), 440, 10);
    EXPECT_THAT (alerts.shown, IsEmpty());
}

TEST_F (Engine, NothingAllocatesOrWaitsWhileEveryParameterMoves)
{
    open (tapeParameters, R"("vuMeters":[{"name":"Out","target":"Output"}],)");
    auto samples = sine (300);
    right = samples;

    std::thread (
        [&]
        {
            RealtimeProbe const probe;

            for (int block = 0; block < 300; ++block)
            {
                uint8_t const note[] = { 0x90, 60, (uint8_t) (block % 2) };
                plugin->setParameter (block % 3, (float) (block % 7) / 6);
                plugin->addMidiEvent (note, 3, block);
                render (samples);
            }

            EXPECT_EQ (probe.GetAllocations() + probe.GetLocks() + probe.GetWaits(), 0);
        })
        .join();
}

TEST_F (Engine, TheMidiListTellsWhenItIsFull)
{
    open();
    uint8_t const clock = 0xf8;

    for (int i = 1; i <= 1025; ++i)
        ASSERT_EQ (plugin->addMidiEvent (&clock, 1, 0), i < 1024);

    engine().hub().note.fire (60, 100, 0, true);
    levelAfter (1);
    EXPECT_THAT (host.keysSent, IsEmpty());
    EXPECT_TRUE (plugin->addMidiEvent (&clock, 1, 0));

    levelAfter (1);
    EXPECT_THAT (host.keysSent, ElementsAre (60));
    EXPECT_EQ (engine().getKeyboardState()->velocities[60], 100);
}

TEST_F (Engine, TimeComesFromTheHost)
{
    open (tapeParameters, R"("tailSize":44100,)");
    EXPECT_EQ (plugin->getTailSeconds(), 1);
    EXPECT_EQ (engine().getTimeInfo (0)->flags, 0x2e00);

    host.playing = true;
    host.tempo = 90;
    EXPECT_EQ (engine().getTimeInfo (0)->flags, 0x2e02);

    host.tellsPlace = false;
    EXPECT_EQ (engine().getTimeInfo (0)->flags, 0x2402);
    host.tellsPlace = true;

    EXPECT_FALSE (member ("Lfo").getHostTime()); // voices get a copy, from the first block on
    levelAfter (1);
    host.tempo = 100;
    EXPECT_EQ (member ("Lfo").getHostTime().value().tempo, 90);

    host.transportChanged = true;
    host.tempo = 0;
    EXPECT_EQ (engine().getTimeInfo (0)->flags, 0x2e03);
    EXPECT_EQ (engine().getTimeInfo (0)->tempo, 90);

    Vto::WrappedPlugin withoutHost (nullptr, folder.GetPath(), "data.vtoz");
    EXPECT_EQ (withoutHost.getEngine().getTimeInfo (0)->flags, 0x400);
}

TEST_F (Engine, ValuesSurviveSavingInEveryForm)
{
    for (auto* keys : { "", R"("useCompression":true,)", R"("savePresetsAsParameters":true,)" })
    {
        open (tapeParameters, keys);
        plugin->setParameter (stopTime, 0.25f);
        plugin->setParameter (volume, 0.5f);
        auto const state = save();

        create();
        std::thread ([&] { restore (state); }).join();
        plugin->idle();

        EXPECT_EQ (plugin->getParameter (stopTime), 0.25f) << keys;
        EXPECT_NEAR (levelAfter (4800), 0.25f, 1e-3);
        EXPECT_EQ (save(), state);

        restore ("");
        EXPECT_EQ (plugin->getParameter (stopTime), 1);
    }

    EXPECT_THAT (alerts.shown, IsEmpty());
}

TEST_F (Engine, AnEndlessControlPeriodIsShortened)
{
    open (tapeParameters, R"("controlRate":1000000000,)");
    EXPECT_EQ (engine().project->controlRate, 8192);
}

TEST_F (Engine, ProgramsAreThePresetsOfTheContent)
{
    open();
    EXPECT_EQ (plugin->getNumPrograms(), 0);

    write ("presets/Bass/Deep One.vtop", R"({"path":"@VtoInstrument","uid":"Instrument","parameters":[37,-5]})");
    write ("presets/Cut.vtop", R"({"path":"@Vto)");
    create();
    EXPECT_EQ (plugin->getNumPrograms(), 3);

    for (int const index : { 0, -1, 3 })
        plugin->setProgram (index);

    EXPECT_EQ (engine().instrument->getProgramName(), "Deep One");
    EXPECT_EQ (plugin->getParameter (volume), 1);

    plugin->setProgram (1);
    EXPECT_THAT (alerts.shown,
                 ElementsAre (HasSubstr ("not 37"), HasSubstr ("not -5"),
                              HasSubstr ("presets/Cut.vtop in " + folder.GetPath() + "/data.vtoz: not JSON")));
}

TEST_F (Engine, APresetThatIsRefusedLeavesTheSound)
{
    open();

    for (auto* preset : { R"({"path":"@VtoInstrument"})", R"({"internalPresetPath":"Bad.vtop"})",
                          R"({"path":"@VtoInstrument","uid":"I","sourceProject":"ELSE"})" })
    {
        alerts.shown.clear();
        write ("presets/Bad.vtop", preset);
        engine().hub().expansionPresetRequested.fire (engine().project->getMainExpansion(), "Bad.vtop");

        EXPECT_THAT (alerts.shown, ElementsAre (HasSubstr ("presets/Bad.vtop in "))) << preset;
        EXPECT_EQ (plugin->getParameterText (stopTime, -1), "500 ms") << preset;
    }
}

TEST_F (Engine, ABadStateIsNamedAndTheSoundGoesOn)
{
    auto const withLayer = [] (std::string const& members)
    { return R"({"path":"@VtoInstrument","uid":"I","layers":[{"path":"@VtoLayer","uid":"L",)" + members + "}]}"; };

    open (tapeParameters, R"("compatibleTemplateVersions":["0"],)");
    plugin->setParameter (volume, 0.5f);
    auto const good = save();

    std::vector<std::pair<std::string, std::string>> cases = {
        { "<xml/>", "not JSON" },
        { "x\x9c\x01", "damaged or cut short" },
        { std::string (99999, '['), "nested" },
        { R"({"path":"@Other","uid":"I"})", "not a patch" },
        { R"({"path":"@VtoInstrument"})", "not a patch" },
        { "[]", "not a patch" },
        { R"({"path":"@VtoInstrument","uid":"I","sourceProject":"ELSE"})", "another product" },
        { R"({"path":"@VtoInstrument","uid":"I","templateVersion":"9"})", "not compatible" },
        { withLayer (R"("pluginSettings":{"numClones":1e9})"), "more than 2048" },
        { withLayer (R"("numClone":59,"oscs":[{"path":"@Nothing","uid":"O","numClone":59}])"), "more than 2048" },
        { withLayer (R"("numClone":2000000000)"), "more than 2048" },
        { withLayer (R"("numClone":1023,"midiPlayers":[{"path":"@MidiStepAnimator","uid":"A","steps":[{}]}])"),
          "more than 2048" },
        { R"({"internalPresetPath":"None.vtop"})", "presets/None.vtop in" }
    };

    for (size_t length = 1; length < good.size(); ++length)
        cases.emplace_back (good.substr (0, length), "not JSON");

    for (auto const& [state, problem] : cases)
    {
        alerts.shown.clear();
        restore (state);
        ASSERT_THAT (alerts.shown, ElementsAre (HasSubstr (problem))) << state;
        ASSERT_THAT (plugin->checkChunk (state.data(), (int) state.size()), HasSubstr (problem));
    }

    EXPECT_NEAR (levelAfter (4800), 0.25f, 1e-3);
}

TEST_F (Engine, ARefusedStateIsNotLostAndNeitherIsTheSound)
{
    open();
    std::string const refused = R"({"path":"@VtoInstrument","ui)";
    restore (refused);
    levelAfter (4800);
    EXPECT_EQ (save(), refused);

    plugin->setParameter (volume, 0.5f);
    auto const both = save();
    EXPECT_THAT (both, HasSubstr (Vto::base64Encode (refused.data(), refused.size())));

    create();
    restore (both);
    EXPECT_EQ (plugin->getParameter (volume), 0.5f);
}

TEST_F (Engine, WithoutContentSoundAndStatePassUnchanged)
{
    write ("pluginDescription.json", "{");
    write ("parameters.json", tapeParameters);
    create();
    EXPECT_THAT (alerts.shown, ElementsAre (HasSubstr ("pluginDescription.json in " + folder.GetPath())));
    EXPECT_EQ (Vto::loadPluginDescription (folder.GetPath() + "/data.vtoz"), "");

    restore (patch);
    plugin->setProgram (0);
    plugin->setBendUp (2);
    plugin->idle();

    for (int const index : { -1, 0, 99 })
    {
        plugin->beginEdit (index);
        plugin->setParameter (index, 1);
        plugin->endEdit (index);
        EXPECT_EQ (plugin->getParameterText (index, -1) + plugin->getDisplayValueText (index)
                       + plugin->getCurveName (index),
                   "");
        EXPECT_EQ (plugin->getParameterDefault (index) + plugin->getCurveData (index).at (511), 0);
    }

    EXPECT_EQ (levelAfter (64), 0.5f);
    EXPECT_EQ (save(), patch);
}

TEST_F (Engine, DisplayValuesAreStampedAndOutliveTheirPlugins)
{
    open (tapeParameters, R"("vuMeterDbMode":true,
        "vuMeters":[{"name":"In","target":"Input"},{"name":"In","target":"Input"},{"name":"Lost","target":"Nobody"}],
        "modulatedValues":[{"uid":"Gain","name":"Gain","parameter":5,"linksThresholdForOverride":0,"overrideValueIfNoModLinks":0.125}],
        "modulatorSources":[{"uid":"Lfo","name":"Wobble"}],"curveSources":[{"uid":"Lfo","name":"Wave"}],)");

    ASSERT_EQ (plugin->getNumDisplayValues(), 3);
    ASSERT_EQ (plugin->getNumCurves(), 1);

    levelAfter (512);
    plugin->idle();
    plugin->idle();
    EXPECT_EQ (plugin->getDisplayUpdateStamp(), 1);
    EXPECT_EQ (plugin->getDisplayValueText (0), "-6.02 dB");
    EXPECT_EQ (plugin->getDisplayValue (1), 0.125f);
    EXPECT_EQ (plugin->getDisplayValueStamp (3), 1);
    EXPECT_THAT (plugin->getCurveData (0), Contains (Gt (0.5f)));

    engine().instrument->deletePlugin ("Lfo");
    engine().instrument->deletePlugin ("Gain");
    plugin->idle();
    EXPECT_THAT (plugin->getCurveData (0), Each (0.0f));

    restore (patch);
    plugin->idle();
    EXPECT_EQ (plugin->getDisplayValueName (2), "Wobble");
    EXPECT_EQ (plugin->getNumDisplayValues(), 3);
    EXPECT_THAT (plugin->getCurveData (0), Contains (Gt (0.5f)));
    EXPECT_THAT (alerts.shown, ElementsAre ("Error: Vu Meter not found: Nobody"));
}

using EngineThreads = Product;

TEST_F (EngineThreads, OneRendersAndAutomatesWhileAnotherRebuildsTheRack)
{
    open (
        R"([{"n":"Active","m":{"t":"Tape","p":5}},{"n":"Dry/Wet","m":{"t":["Tape","Gain"],"p":3}},
            {"n":"Volume","m":{"t":"Instrument"}},{"n":"Amount","m":{"t":"Lfo","ml":0}}])",
        R"("vuMeters":[{"name":"Out","target":"Output"}],"modulatedValues":[{"uid":"Gain","name":"Gain","parameter":5}],
             "modulatorSources":[{"uid":"Lfo","name":"Wobble"}],"curveSources":[{"uid":"Lfo","name":"Wave"}],)");

    std::atomic<bool> done { false };

    std::thread audio (
        [&]
        {
            for (int block = 0; ! done; ++block)
            {
                plugin->setParameter (block % 4, (float) (block % 5) / 4);
                ASSERT_TRUE (std::isfinite (levelAfter (1 + block % 700)));
            }
        });

    auto& instrument = *engine().instrument;

    for (auto const end = std::chrono::steady_clock::now() + std::chrono::seconds (10);
         std::chrono::steady_clock::now() < end;)
    {
        engine().hub().expansionPresetRequested.fire (engine().project->getMainExpansion(), "Init.vtop");
        instrument.clonePlugin (&member ("Tape"));
        instrument.clonePlugin (&member ("Lfo"));
        instrument.addTo (instrument.effects, "@Gain");
        plugin->idle();

        auto const state = save();
        instrument.deletePlugin ("Gain");
        instrument.deletePlugin ("Tape");
        plugin->getParameterText (1, -1);
        plugin->idle();
        restore (state);
    }

    done = true;
    audio.join();
    EXPECT_THAT (alerts.shown, Each (HasSubstr ("Panel not found: Gain")));
}

TEST_F (EngineThreads, InstancesComeAndGoOnSeveralThreads)
{
    open();
    plugin.reset();

    auto const scan = [&]
    {
        for (int i = 0; i < 20; ++i)
            EXPECT_EQ (Vto::PluginInterface::create (&host, folder.GetPath(), "data.vtoz")->getParameter (stopTime), 1);
    };

    std::thread first (scan), second (scan);
    first.join();
    second.join();
}
