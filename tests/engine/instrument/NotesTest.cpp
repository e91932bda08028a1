// That no note hangs and none is lost, whatever happens around it.
#include "Keys.h"
#include "Patches.h"

#include <ctime>

using namespace Vto;
using testing::ElementsAre;
using testing::IsEmpty;

namespace
{
/** A layer to listen to, and beside it one that plays without a sound. */
struct TwoLayers : InstrumentRig
{
    explicit TwoLayers (std::string const& settings = {}, std::string const& description = "{}")
        : InstrumentRig (description)
    {
        load (R"("pitchBendRange":12,"layers":[)" + sineLayer ("Heard", settings) + ","
              + sineLayer ("Silent", settings, R"(,"parameters":[1,0,0,0])") + "]");
    }

    /** Takes the heard layer out, or back in. */
    void rest (std::string const& how, bool on)
    {
        if (how == "solo")
            find ("Silent")->setParameter (Layer::solo, on ? 1 : 0);
        else if (how == "bypass")
            find ("Heard")->setParameter (VtoPlugin::bypass, on ? 0 : 1);
        else
            find<Layer> ("Heard")->isOff = on;

        render (4 * tick);
    }
};

std::string const mainEnvelope = R"(,"mainEnv":"E","mods":[)";
} // namespace

TEST (Notes, ALayerThatRestsStartsNoneButHearsAllElse)
{
    for (std::string const how : { "solo", "bypass", "off" })
    {
        for (std::string const description : { "{}", R"({"exclusiveLayerSolo":false})" })
        {
            SCOPED_TRACE (how + description);
            TwoLayers rig ({}, description);
            rig.send (0xb0, 64, 127);
            rig.send (0xe0, 127, 127);
            rig.press (c);
            rig.render (rig.rate / 4);

            rig.rest (how, true);
            rig.release (c);
            rig.press (d);
            rig.render (tick);
            rig.release (d);
            rig.send (0xb0, 64, 0);
            rig.send (0xe0, 0, 64);
            rig.render (tick);

            rig.rest (how, false);
            EXPECT_EQ (signals::peakOf (rig.render (rig.rate / 4)), 0);

            rig.press (e);
            EXPECT_THAT (rig.heardKeys(), ElementsAre (e));
            rig.release (e);
            EXPECT_THAT (rig.heardKeys(), IsEmpty());
        }
    }
}

TEST (Notes, DoNotClickWhenWhatPlaysThemIsSwitched)
{
    std::pair<char const*, std::function<void (TwoLayers&, bool on)>> const switches[] {
        { "the oscillator",
          [] (TwoLayers& rig, bool on) { rig.find ("HeardOsc")->setParameter (VtoPlugin::bypass, on); } },
        { "the layer", [] (TwoLayers& rig, bool on) { rig.find ("Heard")->setParameter (VtoPlugin::bypass, on); } },
        { "another layer's solo",
          [] (TwoLayers& rig, bool on) { rig.find ("Silent")->setParameter (Layer::solo, on ? 0 : 1); } },
    };

    for (auto const& [what, set] : switches)
    {
        TwoLayers rig;
        rig.press (c);
        float const level = signals::peakOf (rig.render (rig.rate / 2));

        for (int i = 0; i < 20; ++i)
        {
            auto sound = rig.render (1000 + 7 * i);
            set (rig, i % 2 != 0);
            auto const after = rig.render (rig.rate / 10);
            sound.insert (sound.end(), after.begin(), after.end());
            EXPECT_LT (signals::clickIn (sound), 0.05f * level) << what;
            EXPECT_NEAR (std::abs (signals::peakOf (rig.render (rig.rate / 10))), i % 2 != 0 ? level : 0, 0.01f)
                << what;
        }
    }
}

TEST (Notes, AKeyThatWentUpWhileItsLayerRestedIsNotGoneBackTo)
{
    TwoLayers rig (R"("polyphony":1,"exclusiveZone":1)");
    rig.press (c); // and the other layer chokes it
    rig.render (4 * tick);
    rig.rest ("solo", true);
    rig.release (c);
    rig.render (tick);

    rig.find ("Heard")->setParameter (Layer::solo, 1);
    rig.press (d);
    EXPECT_THAT (rig.heardKeys(), ElementsAre (d));
    rig.release (d);
    EXPECT_THAT (rig.heardKeys(), IsEmpty());
}

