#include "Patches.h"
#include "engine/framework/Alerts.h"
#include "engine/plugins/LoosePlugin.h"

#include <fstream>

using namespace Vto;
using testing::ElementsAre;

namespace
{
template <class Kind>
std::vector<std::string> uidsOf (Rack<Kind> const& rack)
{
    std::vector<std::string> uids;

    for (auto* member : rack.members())
        uids.push_back (member->getUid());

    return uids;
}

struct ThreeParameters : HostParameters
{
    int getNumParameters() const override { return 3; }
    float getValue (int index) const override { return values[(size_t) index]; }
    void setValue (int index, float value) override { values[(size_t) index] = value; }
    float getDefaultValue (int) override { return 0.75f; }
    void clearPendingActions() override {}
    void controlTick() override {}

    std::array<float, 3> values {};
};
} // namespace

TEST (Instrument, AnEffectProductPassesItsInputAtThePatchsLevelAndPan)
{
    InstrumentRig rig (effectProduct);
    EXPECT_FLOAT_EQ (rig.settled (0.5f), 0.5f);

    rig.render (1); // from silence there is nothing to fade
    ASSERT_TRUE (rig.load (R"("parameters":[0.5,0.5,0.5,0,0,0,1.0])"));
    EXPECT_FLOAT_EQ (rig.render (1, 0.5f)[0], 0.25f);

    rig.instrument.setParameter (Instrument::pan, 1);
    EXPECT_EQ (rig.settled (0.5f), 0);
    EXPECT_NEAR (rig.right.back(), 0.3534, 1e-4);
}

TEST (Instrument, APatchWithoutParametersSoundsAsItWillAfterSaveAndReload)
{
    InstrumentRig rig (effectProduct), other (effectProduct);
    ASSERT_TRUE (rig.instrument.setState (stateOf ("@VtoInstrument", "I")));
    ASSERT_TRUE (other.instrument.setState (rig.instrument.getState (false)));

    EXPECT_FLOAT_EQ (rig.render (1, 1)[0], 0.5f);
    EXPECT_FLOAT_EQ (other.render (1, 1)[0], 0.5f);
}

TEST (Instrument, WetMixesWithTheInputAsTheProductSays)
{
    const std::pair<char const*, float> cases[] { { R"({"isSynth":false})", 0.875f },
                                                  { R"({"isSynth":false,"dryWetIsMixLevel":true})", 1.125f },
                                                  { R"({"copyInputsToOutputsBeforeProcessing":true})", 0.5f },
                                                  { "{}", 0.0f } };

    for (auto const& [description, expected] : cases)
    {
        InstrumentRig rig (description);
        rig.load (R"("parameters":[1,0.5,0.5,0,0,0,0.25],"fxs":[)" + gain ("G", 0.5f) + "]");
        EXPECT_NEAR (rig.settled (1), expected, 1e-5) << description;
    }
}

TEST (Instrument, FadesOutAndTakesNoNewNotesOnceItIsNoLongerPrimary)
{
    InstrumentRig rig (effectProduct);
    rig.instrument.makePrimary (false);
    rig.press (60);

    EXPECT_NEAR (rig.render (rig.rate / 4, 1).back(), 0.75, 1e-4);
    EXPECT_EQ (rig.render (rig.rate, 1).back(), 0);
    EXPECT_EQ (rig.instrument.notes.started, 0u);
}

TEST (Instrument, ClonesAndDeletesMembersAndDropsTheLinksToThem)
{
    InstrumentRig rig (effectProduct);
    rig.load (R"("fxs":[)" + gain ("G", 0.5f) + R"(],"mods":[)" + constant ("M", 0.5f, linkTo ("G", gainParameter))
              + "]");
    EXPECT_NEAR (rig.settled (1), 0.25, 1e-4);

    auto* copy = rig.find ("G")->clone();
    EXPECT_NEAR (rig.settled (1), 0.125, 1e-4);

    rig.hub.removePluginRequested.fire ("G");
    EXPECT_THAT (uidsOf (rig.instrument.effects), ElementsAre (copy->getUid()));
    EXPECT_EQ (rig.find<VtoModulator> ("M")->links.size(), 0u);
    EXPECT_NEAR (rig.settled (1), 0.5, 1e-4);
}

