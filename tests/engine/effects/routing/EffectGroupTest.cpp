#include "engine/effects/routing/EffectGroup.h"

#include "engine/instrument/Patches.h"

using namespace Vto;

namespace
{
struct OneGroup : InstrumentRig
{
    explicit OneGroup (std::string const& state, std::string const& more = {}) : InstrumentRig (effectProduct)
    {
        load (R"("fxs":[)" + state + "]" + more);
        chain = find<ParallelEffectChain> ("Group");
    }

    ParallelEffectChain* chain;
};

/** Adds its input to a bus, as sends do. */
struct Send : VtoEffect
{
    using VtoEffect::VtoEffect;

    struct Voice : VtoVoice
    {
        using VtoVoice::VtoVoice;

        bool process (float** in, float**, int offset, int frames) override
        {
            for (int i = 0; i < frames; ++i)
                static_cast<Send*> (getPlugin())->bus->inputs.channels[0][pieceFrame + i] += in[0][offset + i];

            return true;
        }
    };

    Ostrak::IVoiceManager* createVoiceManager() override { return makeVoices<Voice> (this); }
    EffectsBus* bus = nullptr;
};
} // namespace

TEST (EffectGroup, RoutesItsEffectsAsTheModeSays)
{
    auto const two = gain ("A", 0.5f) + "," + gain ("B", 0.25f), three = two + "," + gain ("C", 1);

    // "Dry/Wet", "unused", "Mode", "Feedback1", its mix, "Feedback2", its mix, "FX Mix", "Silent Out"
    const std::tuple<std::string, char const*, float> cases[] {
        { "", "1,0,0", 1 },
        { three, "1,0,0.16", 1.75f },
        { two, "1,0,1", 0.125f },
        { two, "0.5,0,1", 0.5625f },
        { two, "1,0,0.17,0.5,0,0.5,0,0.5", 0.375f },
        { two, "1,0,0.5,0.5,0,0.5,0,1", 0.125f },
        { two, "1,0,0.17,0,0,0.5,0,0", 1.0f / 3 }, // a = (1 - a) / 2
        { two, "1,0,0.5,1,1,0.5,0,1", 1.0f / 7 },  // b = (1 + b) / 8
        { three, "0.75,0,0.5", 0.25f },
        { two, "1,0,0,0,0,0,1,0.5,1", 1 },
        { "", "1,0,0,0,0,0,1,0.5,1", 0 },
    };

    for (auto const& [effects, parameters, expected] : cases)
    {
        OneGroup rig (group ("Group", effects, "", fmt::format (R"(,"parameters":[1,0,0,{}])", parameters)));
        EXPECT_NEAR (rig.settled (1), expected, 1e-4) << parameters;
    }
}

TEST (EffectGroup, ComesBackFromABypassAsItsEffectsAreSetByThen)
{
    OneGroup rig (group ("Group", gain ("G", 1)));
    rig.chain->setBypassed (true);
    rig.settled (0.5f);
    rig.find ("G")->setParameter (gainParameter, 0);
    rig.chain->setBypassed (false);
    EXPECT_NEAR (rig.render (rig.rate / 40, 0.5f).back(), 0, 1e-4); // the bypass itself fades for 20 ms
}

TEST (EffectGroup, WakesWithItsLayerAsItsEffectsAreSetByThen)
{
    InstrumentRig rig;
    rig.load (R"("layers":[)" + sineLayer ("L", "", R"(,"fxs":[)" + group ("Group", gain ("G", 1)) + "]") + "]");
    rig.render (rig.rate);
    rig.find ("G")->setParameter (gainParameter, 0);
    rig.press (60);
    EXPECT_EQ (signals::peakOf (rig.render (rig.rate / 10)), 0);
}

TEST (EffectGroup, AnEffectSwitchesWithoutAClickWhereverItStands)
{
    auto const parameters = [] (char const* values) { return fmt::format (R"(,"parameters":[1,0,0,{}])", values); };
    auto const it = gain ("It", 0), other = gain ("Other", 0.5f);

    // The level with it, and without.
    const std::tuple<std::string, float, float> cases[] {
        { it, 0, 1 },
        { group ("It", gain ("G", 0)), 0, 1 },
        { group ("Outer", group ("It", gain ("G", 0))), 0, 1 },
        { group ("Group", it + "," + other), 0.5f, 0.5f },
        { group ("Group", it + "," + other, "", parameters ("1,0,1")), 0, 0.5f },
        { group ("Group", gain ("It", 0.5f) + "," + gain ("Off", 0, R"(,"parameters":[0])")), 0.5f, 1 },
        { group ("Group", gain ("It", 0.5f) + "," + other, "", parameters ("1,0,0.17,0.5,0,0.5,0,1")), 0.5f, 0.5f },
        { group ("Group", it, "", parameters ("1,0,0,0,0,0,0,0,1")), 1, 0 },
        { stateOf ("@Crossover2", "X", fmt::format (R"(,"low":{},"hi":{})", group ("L", it), group ("H", ""))), 0, 1 },
        { stateOf ("@Crossover2", "X",
                   fmt::format (R"(,"low":{},"hi":{})", group ("It", gain ("G", 0)), group ("H", ""))),
          0, 1 },
    };

    for (auto const& [effects, with, without] : cases)
    {
        OneGroup rig (effects);
        rig.settled (1);

        for (bool const on : { false, true })
        {
            rig.find ("It")->setParameter (VtoPlugin::bypass, on ? 1.0f : 0.0f);
            auto const sound = rig.render (rig.rate / 10, 1);
            EXPECT_LT (signals::clickIn (sound), 1e-3) << effects << on;
            EXPECT_NEAR (sound.back(), on ? with : without, 1e-4) << effects;
        }
    }
}