TEST (Notes, OneThatWaitedInAPlayerOfARestingLayerIsNotPlayedLate)
{
    InstrumentRig rig;
    rig.load (R"("layers":[)" + sineLayer ("L", {}, R"(,"midiPlayers":[)" + stateOf ("@MidiNoteDelay", "Delay") + "]")
              + "]");
    rig.press (c);
    rig.render (tick);
    rig.find ("L")->setParameter (VtoPlugin::bypass, 0);
    rig.render (2 * tick);
    rig.release (c);
    rig.render (rig.rate);
    rig.find ("L")->setParameter (VtoPlugin::bypass, 1);
    EXPECT_EQ (signals::peakOf (rig.render (rig.rate)), 0);
}

TEST (Notes, NoneOutlastsADeactivation)
{
    std::string const arpeggiator = R"("midiPlayers":[)" + stateOf ("@MidiArpeggiator", "A") + "]";

    for (auto const& [ofLayer, ofInstrument] :
         { std::pair<std::string, std::string>(), { "," + arpeggiator, "" }, { "", "," + arpeggiator } })
    {
        SCOPED_TRACE (ofLayer + ofInstrument);
        InstrumentRig rig;
        rig.load (R"("layers":[)" + sineLayer ("L", {}, ofLayer) + "]" + ofInstrument);
        rig.send (0xb2, 64, 127);
        rig.press (c, 2);
        rig.render (rig.rate);
        ASSERT_GT (signals::peakOf (rig.render (rig.rate)), 0.1f);

        rig.instrument.suspend(); // key and pedal go up meanwhile
        rig.find ("L")->setParameter (VtoPlugin::bypass, 0);
        rig.instrument.resume();
        EXPECT_EQ (signals::peakOf (rig.render (rig.rate)), 0);
        rig.find ("L")->setParameter (VtoPlugin::bypass, 1);
        EXPECT_EQ (signals::peakOf (rig.render (rig.rate)), 0);

        rig.press (e, 2);
        rig.render (tick);
        rig.release (e, 2);
        rig.render (rig.rate);
        EXPECT_EQ (signals::peakOf (rig.render (rig.rate)), 0);
    }
}

TEST (Notes, ALegatoLineOverTwoChannelsEndsThoughItsModeChanges)
{
    for (int const changed : { Layer::polyphony, Layer::trueLegato })
    {
        InstrumentRig rig;
        rig.load (R"("layers":[)"
                  + sineLayer ("L", R"("useParametersForPolyAndTrueLegato":true,"polyphony":1,"trueLegato":true)")
                  + "]");
        rig.press (c);
        rig.press (e, 3);
        EXPECT_THAT (rig.heardKeys(), ElementsAre (e));

        auto* layer = rig.find ("L");
        layer->setParameter (changed, 1 - layer->getParameter (changed));
        rig.render (tick);
        rig.release (e, 3);
        rig.release (c);
        EXPECT_THAT (rig.heardKeys(), IsEmpty()) << changed;
    }
}

TEST (Notes, ALegatoLineBeginsAnewWhileItsVoiceIsOnItsWayOut)
{
    std::string const settings = R"("polyphony":1,"trueLegato":true,"exclusiveZone":1)",
                      steals = settings + R"(,"stealRepeatedVoices":true)";

    for (std::string const player : { "", "@MidiChord", "@MidiNoteDelay" })
    {
        InstrumentRig rig;
        std::string const players = player.empty() ? "" : R"(,"midiPlayers":[)" + stateOf (player, "P") + "]";
        rig.load (R"("layers":[)" + sineLayer ("L", steals, players) + "]");
        rig.press (c);
        rig.render (rig.rate / 50);
        rig.press (c);
        rig.render (rig.rate / 2);
        EXPECT_THAT (rig.heardKeys(), ElementsAre (c)) << player;
        rig.release (c);
        rig.render (rig.rate / 2);
        EXPECT_THAT (rig.heardKeys(), IsEmpty()) << player;
    }

    InstrumentRig rig;
    rig.load (R"("layers":[)" + sineLayer ("L", settings) + "," + sineLayer ("Choking", settings) + "]");

    for (auto const& [layer, key] : { std::pair ("L", c), { "Choking", d }, { "L", e } })
    {
        uint8_t bytes[] { 0x90, (uint8_t) key, 100, 0 };
        rig.find (layer)->processMidiEvent (bytes);
        rig.render (tick / 2);
    }

    EXPECT_THAT (rig.heardKeys(), ElementsAre (e));
}

