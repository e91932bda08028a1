// From the host's parameters to the plug-ins and back.

#include "Product.h"

#include <thread>

using namespace testing;
using Routing = Product;

TEST_F (Routing, AMappingShapesValueAndText)
{
    open (R"([{"m":{"t":"Tape","p":6,"l":0.25,"h":0.75,"x1":0.5},"u":"!"},
              {"m":{"t":"Gain","p":3},"cd":["Off","Low","High"],"d":0.3,"st":3},
              {"n":"Unmapped"}])");

    plugin->setParameter (0, 0.75f);
    plugin->setParameter (0, NAN);
    EXPECT_EQ (member ("Tape").getParameter (6), 0.5f);
    EXPECT_EQ (plugin->getParameterText (0, -1), "260 ms!");
    EXPECT_EQ (plugin->getParameterText (0, 1), "380 ms!");
    EXPECT_EQ (plugin->getParameterDefault (0), 1);

    member ("Tape").setParameter (6, 0.375f);
    engine().hub().stateApplied.fire();
    EXPECT_EQ (plugin->getParameter (0), 0.625f);

    for (auto [value, text] : { std::pair (0.5f, "Low"), { 0.75f, "High" }, { 37.0f, "High" }, { -5.0f, "Off" } })
        EXPECT_EQ (plugin->getParameterText (1, value), text);

    EXPECT_EQ (plugin->getParameterDefault (1), 0.3f);
    EXPECT_EQ (plugin->getParameterNumSteps (1), 3);
    EXPECT_FLOAT_EQ (plugin->getParameterValueFromText (1, "12.5"), 0.125f);

    for (auto [text, value] : { std::pair ("150", 1.0f), { "-20", 0.0f }, { "abc", 0.0f }, { "25.9 %", 0.25f } })
        EXPECT_FLOAT_EQ (plugin->getParameterValueFromText (2, text), value);
}

TEST_F (Routing, AValueSplitOverTwoTargetsComesBackAsItWas)
{
    for (auto const* form : { "", R"("savePresetsAsParameters":true,)" })
    {
        open (R"([{"m":[{"t":"Tape","p":6,"x2":0.5},{"t":"Gain","p":3,"x1":0.5}]}])", form);
        plugin->setParameter (0, 0.75f);
        auto const saved = save();

        for (auto const before : { 0.0f, 0.75f })
        {
            plugin->setParameter (0, before);
            restore (saved);
            EXPECT_EQ (plugin->getParameter (0), 0.75f) << form;
            EXPECT_EQ (member ("Tape").getParameter (6), 1) << form;
            EXPECT_EQ (member ("Gain").getParameter (3), 0.5f) << form;
        }
    }
}

TEST_F (Routing, AChoiceIsTypedByItsName)
{
    open (R"([{"m":{"t":"Tape","p":5},"fl":1},{"m":{"t":"Gain","p":3},"cd":["Off","Low","High"]}])");

    EXPECT_EQ (plugin->getParameterValueFromText (0, "ON"), 1);
    EXPECT_EQ (plugin->getParameterValueFromText (1, "Low"), 0.5f);
}

TEST_F (Routing, TheVolumeIsTypedLikeEveryOtherParameter)
{
    open();
    auto const half = plugin->getParameterText (volume, 0.5f);

    for (auto [typed, shown] : { std::pair ("-1,5", "-1.5 dB"), { "- 6 dB", "-6.0 dB" }, { "50 %", half.c_str() } })
    {
        plugin->setParameter (volume, 0.5f);
        EXPECT_EQ (plugin->getParameterText (volume, plugin->getParameterValueFromText (volume, typed)), shown)
            << typed;
    }
}

TEST_F (Routing, MacrosAndReappliedListsMayLeadInACircle)
{
    open (R"([{"id":"macro","M":["stop","start","circle"]},{"id":"circle","M":["circle","macro"]},
              {"id":"stop","m":{"t":"Tape","p":6},"pa":[2,0,99]},{"id":"start","m":{"t":"Tape","p":7}}])");

    EXPECT_EQ (plugin->getParameter (0), 1);

    plugin->beginEdit (0);
    plugin->setParameter (0, 0.5f);
    plugin->endEdit (0);

    for (int const index : { 0, 1, 2, 3 })
        EXPECT_EQ (plugin->getParameter (index), 0.5f);

    EXPECT_EQ (member ("Tape").getParameter (6), 0.5f);
    EXPECT_EQ (plugin->getParameterText (0, -1), "260 ms");
    EXPECT_EQ (plugin->getParameterText (1, -1), "");
    EXPECT_EQ (plugin->getParameterDefault (1), 0);
}