TEST (Instrument, ALinkCanBeMadeAndRemovedWhileItSounds)
{
    InstrumentRig rig (effectProduct);
    rig.load (R"("fxs":[)" + gain ("G", 1) + R"(],"mods":[)" + constant ("M", 0.25f, "") + "]");

    Ostrak::ModulationLinkModel link;
    link.sourceUid = "M";
    link.targetUid = "G";
    link.parameter = gainParameter;
    rig.hub.addModulationLinkRequested.fire (&link);
    EXPECT_NEAR (rig.settled (1), 0.25, 1e-4);

    rig.hub.removeModulationLinkRequested.fire (rig.find<VtoModulator> ("M"), 0);
    EXPECT_NEAR (rig.settled (1), 1, 1e-4);
}

TEST (Instrument, FallsSilentForAHoldAndComesBackWithoutAClick)
{
    InstrumentRig rig (effectProduct);
    rig.load (R"("fxs":[])");
    float before = rig.settled (0.5f);

    auto const listen = [&] (int blocks)
    {
        for (int block = 0; block < blocks; ++block)
            for (float const sample : rig.render (16, 0.5f))
                ASSERT_NEAR (sample, std::exchange (before, sample), 0.011);
    };

    for (int const blocksHeld : { 1, 64 })
    {
        {
            RenderHold const hold (&rig.instrument);
            listen (blocksHeld);
        }

        EXPECT_EQ (before == 0, blocksHeld == 64);
        listen (64);
        EXPECT_NEAR (before, 0.5, 1e-5);
    }
}

TEST (Instrument, ALoadBetweenTwoBlocksDoesNotClickAndASuspendedSoundIsNotTakenUp)
{
    InstrumentRig rig (effectProduct);

    for (bool const suspended : { false, true })
    {
        rig.load (R"("fxs":[])");
        rig.settled (0.5f);

        if (suspended)
        {
            rig.instrument.suspend();
            rig.instrument.resume();
        }

        rig.load (R"("fxs":[)" + gain ("G", 0) + "]");
        EXPECT_NEAR (rig.render (rig.tick, 0.5f)[0], suspended ? 0 : 0.5, 0.011);
        EXPECT_EQ (rig.settled (0.5f), 0);
    }
}

TEST (Instrument, AnEditBetweenTwoBlocksDoesNotClick)
{
    InstrumentRig rig (effectProduct);
    rig.load (R"("fxs":[)" + gain ("G", 0.5f) + "]");
    rig.settled (0.5f);

    std::function<void()> const edits[] {
        [&] { rig.find ("G")->clone(); },
        [&] { rig.find ("G")->setProgramStateFromText (gain ("G", 1)); },
        [&] { rig.find ("G")->setProgramStateFromText (gain ("G", 0)); },
        [&] { rig.instrument.deletePlugin ("G"); }, // lets a sound through that was not heard
        [&] { rig.instrument.addTo (rig.instrument.effects, "@Delay")->setParameter (VtoEffect::dryWet, 1); },
    };

    for (auto const& edit : edits)
    {
        auto sound = rig.render (rig.tick, 0.5f);
        edit();
        auto const after = rig.render (rig.rate / 10, 0.5f);
        sound.insert (sound.end(), after.begin(), after.end());
        EXPECT_LT (signals::clickIn (sound), 0.011) << &edit - edits;
    }
}