TEST (Notes, AMonophonicLineThatAnotherLayerSilencesStaysSilent)
{
    InstrumentRig rig;
    std::string const settings = R"("polyphony":1,"exclusiveZone":1)";
    rig.load (R"("layers":[)" + sineLayer ("L", settings) + "," + sineLayer ("Choking", settings) + "]");

    for (auto const& [layer, status, key] :
         { std::tuple ("L", 0x90, c), { "L", 0x90, d }, { "Choking", 0x90, e }, { "L", 0x80, d } })
    {
        uint8_t bytes[] { (uint8_t) status, (uint8_t) key, 100, 0 };
        rig.find (layer)->processMidiEvent (bytes);
        rig.render (tick);
    }

    EXPECT_THAT (rig.heardKeys(), ElementsAre (e));
}

TEST (Notes, AVoiceThatALegatoLineHasLeftDoesNotComeBack)
{
    InstrumentRig rig;
    rig.load (R"("layers":[)"
              + sineLayer ("L", R"("useParametersForPolyAndTrueLegato":true,"polyphony":1,"trueLegato":true,
                                   "stealRepeatedVoices":true,"stealVoiceFadeOutTimeMs":300)")
              + "]");

    for (int const key : { c, d, d })
        rig.press (key);

    rig.release (d);
    rig.render (tick);
    rig.find ("L")->setParameter (Layer::trueLegato, 0);
    rig.render (tick);
    rig.press (e);
    rig.render (rig.rate);
    rig.release (e);
    rig.release (c);
    EXPECT_THAT (rig.heardKeys(), IsEmpty());

    rig.press (c);
    rig.render (tick);
    rig.press (d);

    for (int const key : { c, d }) // the first while the line is legato, and its voice on its way out
    {
        rig.find ("L")->setParameter (Layer::trueLegato, key == c ? 1 : 0);
        rig.render (tick);
        rig.release (key);
    }

    EXPECT_THAT (rig.heardKeys(), IsEmpty());
}

TEST (Notes, AChordAtThePolyphonyLimitFollowsAnotherWhole)
{
    for (std::string const description : { "{}", R"({"maxPolyphony":4,"voiceManagerPolyphonyScaling":1})" })
    {
        InstrumentRig rig (description);
        rig.load (R"("layers":[)" + sineLayer ("L", R"("polyphony":4)") + "]");
        std::vector<int> const first { c, d, e, f }, second { 67, 69, 71, 72 };

        for (int const key : first)
            rig.press (key);

        rig.render (rig.rate / 4);

        for (int const key : first)
            rig.release (key);

        for (int const key : second)
            rig.press (key);

        EXPECT_EQ (rig.heardKeys (second), second) << description;
    }
}

TEST (Notes, AMonophonicLineGoesBackThroughAllHeldKeysHoweverFewVoicesItHas)
{
    for (int const voices : { 1, 2, 4 })
    {
        for (int const frames : { 0, 4 * tick }) // from key to key
        {
            SCOPED_TRACE (testing::Message() << voices << " voices, " << frames << " frames");
            InstrumentRig rig (fmt::format (R"({{"maxPolyphony":1,"voiceManagerPolyphonyScaling":{}}})", voices));
            rig.load (R"("layers":[)" + sineLayer ("L", R"("polyphony":1)") + "]");

            for (int key = c; key < c + 7; ++key)
            {
                rig.press (key);
                rig.render (frames);
            }

            rig.release (c + 2);

            for (int const key : { c + 6, c + 5, c + 4, c + 3, c + 1, int (c) })
            {
                rig.render (rig.rate / 10);
                EXPECT_NEAR (rig.heardKey(), key, 0.1);
                rig.release (key);
            }

            EXPECT_THAT (rig.heardKeys(), IsEmpty());
        }
    }
}

TEST (Notes, AHeldOneComesBackTheSameHoweverBlocksAreCut)
{
    auto const play = [] (int blockSize)
    {
        InstrumentRig rig;
        rig.load (R"("layers":[)" + sineLayer ("L", R"("polyphony":1)") + "]");
        rig.press (c);
        rig.render (100 * tick);
        rig.press (d);

        for (int done = 0; done < 8 * tick; done += blockSize)
            rig.render (blockSize);

        rig.release (d);
        return rig.render (2 * tick);
    };

    EXPECT_EQ (play (tick / 8), play (8 * tick));
}