TEST_F (Routing, ALinkMappingDrivesAFieldOfTheLink)
{
    open (R"([{"m":{"t":"Lfo","ml":0,"p":4}},{"m":{"t":"Lfo","ml":7,"p":0}},{"m":{"t":"Gain","ml":0,"p":1}}])");

    for (int const index : { 0, 1, 2 })
        plugin->setParameter (index, 0.5f);

    EXPECT_EQ (static_cast<Vto::VtoModulator&> (member ("Lfo")).links.getMode (0), 3);
    EXPECT_EQ (plugin->getParameterText (0, -1), "Reverse Scaled");
    EXPECT_EQ (plugin->getParameterText (1, 0.6f), "ON");
    EXPECT_EQ (plugin->getParameterText (2, 0.53f), "53 %");

    engine().router.refreshValues();
    EXPECT_FLOAT_EQ (plugin->getParameter (0), 0.6f);
    EXPECT_EQ (plugin->getParameter (1) + plugin->getParameter (2), 0);
}

TEST_F (Routing, ARelationTellsTheHostAfterItsDelay)
{
    open (R"({"p":[{"id":"a"},{"id":"b","m":{"t":"Tape","p":6}},{"id":"c"}],
              "pr":[{"src":"a","dst":"b","mode":257,"delay":2},{"src":"a","dst":"c","full":true,"endEdit":true}]})");

    levelAfter (controlPeriod); // the first block after a load has a tick more
    member ("Tape").setParameter (6, 0.25f);
    plugin->setParameter (0, 1);
    levelAfter (2 * controlPeriod);
    EXPECT_THAT (host.automated, IsEmpty());

    levelAfter (controlPeriod);
    EXPECT_THAT (host.automated, ElementsAre (Pair (1, 0.25f)));

    plugin->endEdit (0);
    levelAfter (9 * controlPeriod);
    EXPECT_THAT (host.automated, ElementsAre (Pair (1, 0.25f), Pair (2, 0)));
}

TEST_F (Routing, ATriggerFallsBackAfterATick)
{
    open (R"([{"m":{"t":"Tape","p":5},"fl":1,"tr":true}])");

    plugin->setParameter (0, 1);
    plugin->idle();
    EXPECT_EQ (plugin->getParameter (0), 1);

    for (int i = 0; i < 2; ++i)
    {
        levelAfter (controlPeriod);
        plugin->idle();
    }

    EXPECT_EQ (plugin->getParameter (0) + member ("Tape").getParameter (5), 0);
    EXPECT_THAT (host.automated, ElementsAre (Pair (0, 0)));
}

TEST_F (Routing, TheHostHearsOfASwitchThatAPluginPutsOutUnlessItsAutomationHoldsIt)
{
    for (int const blocks : { 1, 5 })
    {
        open (R"([{"m":{"t":"Gain","p":5}},{"m":{"t":"Tape","p":12},"fl":1}])");

        for (int i = 0; i < blocks; ++i)
        {
            plugin->automate (1, 1, 0); // a fast forward of the live signal
            levelAfter (controlPeriod);
        }

        levelAfter (controlPeriod);
        std::this_thread::sleep_for (std::chrono::milliseconds (110));
        plugin->idle();

        bool const isHeld = blocks > 1;
        EXPECT_EQ (plugin->getParameter (1), isHeld);
        EXPECT_EQ (member ("Tape").getParameter (12), 0);
        EXPECT_EQ (host.automated.size(), isHeld ? 0u : 1u);

        for (int i = 0; i < 300; ++i) // the lane is gone
            levelAfter (controlPeriod);

        plugin->idle();
        EXPECT_EQ (plugin->getParameter (1), 0);
        EXPECT_EQ (host.automated.size(), 1);
        host.automated.clear();
    }
}