TEST (Instrument, HeldNotesKeepTheirModulatorsThroughEditsElsewhere)
{
    struct
    {
        char const* what;
        void (*edit) (InstrumentRig& rig);
    } const edits[] {
        { "add a layer", [] (InstrumentRig& rig) { rig.instrument.addLayer(); } },
        { "clone the layer", [] (InstrumentRig& rig) { rig.find ("Heard")->clone(); } },
        { "remove a layer", [] (InstrumentRig& rig) { rig.instrument.deletePlugin ("Other"); } },
        { "clone the modulator", [] (InstrumentRig& rig) { rig.find ("Idle")->clone(); } },
        { "remove a modulator", [] (InstrumentRig& rig) { rig.instrument.deletePlugin ("Idle"); } },
    };

    for (auto const& [what, edit] : edits)
    {
        InstrumentRig rig;
        rig.load (R"("layers":[)" + sineLayer ("Heard") + "," + sineLayer ("Other") + R"(],"mods":[)"
                  + stateOf ("nVel", "Velocity", R"(,"links":[)" + linkTo ("HeardOsc", VtoOsc::level) + "]" + perVoice)
                  + "," + stateOf ("nPos", "Idle", perVoice) + "]");

        auto const levelOfNote = [&rig]
        {
            rig.render (rig.rate / 10);
            rig.render (rig.rate / 4);
            return rig.amplitudeAt (rig.hzOfKey (60));
        };

        rig.find ("OtherOsc")->setParameter (VtoOsc::level, 0);
        rig.send (0x90, 60, 32);
        double const before = levelOfNote();
        edit (rig);
        EXPECT_NEAR (levelOfNote() / before, 1, 0.01) << what;

        rig.release (60);
        rig.render (rig.rate / 10);
        EXPECT_EQ (rig.find ("Velocity")->voices.read()->getNumActiveVoices(), 0u) << what;
    }
}

TEST (Instrument, AClonedModulatorKeepsItsPolarityNamesAndSource)
{
    InstrumentRig rig (effectProduct);
    rig.load (R"("fxs":[)" + stateOf ("@TapeStop", "T") + R"(],"mods":[)"
              + stateOf ("nQMod", "Q", R"(,"bp":1,"customOutputs":["Mine"],"qmodSourcePlugin":"T")") + "]");

    auto& copy = dynamic_cast<VtoModulator&> (*rig.find ("Q")->clone());
    EXPECT_EQ (copy.bipolarMode, 1u);
    EXPECT_EQ (copy.getNameAt (0), "Mine");
    EXPECT_GT (copy.getNumModulationOutputs(), 0);
}

TEST (Instrument, LinksPassToTheSuccessorOfAPlugInThatStandsInNoRack)
{
    static VtoPluginInfo const record;

    struct Step : LoosePlugin
    {
        explicit Step (VtoInstrument* instrument) : LoosePlugin (instrument, "Step", record)
        {
            addParameter (firstOwnParameter, "Value", 1);
            start();
            join();
        }

        struct Voice : VtoVoice
        {
            using VtoVoice::VtoVoice;
            bool process (float**, float**, int, int) override { return true; }
        };

        Ostrak::IVoiceManager* createVoiceManager() override { return makeVoices<Voice> (this); }
    };

    InstrumentRig rig;
    rig.load (R"("mods":[)" + constant ("M", 0.25f, "") + "]");
    OwnedPlugin<Step> step (new Step (&rig.instrument));
    rig.find<VtoModulator> ("M")->addModulationLink (step.get(), Step::firstOwnParameter, 0);

    step.reset();
    step.reset (new Step (&rig.instrument));
    rig.settled (0);
    step->processControlTick();
    EXPECT_NEAR (step->getDisplayedParameterValue (Step::firstOwnParameter), 0.25, 1e-4);
}

#ifndef __SANITIZE_ADDRESS__ // whose heap keeps what was freed
TEST (Patch, LinesThatNoVoiceHasPlayedTakeNoMemoryAfterManyLoads)
{
    auto const residentMegabytes = []
    {
        double size = 0, pages = 0;
        std::ifstream ("/proc/self/statm") >> size >> pages;
        return pages / 256;
    };

    auto const tape = stateOf ("@TapeStop", "T", R"(,"pluginSettings":{"maxDelayTime":8000})" + perVoice);
    InstrumentRig rig;
    double const before = residentMegabytes();

    for (int load = 0; load < 10; ++load)
    {
        rig.load (R"("layers":[)" + sineLayer ("L", {}, R"(,"fxs":[)" + tape + "]") + "]");
        rig.press (60);
        rig.render (rig.tick);
        ASSERT_LT (residentMegabytes() - before, 40) << load;
    }
}
#endif

