/*
 * Checks the instrument's threading with a patch full of links. In both tests a separate thread
 * sends random MIDI, automates parameters and renders blocks of changing size. The first test
 * counts allocations, locks and waits meanwhile and accepts none. The second also edits the patch
 * from the test's own thread and lets blocks finish between the edits. In the end it joins the
 * audio thread, clears the instrument and looks for links that were not given back.
 */
#include "Patches.h"
#include "engine/effects/routing/EffectGroup.h"
#include "support/RealtimeProbe.h"

#include <chrono>
#include <random>
#include <thread>

using namespace Vto;

namespace
{
// The uids listed here must exist in busyPatch(): "Wobble", "Vibrato" and "Tape" stand there by
// name, and "PolyOsc" comes from sineLayer(), which appends "Osc" to "Poly".
InstrumentRig::Files const content { { "modulationMatrixConfig.json",
                                       R"({"sources":[{"uid":"Wobble"},{"uid":"Vibrato"}],
                                         "targets":[{"uid":"Tape","param":6},{"uid":"PolyOsc","param":6}]})" },
                                     { "panelPresets/@Gain/Half.json", gain ("x", 0.5f) } };

/** Something of every kind, in every place, with links across. */
std::string busyPatch()
{
    auto lfo = [] (std::string const& uid, std::string const& links, std::string const& more = {})
    { return stateOf ("lLFO", uid, R"(,"links":[)" + links + "]" + more); };

    // "EachLfo" and the group around "InEach" are both per voice, while "Swell" lacks that setting
    // and still links to the bypass of "InEach". So links occur within one level and across two.
    auto const poly = sineLayer (
        "Poly", R"("polyphony":4,"useParametersForPolyAndTrueLegato":true,"useParameterForExclusiveZone":true)",
        R"(,"fxs":[)"
            + group ("Each", gain ("InEach", 1), lfo ("EachLfo", linkTo ("InEach", gainParameter), perVoice), perVoice)
            + "," + gain ("Once", 1) + R"(],"mods":[)" + lfo ("Vibrato", linkTo ("PolyOsc", VtoOsc::tune), perVoice)
            + "," + lfo ("Swell", linkTo ("Poly", Layer::level) + "," + linkTo ("InEach", VtoPlugin::bypass)) + "]");

    return R"("layers":[)" + poly + ","
           + sineLayer ("Mono", R"("polyphony":1,"fastVoiceStealing":true)", R"(,"numClone":1)") + R"(],"fxs":[)"
           + stateOf ("@TapeStop", "Tape") + "," + group ("Group", gain ("A", 1) + "," + gain ("B", 1)) + ","
           + stateOf ("@FxBus", "Bus", R"(,"fxs":[],"mods":[])") + R"(],"mods":[)"
           + lfo ("Wobble", linkTo ("A", gainParameter) + "," + linkTo ("MonoOsc", VtoOsc::pitchShift))
           + R"(],"utilities":[)" + stateOf ("@ModMatrixSlot", "Slot") + ","
           + stateOf ("lppres", "Preset", R"(,"targetPlugin":"B")") + "]";
}

// Without a given generator it starts at the default seed, so the audio thread draws the same
// numbers in each run.
struct Dice
{
    int below (size_t count) { return (int) (random() % count); }
    float value() { return (float) below (9) / 8; }
    std::minstd_rand random;
};

/** What a host does on its audio thread: MIDI, automation of any parameter of any plug-in, a block of any size. */
void playOneBlock (InstrumentRig& rig, Dice& dice)
{
    int const statuses[] { 0x90, 0x90, 0x80, 0x80, 0xe0, 0xb0, 0xd0 };

    for (int i = 0; i < 4; ++i)
        rig.send (statuses[dice.below (std::size (statuses))], 60 + dice.below (8), dice.below (128));

    auto automate = [&] (VtoPlugin& plugin)
    {
        // A random value may land on the bypass. Three in sixteen visits therefore set it back to
        // 1, or plug-ins could stay bypassed for long.
        if (dice.below (4) == 0)
            plugin.setParameter (dice.below (plugin.parameters.size()), dice.value());
        else if (dice.below (4) == 0)
            plugin.setParameter (VtoPlugin::bypass, 1);
    };

    // The plug-ins are walked only while the gate admits a block. If it does not, automation is
    // skipped and the render below still takes place. `block` ends with the if, before
    // rig.render().
    if (RenderGate::Block const block (rig.instrument.gate); block)
    {
        rig.instrument.forEachPlugin (automate);

        for (auto* layer : rig.instrument.layers.members())
            layer->forEachPlugin (automate);
    }

    rig.render (1 + dice.below (400), 0.5f);
}