TEST (EffectGroup, IsMixedInAndMutedWithoutAClick)
{
    std::tuple<std::string, int, float, float> const cases[] {
        { gain ("G", 0), VtoEffect::dryWet, 0, 1 },
        { gain ("G", 0.5f), ParallelEffectChain::silentOut, 1, 0 },
        { "", ParallelEffectChain::silentOut, 1, 0 },
    };

    for (auto const& [effects, knob, value, expected] : cases)
    {
        OneGroup rig (group ("Group", effects, "", R"(,"pluginSettings":{"silentMutesOutput":true})"));
        rig.settled (1);
        rig.chain->setParameter (knob, value);
        auto const sound = rig.render (rig.rate / 10, 1);
        EXPECT_LT (signals::clickIn (sound), 0.05) << effects << knob;
        EXPECT_NEAR (sound.back(), expected, 1e-4) << effects << knob;
    }
}

TEST (EffectGroup, LinksFromInsideAndOutsideSurviveEditsOfANestedGroup)
{
    auto const link = linkTo ("G", gainParameter);
    OneGroup rig (group ("Group", group ("Inner", gain ("G", 1)), constant ("Inside", 0.5f, link)),
                  R"(,"mods":[)" + constant ("Outside", 0.5f, link) + "]");
    EXPECT_NEAR (rig.settled (1), 0.25, 1e-4);

    auto* inner = rig.find<ParallelEffectChain> ("Inner");
    auto* added = inner->addEffect ("@Gain", "");
    EXPECT_NEAR (rig.settled (1), 1.25, 1e-4);

    added->clone();
    EXPECT_NEAR (rig.settled (1), 2.25, 1e-4);

    rig.instrument.deletePlugin (added->getUid());
    EXPECT_NEAR (rig.settled (1), 1.25, 1e-4);

    rig.instrument.deletePlugin ("Inner");
    EXPECT_EQ (rig.find ("G"), nullptr);
    EXPECT_EQ (rig.find<VtoModulator> ("Outside")->links.size(), 0u);
    EXPECT_EQ (rig.instrument.linkPool.getInUse(), 0u);
}

TEST (EffectGroup, APresetGetsUidsOfItsOwnAndMayLeaveDryWetAlone)
{
    OneGroup rig (
        group ("Group", "", "", R"(,"parameters":[1,0,0,0.5],"pluginSettings":{"preserveDryWetStatus":true})"));
    rig.chain->setProgramStateFromText (group (
        "Saved", gain ("G", 1), constant ("M", 0.5f, linkTo ("G", gainParameter)), R"(,"parameters":[1,0,0,1])"));

    EXPECT_NE (rig.find ("Group_G"), nullptr);
    EXPECT_TRUE (rig.chain->groupSettings.preserveDryWetStatus);
    EXPECT_NEAR (rig.settled (1), 0.75, 1e-4);
}

TEST (EffectGroup, PlaysInsideAnOscillatorWhoseProgramIsLoaded)
{
    auto const hosted = group ("Group", gain ("G", 1), constant ("Half", 0.5f, linkTo ("G", gainParameter)));
    InstrumentRig rig;
    rig.load (R"("layers":[)"
              + stateOf ("@VtoLayer", "Layer",
                         R"(,"oscs":[)" + stateOf ("@4SINE", "Osc", R"(,"customFeedbackPlugin":)" + hosted) + "]")
              + "]");

    auto const levelOfNote = [&rig]
    {
        rig.settled (0); // after the fades of the press or the load
        rig.settled (0);
        return rig.amplitudeAt (440);
    };

    rig.press (69);
    double const level = levelOfNote();
    EXPECT_GT (level, 0.05);

    auto& oscillator = *rig.find ("Osc");
    picojson::value program { picojson::object() };
    oscillator.getProgramState (program, false);
    oscillator.setProgramState (program, false);
    EXPECT_NEAR (levelOfNote(), level, 1e-4) << "held";

    rig.release (69);
    rig.settled (0);
    rig.press (69);
    EXPECT_NEAR (levelOfNote(), level, 1e-4) << "new";
}

