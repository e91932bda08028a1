// The links of modulators.
#include "engine/plugins/Layer.h"
#include "engine/plugins/Probes.h"

using namespace Vto;

namespace
{
/** A modulator that stands still at a half, and two targets. */
struct Links : testing::Test
{
    void SetUp() override
    {
        bench.set (source, "Min", 0.5f);
        bench.set (source, "Max", 0.5f);
    }

    float modulated (VtoPlugin& target, int parameter)
    {
        bench.tick();
        return target.getDisplayedParameterValue (parameter);
    }

    TypeBench bench;
    VtoModulator& source = bench.add<VtoModulator> ("lLFO");
    ProbeEffect& probe = addProbe (bench);
    VtoEffect& gain = bench.add ("@Gain");
    static constexpr int level = VtoEffect::firstOwnParameter;
};

TEST_F (Links, ALinkActsUntilItIsRemovedOrItsModulatorBypassed)
{
    EXPECT_EQ (source.addModulationLink (&probe, ProbeEffect::second, 0)->mode, 1); // a bipolar parameter
    auto const link = source.addModulationLink (&gain, level, 0);
    EXPECT_EQ (modulated (gain, level), 0.25f);
    EXPECT_EQ (source.getTargetValueText (0, 0.75f), "100 %");
    EXPECT_EQ (source.getTargetValueText (1, 0.75f), "");

    source.removeModulationLink (0);
    setLinkField (*link, linkMode, 0.8f);
    EXPECT_EQ (getLinkFieldText (linkMode, getLinkField (*link, linkMode)), "Unipolar");
    EXPECT_EQ (modulated (gain, level), 1);

    source.setParameter (VtoPlugin::bypass, 0);
    EXPECT_EQ (modulated (gain, level), 0.5f);
    source.setParameter (VtoPlugin::bypass, 1);
    EXPECT_EQ (modulated (gain, level), 1);

    source.removeAllLinks();
    EXPECT_EQ (modulated (gain, level), 0.5f);
    EXPECT_EQ (bench.instrument.linkPool.getInUse(), 0u);
}

TEST_F (Links, AModulatorSwitchesAPluginOffAndOn)
{
    source.addModulationLink (&gain, VtoPlugin::bypass, 0);
    EXPECT_EQ (modulated (gain, VtoPlugin::bypass), 0);

    source.setParameter (VtoModulator::modAmount, 0.9f);
    EXPECT_EQ (modulated (gain, VtoPlugin::bypass), 1);
}

TEST_F (Links, ALinkOutlivesNewVoicesAtEitherEndAndARename)
{
    auto* hosted = probe.addEffect ("@Gain", {});
    auto const link = source.addModulationLink (hosted, level, 0);

    std::function<void()> const changes[] {
        [&] { source.rebuildVoices (true, true); }, [&] { probe.rebuildVoices (true, true); },
        [&] { hosted->changeUid ("Renamed"); },     [&] { hosted->rebuildRootVoices(); },
        [&] { probe.setState (stateOf (probe)); },
    };

    for (auto const& change : changes)
    {
        change();
        EXPECT_EQ (modulated (*probe.feedbackPlugin, level), 0.25f) << &change - changes;
        EXPECT_EQ (source.links.getLink (0), link);
        EXPECT_EQ (bench.instrument.linkPool.getInUse(), 1u);
    }

    bench.instrument.deletePlugin ("Renamed");
    EXPECT_EQ (source.links.size(), 0u);
}

TEST_F (Links, LoadedLinksKeepEveryFieldAndThoseWithoutATargetAreLeftOut)
{
    auto const kept = std::string (
        R"({"e":false,"x":false,"k":0.5,"m":0.25,"M":0.75,"t":3,"o":true,"ls":4,"lsa":0.125,"uid":"G","p":5,"s":2})");
    bench.load (json (R"([{"path":"@Gain","uid":"G"}])"),
                json (R"([{"path":"lLFO","uid":"L","bp":true,"customOutputs":["Wobble"],"links":[{"uid":"Gone"},)"
                      + kept + "]}]"));

    auto& loaded = dynamic_cast<VtoModulator&> (*bench.instrument.findPlugin ("L"));
    EXPECT_TRUE (loaded.isParameterBipolar (VtoModulator::modAmount));
    EXPECT_EQ (loaded.getNameAt (0), "Wobble");

    auto& copy = bench.add<VtoModulator> ("lLFO");
    copy.recreateLinks (loaded.links);
    EXPECT_EQ (stateOf (copy).get ("links"), json ("[" + kept + "]"));

    std::vector<Ostrak::ModulationLinkModel> found;
    bench.hub.linkQuery.fire ("G", 3, &found);
    bench.hub.linkQuery.fire ("G", -1, &found);
    ASSERT_EQ (found.size(), 2u);
    EXPECT_EQ (std::tuple (found[0].sourceUid, found[0].amount, found[0].shaper), std::tuple ("L", 0.5f, 0));

    bench.instrument.growLinkPool();
    EXPECT_EQ (bench.instrument.linkPool.getTotal(), 2u * 64 * 4);
}

TEST_F (Links, ACloneDrivesTheSameTargetsByLinksOfItsOwn)
{
    struct Container : ProbeEffect
    {
        using ProbeEffect::ProbeEffect;
        VtoPlugin* clonePlugin (VtoPlugin*) override { return copy; }
        VtoModulator* copy = nullptr;
    } container (&bench.instrument, "Container");

    container.copy = &bench.add<VtoModulator> ("lLFO");
    container.copy->setProgramState (stateOf (source), false);
    setLinkField (*source.addModulationLink (&gain, level, 0), linkMax, 0.5f);

    ScopedValue const inside (source.parentPlugin, static_cast<VtoPlugin*> (&container));
    EXPECT_EQ (source.clone(), container.copy);
    source.removeAllLinks();
    EXPECT_EQ (modulated (gain, level), 0.125f);
}

TEST_F (Links, TheVoicesOfANoteReachOnlyVoicesInTheirOwnLayer)
{
    struct EmptyLayer : VtoLayer
    {
        using VtoLayer::VtoLayer;
        Ostrak::IVoiceManager* createVoiceManager() override { return nullptr; }
    } layer (&bench.instrument, "Layer");

    auto const addTarget = [&] (VtoLayer* owner, uint8_t processingLevel, int parameter)
    {
        auto& target = bench.add ("@Gain");
        target.setLayer (owner);
        target.setProcessingLevel (processingLevel);
        source.addModulationLink (&target, parameter, 0);
        return &target;
    };

    auto* reachable = addTarget (&layer, 0, level);
    addTarget (&layer, 0, VtoPlugin::bypass);
    addTarget (&layer, 1, level);
    addTarget (nullptr, 0, level);
    source.addModulationLink (&layer, VtoPlugin::contextual, 0);

    source.setLayer (&layer);
    source.setProcessingLevel (0);
    source.rebuildVoices (true, true);
    ASSERT_EQ (source.links.size(), 1u);
    EXPECT_EQ (source.links.getLink (0)->targetUid, reachable->getUid());

    reachable->setProcessingLevel (1);
    reachable->rebuildVoices (true, true);
    EXPECT_EQ (source.links.size(), 0u);
}

TEST_F (Links, ATextThatLeadsBackToItselfEnds)
{
    source.parameters[VtoModulator::unused1].text = [&] (float v) { return source.getTargetValueText (0, v); };
    source.addModulationLink (&source, VtoModulator::unused1, 0);
    EXPECT_EQ (source.getTargetValueText (0, 1), "");
}
} // namespace