TEST (Notes, TheMainEnvelopeGlidesFromZeroHoweverBlocksCutIt)
{
    for (float const attack : { 0.1f, 0.0f })
    {
        auto const envelope =
            stateOf ("@ADSR", "E", fmt::format (R"(,"parameters":[1,0,0,1,0,0,0,{}]{})", attack, perVoice));
        auto const play = [&] (int framesBefore, std::vector<int> const& blocks)
        {
            InstrumentRig rig;
            rig.load (R"("layers":[)" + sineLayer ("L", {}, mainEnvelope + envelope + "]") + "]");
            rig.render (framesBefore);
            rig.press (84);

            InstrumentRig::Samples all;

            for (size_t block = 0; all.size() < rig.rate / 10; ++block)
            {
                auto const& samples = rig.render (blocks[block % blocks.size()]);
                all.insert (all.end(), samples.begin(), samples.end());
            }

            all.resize (rig.rate / 10);
            return all;
        };

        for (int const framesBefore : { 0, 100, tick - 1 }) // the last leaves a single frame before the tick
        {
            auto const whole = play (framesBefore, { InstrumentRig::rate / 10 });

            for (int i = 0; i < tick; ++i)
                ASSERT_LE (std::abs (whole[(size_t) i]), (float) (i + 1) / tick) << framesBefore;

            for (auto const& blocks : { std::vector<int> { 1 }, { 448 }, { 1, 500, 77 } })
                EXPECT_LT (signals::peakOf (signals::difference (play (framesBefore, blocks), whole)), 1e-6f)
                    << framesBefore << testing::PrintToString (blocks);
        }
    }
}

TEST (Notes, EndWithTheirKeyWhicheverTypeIsTheMainEnvelope)
{
    for (std::string const type : { "@ADSR", "@ADSRxt", "@Ramp", "@FlipFlop", "lSTEP", "lMAC" })
    {
        InstrumentRig rig;
        rig.load (R"("layers":[)" + sineLayer ("L", {}, mainEnvelope + stateOf (type, "E", perVoice) + "]") + "]");
        rig.press (c);
        rig.render (rig.rate / 2);
        rig.release (c);

        for (int second = 0; second < 3; ++second)
            rig.render (rig.rate);

        EXPECT_FALSE (rig.find<Layer> ("L")->hasActiveVoices()) << type;
    }
}

TEST (Notes, EndThoughAPlayerWasAddedThatMovesTheirKeys)
{
    for (bool const inLayer : { false, true })
    {
        for (bool const isSecond : { false, true })
        {
            InstrumentRig rig;
            rig.load (R"("layers":[)" + sineLayer ("L") + "]");
            auto& layer = *rig.find<Layer> ("L");
            rig.press (c);
            rig.render (rig.rate / 10);

            auto const add = [&] (std::string const& type) -> VtoPlugin* {
                return inLayer ? layer.addTo (layer.midiPlayers, type)
                               : rig.instrument.addTo (rig.instrument.midiPlayers, type);
            };

            if (isSecond)
                add ("@MidiVelocityScaler");

            add ("@MidiTransposer")->setParameter (VtoMidiPlayer::firstOwnParameter, 1);
            rig.release (c);
            EXPECT_THAT (rig.heardKeys(), IsEmpty()) << inLayer << isSecond;
        }
    }
}

TEST (Notes, AreHeldByAPedalThatWentDownBeforeTheirLayerCame)
{
    std::string const patch = R"("layers":[)" + sineLayer ("L") + "]";

    for (std::string const coming : { "clone", "program", "patch" })
    {
        InstrumentRig rig;
        rig.load (patch);
        rig.send (0xb0, 64, 127);
        rig.render (tick);

        if (coming == "clone")
        {
            rig.find ("L")->clone();
            rig.instrument.deletePlugin ("L");
        }
        else if (coming == "program")
        {
            picojson::value program { picojson::object() };
            rig.find ("L")->getProgramState (program, false);
            rig.find ("L")->setProgramState (program, false);
        }
        else
        {
            rig.load (patch);
        }

        rig.press (c);
        rig.render (rig.rate / 4);
        rig.release (c);
        EXPECT_THAT (rig.heardKeys(), ElementsAre (c)) << coming;
        rig.send (0xb0, 64, 0);
        EXPECT_THAT (rig.heardKeys(), IsEmpty()) << coming;
    }
}

TEST (Notes, AHeldOneComesBackHoweverShortTheNextWas)
{
    for (std::string const settings : { "", R"(,"fastVoiceStealing":true)" })
    {
        for (int const frames : { 0, 1, 100, 150, 200 })
        {
            InstrumentRig rig;
            rig.load (R"("layers":[)" + sineLayer ("L", R"("polyphony":1)" + settings) + "]");
            rig.press (c);
            rig.render (rig.rate / 4);
            rig.press (d);
            rig.send (0x80, d, 64, frames);
            EXPECT_THAT (rig.heardKeys(), ElementsAre (c)) << settings << frames;
        }
    }
}