TEST (EffectGroup, SoundsInAHeldNoteAsInTheNextOneAfterEachEdit)
{
    std::string const once = R"(,"processingLevel":1)", link = linkTo ("G", gainParameter),
                      sustaining = R"(,"parameters":[1,0,0,1,0,0,0,0,0,0,0],"links":[)" + link + "]" + perVoice;
    auto const edited =
        group ("Group", gain ("G", 1),
               stateOf ("@ADSRxt", "Envelope", sustaining) + "," + constant ("Inside", 0.9f, link, once), perVoice);
    auto const inAnother = group ("Outer", edited, constant ("Around", 0.8f, link, once), perVoice);
    auto const inTheLayer = constant ("Note", 0.7f, link, perVoice) + "," + constant ("Layer", 0.6f, link, once);

    std::string const places[] {
        R"("oscs":[)" + stateOf ("@4SINE", "Osc") + R"(],"fxs":[)" + edited + "]",
        R"("oscs":[)" + stateOf ("@4SINE", "Osc") + R"(],"fxs":[)" + inAnother + "]",
        R"("oscs":[)" + stateOf ("@4SINE", "Osc", R"(,"customFeedbackPlugin":)" + edited) + "]",
    };

    auto const loadOwnProgram = [] (VtoPlugin& plugin)
    {
        picojson::value program { picojson::object() };
        plugin.getProgramState (program, false);
        plugin.setProgramState (program, false);
    };

    std::function<void (InstrumentRig&)> const edits[] {
        [] (InstrumentRig& rig) { rig.find ("Group")->addEffect ("@Gain", ""); },
        [] (InstrumentRig& rig) { rig.find ("G")->clone(); },
        [] (InstrumentRig& rig) { rig.instrument.deletePlugin ("G"); },
        [&] (InstrumentRig& rig) { loadOwnProgram (*rig.find ("Group")); },
        [&] (InstrumentRig& rig) { loadOwnProgram (*rig.find ("Osc")); },
    };

    for (auto const& place : places)
    {
        for (auto const& edit : edits)
        {
            SCOPED_TRACE (fmt::format ("edit {} of {}", &edit - edits, place));
            InstrumentRig rig;
            rig.load (R"("layers":[)" + stateOf ("@VtoLayer", "L", "," + place + R"(,"mods":[)" + inTheLayer + "]")
                      + "]");

            auto const level = [&rig]
            {
                rig.settled (0); // after the fades
                rig.settled (0);
                return rig.amplitudeAt (440);
            };

            rig.press (69);
            level();
            edit (rig);
            double const held = level();
            EXPECT_GT (held, 0.01);

            rig.release (69);
            EXPECT_LT (level(), 1e-5);
            rig.press (69);
            EXPECT_NEAR (level(), held, 1e-4);
        }
    }
}

TEST (EffectGroup, PassesTheHostsStartToAnEffectThatClearsOnIt)
{
    constexpr int active = 5, stopTime = 6;

    for (bool const clears : { true, false })
    {
        OneGroup rig (group ("Group", stateOf ("@TapeStop", "Tape", R"(,"parameters":[1,0,0,1,0,0,0])")));

        // A stopped tape shows well that it was cleared, though its type doesn't ask for that.
        auto* tape = rig.find ("Tape");
        tape->wantsTransport = true;
        tape->getSettings()->clearOnTransportStart = clears;
        rig.chain->rebuildVoices (false, true);
        tape->setParameter (active, 1);
        ASSERT_EQ (rig.settled (1), 0);

        // A cleared tape runs down once more, this time slowly.
        tape->setParameter (stopTime, 1);
        rig.settled (1);
        rig.instrument.transportStarted();
        EXPECT_EQ (rig.render (100, 1).back() > 0.5f, clears);
    }
}

TEST (EffectsBus, ReturnsWhatWasSentAlsoFromInsideAFeedbackLoop)
{
    OneGroup rig (
        group ("Group", gain ("G", 1), "", R"(,"parameters":[1,0,0,0,0,0.17,0.5,0,0.5])") + ","
        + stateOf ("@FxBus", "Bus",
                   R"(,"processingLevel":0,"mods":[],"fxs":[)" + gain ("A", 0.5f) + "," + gain ("B", 0.5f) + "]"));
    EXPECT_EQ (rig.settled (1), 1);

    static const VtoPluginInfo info;
    auto* send = new Send (&rig.instrument, "", info);
    send->bus = rig.find<EffectsBus> ("Bus");
    send->start();
    send->parentPlugin = rig.chain;
    rig.chain->effects.addPlugin (send);
    rig.chain->rebuildVoices (false, true);

    rig.settled (1); // an edit fades in
    EXPECT_THAT (rig.render (500, 1), testing::Each (testing::FloatNear (1.25f, 1e-5f)));
}
