// What holds for every effect and modulator. A type is tested here as soon as it can be created.
#include "engine/TypeBench.h"
#include "support/RealtimeProbe.h"

using namespace Vto;

namespace
{
/** Calls with a fresh bench and the one plug-in on it. */
template <class F>
void forEachType (F call)
{
    for (auto const& type : allTypes())
    {
        SCOPED_TRACE (type.id);
        TypeBench bench;

        if (OwnedPlugin<VtoEffect> (bench.effects.createPlugin (type.id, {})))
            call (bench, bench.add (type.id));
        else if (OwnedPlugin<VtoModulator> (bench.modulators.createPlugin (type.id, {})))
            call (bench, bench.add<VtoModulator> (type.id));
    }
}

/** Takes every parameter but the bypass through its range while a tone plays. */
void sweepParameters (TypeBench& bench, VtoPlugin& plugin, Signal const& tone, Signal& left, Signal& right)
{
    for (float value : { 1.0f, 0.4f, 0.0f })
    {
        for (int index = VtoPlugin::tempoSync; index < plugin.getNumParameters(); ++index)
        {
            plugin.setParameter (index, value);
            left = right = tone;
            bench.render (left, right);

            auto* modulator = dynamic_cast<VtoModulator*> (&plugin);
            float const output =
                left.back() + right.back() + (modulator != nullptr ? modulator->getOutputValue (0) : 0);
            ASSERT_TRUE (std::isfinite (output)) << plugin.getParameterName (index) << " at " << value;
        }
    }
}

TEST (EveryType, SavesWhatItLoaded)
{
    forEachType (
        [] (TypeBench& bench, VtoPlugin& plugin)
        {
            for (int index = VtoPlugin::contextual; index < plugin.getNumParameters(); ++index)
                plugin.setParameter (index, 0.25f);

            auto const uid = plugin.getUid(), saved = plugin.getState (false);
            bench.reload();
            EXPECT_EQ (bench.instrument.findPlugin (uid)->getState (false), saved);
        });
}

TEST (EveryType, PlaysWithoutAllocatingOrLocking)
{
    forEachType (
        [] (TypeBench& bench, VtoPlugin& plugin)
        {
            Signal tone = sine (0.01, 512), left = tone, right = tone;
            RealtimeProbe const probe;
            sweepParameters (bench, plugin, tone, left, right);
            EXPECT_EQ (probe.GetAllocations() + probe.GetLocks() + probe.GetWaits(), 0);
        });
}

TEST (EveryType, SurvivesSenselessSettings)
{
    for (auto const* nonsense : { "0", "-5", "37", "1e30", "-1e30", "\"text\"", "[[],7]", "null" })
    {
        SCOPED_TRACE (nonsense);

        forEachType (
            [&] (TypeBench& bench, VtoPlugin& plugin)
            {
                auto state = stateOf (plugin);

                for (auto& setting : Ostrak::makeObject (Ostrak::makeObject (state)["pluginSettings"]))
                    setting.second = json (nonsense);

                ASSERT_TRUE (plugin.setState (state));
                plugin.rebuildVoices (true, true);

                Signal tone = sine (0.01, 256), left, right;
                sweepParameters (bench, plugin, tone, left, right);

                for (int index = 0; index < plugin.getNumParameters(); ++index)
                    plugin.getParameterDisplay (index, 1);
            });
    }
}
} // namespace