TEST_F (Routing, ASongBeginsWithTheStopThatItsAutomationHoldsAlsoWhereAFastForwardHasEndedIt)
{
    open (R"([{"m":{"t":"Tape","p":5}},{"m":{"t":"Tape","p":12}}])");
    auto const play = [&]
    {
        float level = 0;
        for (int frames = 0; frames < 48000; frames += 512)
        {
            plugin->automate (0, 1, 0);
            level = levelAfter (512);
        }
        return level;
    };

    EXPECT_EQ (play(), 0);
    plugin->setParameter (1, 1);
    EXPECT_EQ (play(), 0.5f);

    std::this_thread::sleep_for (std::chrono::milliseconds (110));
    plugin->idle();
    EXPECT_EQ (play(), 0.5f);

    host.playing = true;
    EXPECT_EQ (play(), 0);
}

// As Qtractor does in an export.
TEST_F (Routing, ASongBeginsWithASwitchOfTheTapeAlsoWhereTheHostMovesItABlockLate)
{
    write ("presets/Init.vtop", R"({"path":"@VtoInstrument","uid":"Instrument","parameters":[1.0],"fxs":{"a":[
        {"path":"@TapeStop","uid":"Tape","pluginSettings":{"clearOnTransportStop":true}}]}})");
    open (R"([{"m":{"t":"Tape","p":5}},{"m":{"t":"Tape","p":9}},{"m":{"t":"Tape","p":12}}])");

    auto const beginSong = [&] (int parameter, float before)
    {
        host.playing = false;
        plugin->setParameter (parameter, before);
        levelAfter (512);
        host.playing = true;
    };

    struct Case
    {
        int parameter;
        float late, level;
    };
    for (auto const& c : { Case { 0, 1, 0 }, { 0, 0, 0.5f }, { 1, 1, 0.5f }, { 2, 1, 0.5f } })
    {
        beginSong (c.parameter, 1 - c.late);
        levelAfter (2048);
        plugin->automate (c.parameter, c.late, 0);
        levelAfter (256); // a fade

        for (int i = 0; i < 8; ++i)
            EXPECT_EQ (levelAfter (512), c.level) << c.parameter << " " << c.late;

        plugin->setParameter (c.parameter, 0);
    }

    beginSong (0, 0);
    levelAfter (2560);
    plugin->automate (0, 1, 0);
    EXPECT_GT (levelAfter (512), 0.4f); // a brake
}

TEST_F (Routing, TheHostHearsOfWhatAPluginHasLearnedOrPlayedToItsEnd)
{
    open (R"([{"m":{"t":"Song","p":5}},{"m":{"t":"Wheel","p":10}},{"m":{"t":"Wheel","p":11}}])");
    auto& instrument = *engine().instrument;
    instrument.addTo (instrument.midiPlayers, "@MidiSequencer", "Song");
    instrument.addTo (instrument.modulators, "nCC", "Wheel");

    for (int const index : { 0, 2 }) // to play, which takes no time without a song, and to learn
        plugin->setParameter (index, 1);

    levelAfter (controlPeriod);
    uint8_t const wheel[] { 0xb0, 20, 64 };
    plugin->addMidiEvent (wheel, 3, 0);
    levelAfter (2 * controlPeriod);
    plugin->idle();

    EXPECT_EQ (plugin->getParameter (0), 0);
    EXPECT_EQ (plugin->getParameterText (1, -1), "020");
    EXPECT_EQ (plugin->getParameter (2), 0);
    EXPECT_EQ (host.automated.size(), 3);
}

TEST_F (Routing, TargetsAreFollowedAsTheyGoAndCome)
{
    open();
    auto& instrument = *engine().instrument;

    instrument.deletePlugin ("Tape");
    plugin->setParameter (stopTime, 0.25f);
    EXPECT_EQ (plugin->getParameterText (stopTime, -1), "");

    instrument.addTo (instrument.effects, "@TapeStop", "Tape");
    plugin->setParameter (stopTime, 0.5f);
    member ("Tape").changeUid ("Other");
    plugin->setParameter (stopTime, 0.75f);
    EXPECT_EQ (member ("Other").getParameter (6), 0.5f);
}

using RoutingThreads = Product;

TEST_F (RoutingThreads, AValueThatMeetsALoadArrivesAfterIt)
{
    open();

    {
        Vto::RenderHold const hold (engine().instrument);
        std::thread ([&] { plugin->setParameter (stopTime, 0.25f); }).join();
        EXPECT_EQ (member ("Tape").getParameter (6), 1);
        restore (patch);
    }

    EXPECT_EQ (plugin->getParameter (stopTime), 0.25f);
    levelAfter (controlPeriod);
    EXPECT_EQ (member ("Tape").getParameter (6), 0.25f);
}