TEST (Notes, SoundThoughAPatchOfParametersComesBeforeTheirFirstPiece)
{
    auto const parameters = InstrumentRig::json (R"({"path":"@VtoInstrument","params":[]})");

    for (int pause = tick / 2; pause < 6 * tick; pause += tick / 2) // one of them ends as the layer comes to rest
    {
        InstrumentRig rig;
        rig.load (R"("layers":[)" + sineLayer ("L") + "]");
        rig.press (c);
        rig.render (tick);
        rig.release (c);
        rig.render (pause);
        rig.press (d);
        rig.render (0);
        rig.instrument.setState (parameters);
        EXPECT_THAT (rig.heardKeys(), ElementsAre (d)) << pause;
    }
}

TEST (Notes, EndThoughPlayersComeAndGoWhileTheyWaitInAnother)
{
    auto const transposer = stateOf ("@MidiTransposer", "T", R"(,"parameters":[1,0,0,0,0,0.6])");
    auto const chord = stateOf ("@MidiChord", "C", R"(,"parameters":[1,0,0,0,0,0.2])"); // the first comes 100 ms late

    for (std::string const changed : { "T", "C" })
    {
        for (bool const isRemoved : { false, true })
        {
            for (bool const hasPlayed : { false, true })
            {
                InstrumentRig rig;
                rig.load (R"("layers":[)" + sineLayer ("L", {}, R"(,"midiPlayers":[)" + chord + "]")
                          + R"(],"midiPlayers":[)" + transposer + "]");
                rig.press (c);
                rig.render (hasPlayed ? rig.rate / 5 : tick);
                isRemoved ? rig.instrument.deletePlugin (changed) : (void) rig.find (changed)->clone();
                rig.render (rig.rate / 5);
                rig.release (c);
                rig.render (rig.rate);
                EXPECT_FALSE (rig.find<Layer> ("L")->hasActiveVoices()) << changed << isRemoved << hasPlayed;
            }
        }
    }
}

TEST (Notes, TheEchoesOfALayerOutliveItsNotesAndNothingOldReturns)
{
    auto const load = [] (InstrumentRig& rig, int milliseconds)
    {
        auto const delay = stateOf ("@Delay", "Echo",
                                    fmt::format (R"(,"parameters":[1,0,0,0.5,0,1,1],"processingLevel":1,
                                                     "pluginSettings":{{"maxDelayTime":{}}})",
                                                 milliseconds));
        rig.load (R"("layers":[)" + sineLayer ("L", {}, R"(,"fxs":[)" + delay + "]") + "]");
        rig.press (c);
        rig.render (rig.rate / 10);
        rig.release (c);
        rig.render (rig.rate);
    };

    InstrumentRig rig;
    auto const loudestIn = [&rig] (float seconds)
    { return signals::peakOf (rig.render ((int) (seconds * (float) rig.rate))); };

    load (rig, 4000);
    EXPECT_EQ (loudestIn (2), 0);
    EXPECT_GT (loudestIn (1.5f), 0.1f);
    EXPECT_LT (loudestIn (2), 1e-6f);
    EXPECT_GT (loudestIn (2), 0.05f);

    rig.find ("L")->setParameter (VtoPlugin::bypass, 0);
    rig.render (tick);
    rig.find ("L")->setParameter (VtoPlugin::bypass, 1);
    EXPECT_EQ (loudestIn (10), 0);

    load (rig, 40000);
    loudestIn (35);
    EXPECT_FALSE (rig.find<Layer> ("L")->active);
    rig.press (d);
    rig.render (rig.rate / 10);
    rig.release (d);
    rig.render (rig.rate / 10);
    EXPECT_EQ (loudestIn (30), 0);
}

TEST (Notes, PedalsAndWheelsMovedDuringAHoldStandWhereThePlayerHasThem)
{
    InstrumentRig rig;
    rig.load (R"("pitchBendRange":12,"layers":[)" + sineLayer ("L") + "]");
    rig.send (0xb0, 64, 127);
    rig.press (c);
    rig.render (tick);

    {
        RenderHold const hold (&rig.instrument);
        rig.release (c);
        rig.send (0xb0, 64, 0);
        rig.send (0xb0, 64, 127);
        rig.send (0xe0, 127, 127);
        rig.render (tick);
    }

    EXPECT_THAT (rig.heardKeys(), IsEmpty());
    rig.press (e);
    rig.render (rig.rate / 4);
    rig.release (e);
    EXPECT_NEAR (rig.heardKey(), e + 12, 0.01);
}