TEST (Patch, ComesBackFromItsSavedTextUnchanged)
{
    InstrumentRig rig, other;
    EXPECT_EQ (rig.instrument.getState (false), "{}");

    ASSERT_TRUE (rig.load (
        R"("tags":["a",3,"b"],"comments":"c","stash":"s","templateVersion":"7","pitchBendRangeUp":5,"fxs":{"a":[)"
        + group ("Group", gain ("G", 0.5f), constant ("M", 0.5f, linkTo ("G", gainParameter))) + R"(]},"layers":[)"
        + sineLayer ("L", R"("polyphony":3)",
                     R"(,"numClone":2,"mods":[)" + constant ("V", 1, linkTo ("LOsc", 3), perVoice) + "]")
        + "]"));

    auto const text = rig.instrument.getState (false);
    ASSERT_TRUE (other.instrument.setState (text));
    EXPECT_EQ (other.instrument.getState (false), text);
    EXPECT_THAT (text, testing::HasSubstr (R"("tags":["a","b"])"));
    EXPECT_THAT (uidsOf (other.instrument.layers), ElementsAre ("L", "L[2]", "L[3]"));
    EXPECT_EQ (other.find<VtoModulator> ("V[3]")->links.getLink (0)->targetUid, "LOsc[3]");
}

TEST (Patch, TheLinksOfAClonedLayerStayInItThoughItsClonesHaveTakenTheNames)
{
    InstrumentRig rig;
    auto const links = linkTo ("G", gainParameter) + "," + linkTo ("G[2]", gainParameter);
    rig.load (R"("layers":[)"
              + sineLayer ("L", "",
                           R"(,"numClone":2,"fxs":[)" + gain ("G", 1, R"(,"numClone":1)") + R"(],"mods":[)"
                               + constant ("M", 1, links) + "]")
              + "]");

    for (int const end : { VtoModulator::firstOwnParameter + 1, VtoModulator::firstOwnParameter + 2 })
        rig.find ("M[2]")->setParameter (end, 0.5f); // "Min" and "Max"

    rig.press (60);
    rig.render (2 * rig.tick);

    for (auto* layer : rig.instrument.layers.members())
        for (auto* effect : layer->effects.members())
            EXPECT_EQ (effect->getDisplayedParameterValue (gainParameter), layer->getUid() == "L[2]" ? 0.25f : 0.5f)
                << effect->getUid();
}

TEST (Patch, KeepsItsNumberOfLayersWhenOneWithClonesIsCopiedOrTakesAProgram)
{
    InstrumentRig rig;
    rig.load (R"("layers":[)" + sineLayer ("L", "", R"(,"numClone":2)") + "]");
    auto const copy = rig.find ("L")->clone()->getUid();
    rig.find ("L")->setProgramStateFromText (sineLayer ("Program"));

    ASSERT_TRUE (rig.instrument.setState (rig.instrument.getState (false)));
    EXPECT_THAT (uidsOf (rig.instrument.layers), ElementsAre ("L", "L[2]", "L[3]", copy));
}

TEST (Patch, OneThatIsRefusedLeavesTheSoundAsItWas)
{
    std::vector<std::string> alerts;
    Ostrak::setAlertHandler ([&] (auto&, auto& message, int, bool) { return alerts.push_back (message), true; });

    InstrumentRig rig (R"({"isSynth":false,"compatibleTemplateVersions":["0"]})",
                       { { "presets/Loop.vtop", R"({"internalPresetPath":"Loop.vtop"})" } });
    rig.load (R"("fxs":[)" + gain ("G", 0.5f) + "]");

    for (std::string text :
         { R"({"path":"@VtoInstrument","uid":"I","templateVersion":"9"})", R"({"path":"@Gain","uid":"I"})",
           R"({"internalPresetPath":"Loop.vtop"})", R"({"internalPresetPath":"../../x"})", "[]", "{" })
    {
        EXPECT_FALSE (rig.instrument.setState (text)) << text;
        EXPECT_NEAR (rig.settled (1), 0.5, 1e-4) << text;
    }

    EXPECT_THAT (alerts, ElementsAre ("This preset is not compatible with this plugin version"));
    Ostrak::setAlertHandler ({});
}