/** What the user does on the UI thread. */
void editSomething (InstrumentRig& rig, Dice& dice)
{
    auto& instrument = rig.instrument;

    auto pick = [&]
    {
        auto const& all = instrument.plugins.items;
        return dynamic_cast<VtoPlugin*> (std::next (all.begin(), dice.below (all.size()))->second);
    };

    auto* plugin = pick();
    auto* modulator = dynamic_cast<VtoModulator*> (plugin);
    auto* layer = dynamic_cast<Layer*> (plugin);
    auto* chain = dynamic_cast<ParallelEffectChain*> (plugin);

    // Steers the patch back to between 10 and 80 items, since removals and clones could otherwise
    // empty or swell it. The return matters: after a reload the pointers picked above may be gone.
    if (auto const count = instrument.plugins.items.size(); plugin == nullptr || count < 10 || count > 80)
    {
        EXPECT_TRUE (dice.below (2) == 0 ? instrument.setState (instrument.getState (false)) : rig.load (busyPatch()));
        return;
    }

    switch (dice.below (9))
    {
        case 0: plugin->clone(); break;
        case 1: rig.hub.removePluginRequested.fire (std::string (plugin->getUid())); break;
        case 2: plugin->addEffect (dice.below (3) == 0 ? "@ParallelChain" : "@Gain", ""); break;
        case 3: plugin->setProgramStateFromText (plugin->getState (false)); break;
        case 4: plugin->changeUid (Ostrak::generateUniqueName()); break;
        case 5: instrument.addTo (instrument.effects, "@Gain", "Replaced"); break;
        default:
            // A modulator with a target gains a link in two of three cases, and otherwise gives up
            // the one at index 0.
            if (auto* target = pick(); modulator != nullptr && target != nullptr && dice.below (3) > 0)
                modulator->addModulationLink (target, dice.below (target->parameters.size()), 0);
            else if (modulator != nullptr)
                modulator->removeModulationLink (0);
            else if (layer != nullptr && dice.below (2) == 0)
                layer->addTo (layer->oscs, "@4SINE");
            else if (layer != nullptr)
                layer->addTo (layer->modulators, "lLFO");
            else if (chain != nullptr)
                chain->addTo (chain->modulators, "lLFO");
            else
                plugin->setParameter (dice.below (plugin->parameters.size()), dice.value());
    }
}
} // namespace

TEST (Rendering, NeitherAllocatesNorLocksNorWaits)
{
    InstrumentRig rig (effectProduct, content);
    ASSERT_TRUE (rig.load (busyPatch()));

    // Not on the UI thread, where calls to it would run at once.
    std::thread (
        [&]
        {
            Dice dice;
            RealtimeProbe probe;

            for (int block = 0; block < 5000; ++block)
                playOneBlock (rig, dice);

            EXPECT_EQ (std::tuple (probe.GetAllocations(), probe.GetLocks(), probe.GetWaits()), std::tuple (0, 0, 0));
        })
        .join();
}

TEST (InstrumentThreads, OneRendersAndAutomatesWhileAnotherEdits)
{
    InstrumentRig rig (R"({"isSynth":false,"maxPolyphony":8})", content);
    ASSERT_TRUE (rig.load (busyPatch()));
    std::atomic<bool> done { false }, finite { true };
    std::atomic<int> blocks { 0 };

    std::thread audio (
        [&]
        {
            // Must keep counting until `done` is set, because the editing loop waits for `blocks`
            // to rise.
            for (Dice dice; ! done; ++blocks)
            {
                playOneBlock (rig, dice);
                finite = finite && std::isfinite (rig.left.back());
            }
        });

    // The seed of the test run may be 0; adding 2 keeps this generator off the default seed of 1
    // that the audio thread uses.
    Dice dice { std::minstd_rand ((unsigned) testing::UnitTest::GetInstance()->random_seed() + 2) };

    for (auto const end = std::chrono::steady_clock::now() + std::chrono::seconds (10);
         std::chrono::steady_clock::now() < end;)
    {
        editSomething (rig, dice);
        // After this, the first block to finish may have begun during the edit; only the second
        // surely began later. Counting from 7, the wait lasts until 9.
        rig.hub.getMainTimer()->tick();

        // Edits in a row would keep the gate closed, and nothing would sound between them.
        for (int const before = blocks; blocks < before + 2;)
            std::this_thread::yield();
    }

    done = true;
    // The audio thread uses the rig up to its last block, so it must have ended before the
    // instrument is cleared.
    audio.join();
    EXPECT_TRUE (finite);

    rig.instrument.clear (false);
    EXPECT_EQ (rig.instrument.plugins.items.size(), 1u);
    EXPECT_EQ (rig.instrument.linkPool.getInUse(), 0u);
}