TEST (Notes, OfEveryLayerHearWhatTheInstrumentsModulatorsPassOn)
{
    InstrumentRig rig (R"({"maxPolyphony":1,"voiceManagerPolyphonyScaling":1})");
    std::string const scaler = stateOf ("@MidiVelocityScaler", "S");
    rig.load (R"("layers":[)" + sineLayer ("A") + "," + sineLayer ("B") + R"(],"midiPlayers":[)" + scaler
              + R"(],"mods":[)"
              + stateOf ("nQMod", "Q",
                         R"(,"qmodSourcePlugin":"S","links":[)" + linkTo ("AOsc", VtoOsc::level) + ","
                             + linkTo ("BOsc", VtoOsc::level) + "]" + perVoice)
              + "]");
    rig.press (c);
    rig.render (tick);
    EXPECT_EQ (rig.find ("Q")->voices.read()->getNumActiveVoices(), 2u);
}

TEST (Notes, EachHasItsOwnValueOfTheInstrumentsModulators)
{
    InstrumentRig rig (R"({"maxPolyphony":2,"voiceManagerPolyphonyScaling":2})");
    std::string layers, links;

    for (std::string const uid : { "A", "B", "C" })
    {
        layers += (layers.empty() ? "" : ",") + sineLayer (uid, R"("polyphony":2)");
        links += (links.empty() ? "" : ",") + linkTo (uid + "Osc", VtoOsc::level);
    }

    rig.load (R"("layers":[)" + layers + R"(],"mods":[)"
              + stateOf ("nVel", "V", R"(,"links":[)" + links + "]" + perVoice) + "]");

    auto const levelOf = [&rig] (int key) { return rig.amplitudeAt (rig.hzOfKey ((float) key)); };
    auto const numVoices = [&rig] { return rig.find ("V")->voices.read()->getNumActiveVoices(); };

    for (int phrase = 0; phrase < 10; ++phrase)
    {
        rig.send (0x90, c, 127);
        rig.send (0x90, 67, 32);
        rig.render (rig.rate / 50);
        rig.render (rig.rate / 4);
        EXPECT_NEAR (levelOf (67) / levelOf (c), 32.0 / 127, 0.01) << phrase;
        EXPECT_EQ (numVoices(), 6u);

        rig.release (c);
        rig.release (67);
        rig.render (rig.rate / 10);
        EXPECT_EQ (numVoices(), 0u);
    }
}

TEST (Notes, StartAnewAtOnceHoweverMuchTheirDelaysHold)
{
    for (auto const& [type, lineLength] : { std::pair<std::string, std::string> { "@Slowdown", "maxLengthSeconds\":5" },
                                            { "@DualDelay", "delayDezipperTime\":0" },
                                            { "@TapeStop", "maxDelayTime\":5000" } })
    {
        auto const delay =
            stateOf (type, "D", R"(,"parameters":[1,0,0,1],"pluginSettings":{")" + lineLength + "}" + perVoice);

        // Answers the least processor time that a chord takes to begin after one of that length.
        auto const play = [&, &type = type] (float seconds)
        {
            InstrumentRig rig (R"({"maxPolyphony":8,"voiceManagerPolyphonyScaling":1})");
            rig.load (R"("layers":[)" + sineLayer ("L", R"("polyphony":8)", R"(,"fxs":[)" + delay + "]") + "]");

            InstrumentRig::Samples first;
            auto fastest = std::numeric_limits<std::clock_t>::max();

            for (int chord = 0; chord < 9; ++chord)
            {
                for (int key = c; key < c + 8; ++key)
                    rig.press (key);

                auto const before = std::clock();
                rig.render (tick);

                if (chord > 0)
                    fastest = std::min (fastest, std::clock() - before);

                auto const& sound = rig.render ((int) (seconds * rig.rate) / tick * tick);
                first = first.empty() ? sound : first;
                EXPECT_EQ (signals::peakOf (signals::difference (sound, first)), 0) << type << chord;

                for (int key = c; key < c + 8; ++key)
                    rig.release (key);

                rig.render (10 * tick);
            }

            return fastest;
        };

        EXPECT_LT (play (5), 4 * play (0.01f)) << type;
    }
}