TEST (Patch, MembersOfTheWrongKindOrSizeDoNoHarm)
{
    InstrumentRig rig (R"({"patchFormatVersion":3})");
    std::vector<int> upgrades;
    picoevents::ScopedCallbacksHolder callbacks;
    callbacks.add (rig.hub.patchUpgraded, [&] (int version) { upgrades.push_back (version); });

    auto const wild = R"("polyphony":-1,"globalTransposeRange":-9223372036854775807,"maxExclusiveZones":-5,
        "useParameterForExclusiveZone":true,"stealVoiceFadeOutTimeMs":-1,"levelDezipperTimeMs":1e30,"autoTriggerNoteNum":999)";

    EXPECT_TRUE (rig.load (R"("patchFormatVersion":-9000000000000000000,"parameters":[37,-5,"x"],"fxs":3,"mods":[1,{}],
        "tuningScale":[],"pitchBendSmoothSteps":-4,"pitchBendRange":1e30,"fxBuses":[null],"layers":[null,)"
                           + sineLayer ("L", wild, R"(,"filt":7,"gmod":[2],"oscGlobalParameters":{},"mainEnv":4)")
                           + "]"));
    EXPECT_THAT (upgrades, ElementsAre (1, 2, 3));

    rig.press (60);
    rig.send (0xe0, 127, 127);
    EXPECT_TRUE (std::isfinite (rig.settled (0)));
}

TEST (Patch, SetsTheBendRangeAlsoInTheConfigurationUnlessItIsLocked)
{
    InstrumentRig rig;
    rig.load (R"("pitchBendRange":7)");
    EXPECT_EQ (rig.instrument.bendUp, 7);
    EXPECT_EQ (rig.shell.getConfiguration()->getInt ("bendDown", 0), 7);

    rig.instrument.setBendLocked (true);
    rig.load (R"("pitchBendRange":2)");
    rig.instrument.readPitchAndTuningSettings();
    EXPECT_EQ (rig.instrument.bendUp, 7);
    EXPECT_EQ (rig.instrument.bendDown, 7);
}

TEST (Patch, OlderFormsFindTheirPlaces)
{
    InstrumentRig rig;
    rig.load (R"("fxBuses":[[],[)" + gain ("InBus", 1) + R"(]],"fxs":[)" + gain ("G", 1) + R"(],"layers":[)"
              + sineLayer ("L", "", R"(,"fxs":[)" + gain ("Once", 1) + R"(],"filt":[)" + gain ("Each", 1) + "]") + "]");

    EXPECT_THAT (uidsOf (rig.instrument.effects), ElementsAre ("Bus2", "Bus1", "G"));
    EXPECT_EQ (rig.find ("InBus")->parentPlugin, rig.find ("Bus2"));
    EXPECT_THAT (uidsOf (rig.find<Layer> ("L")->effects), ElementsAre ("Each", "Once"));
    EXPECT_EQ (rig.find ("Each")->processingLevel, 0);
    EXPECT_EQ (rig.find ("Once")->processingLevel, 1);
}

TEST (Patch, OfParametersKeepsThePlugInsAndDecaysIntoItsSilence)
{
    ThreeParameters host;
    InstrumentRig rig (R"({"isSynth":false,"savePresetsAsParameters":true,"silentDelayMsAfterPresetChanges":100,
                           "saveSettingsForPanels":["G","absent"]})",
                       {}, &host);
    rig.load (R"("fxs":[)" + gain ("G", 0.5f) + "]");
    rig.settled (1);
    rig.settled (1);

    ASSERT_TRUE (
        rig.load (R"("params":[0.25,37],"extraSettings":[{"uid":"G","settings":{"centerGain":0,"invert":true}}])"));
    EXPECT_THAT (host.values, ElementsAre (0.25f, 1.0f, 0.75f));
    EXPECT_THAT (rig.instrument.getState (false),
                 testing::AllOf (testing::HasSubstr (R"("params":[0.25)"), testing::HasSubstr (R"("invert":true)")));

    constexpr int tenth = InstrumentRig::rate / 100; // of the silence
    EXPECT_NEAR (rig.render (tenth, 1)[10], 0.5 * std::pow (0.98, 10), 1e-5);

    for (int block = 2; block < 10; ++block)
        EXPECT_EQ (rig.render (tenth, 1).back(), 0);

    EXPECT_NEAR (rig.render (tenth, 1)[0], 0.5, 1e-5);
}

TEST (Patch, OfParametersCannotClaimClonesThatWouldSpoilTheNextSave)
{
    InstrumentRig rig;
    rig.load (R"("layers":[)" + sineLayer ("L") + "]");
    rig.load (R"("params":[],"extraSettings":[{"uid":"L","settings":{"numClones":1000000000}}])");
    ASSERT_TRUE (rig.reload());
    EXPECT_EQ (rig.instrument.layers.members().size(), 1u);
}

TEST (Presets, LoadFromTheContentAndFromASavedConfiguration)
{
    auto const patch = R"({"path":"@VtoInstrument","uid":"I","parameters":[1],"fxs":[)" + gain ("G", 0.5f) + "]}";
    InstrumentRig rig (R"({"isSynth":false,"useCompression":true})", { { "presets/Soft/Half.vtop", patch } });

    EXPECT_FALSE (rig.instrument.loadPreset ("Mine", nullptr));
    ASSERT_TRUE (rig.instrument.setState (std::string (R"({"internalPresetPath":"Soft\\Half.vtop"})")));
    rig.hub.savePresetRequested.fire ("Mine");

    auto& configuration = *rig.shell.getConfiguration();
    ASSERT_TRUE (configuration.parse (Ostrak::toJsonText (configuration.json)));
    rig.instrument.clear (false);

    ASSERT_TRUE (rig.instrument.loadPreset ("Mine", nullptr));
    EXPECT_NEAR (rig.settled (1), 0.5, 1e-4);
}

TEST (MatrixSlot, KeepsEditingItsOwnLinkWhateverHappensAroundIt)
{
    enum
    {
        source = 3,
        target,
        mode,
        minimum,
        maximum,
        amount
    };

    InstrumentRig rig (effectProduct, { { "modulationMatrixConfig.json", R"({"sources":[{"uid":"M","output":0}],
        "targets":[{"uid":"A","param":5},{"uid":"B","param":5}]})" } });
    rig.load (R"("fxs":[)" + gain ("A", 1) + "," + gain ("B", 1) + R"(],"mods":[)" + constant ("M", 0.5f, "")
              + R"(],"utilities":[)" + stateOf ("@ModMatrixSlot", "1") + "," + stateOf ("@ModMatrixSlot", "2") + "]");

    for (auto [uid, position] : { std::pair ("1", 0.5f), std::pair ("2", 1.0f) })
    {
        rig.find (uid)->setParameter (source, 1);
        rig.find (uid)->setParameter (target, position);
    }

    EXPECT_NEAR (rig.settled (1), 0.25, 1e-4);
    EXPECT_EQ (rig.find ("2")->getParameterDisplay (target, 1), "B:Gain");

    ASSERT_TRUE (rig.instrument.setState (rig.instrument.getState (false)));
    rig.instrument.deletePlugin ("A");
    rig.find ("1")->setParameter (amount, 0);
    rig.find ("2")->setParameter (amount, 0.5f);
    EXPECT_NEAR (rig.settled (1), 0.75, 1e-4);

    rig.find ("2")->setParameter (source, 0);
    EXPECT_NEAR (rig.settled (1), 1, 1e-4);
    EXPECT_EQ (rig.find<VtoModulator> ("M")->links.size(), 0u);
}

TEST (PanelPreset, LoadsTheChosenPresetIntoItsTargetUntilThatGoes)
{
    constexpr int preset = 3;
    InstrumentRig rig (effectProduct, { { "panelPresets/@Gain/Half.json", gain ("x", 0.5f) },
                                        { "panelPresets/@Gain/Quarter.json", gain ("x", 0.25f) } });
    rig.load (R"("fxs":[)" + gain ("G", 1) + R"(],"utilities":[)"
              + stateOf ("lppres", "P", R"(,"targetPlugin":"G","parameters":[1,0,0,0])") + "]");
    EXPECT_NEAR (rig.settled (1), 1, 1e-4);

    auto* control = rig.find ("P");
    control->setParameter (preset, 1);
    EXPECT_EQ (control->getParameterDisplay (preset, 1), "Quarter");
    EXPECT_NEAR (rig.settled (1), 0.25, 1e-4);

    rig.find ("G")->changeUid ("H");
    EXPECT_THAT (control->getState (false), testing::HasSubstr (R"("targetPlugin":"H")"));

    rig.instrument.deletePlugin ("H");
    control->setParameter (preset, 0);
    EXPECT_THAT (control->getState (false), testing::Not (testing::HasSubstr ("targetPlugin")));
}
