#include "engine/modulators/ModulatorBench.h"
#include "tools/support/TypeRig.h"

using namespace Vto;

namespace
{
TEST (SongGrid, SyncedStepsStayWithTheSongThroughTempoChangesAndJumps)
{
    struct
    {
        char const *id, *time;
        ModulatorBench::Values others;
        int output;
        float below, above; // the output while the watched step runs
    } const cases[] { { "lSTEP", "Speed", { { "Tempo sync", 1 }, { "Level0", 1 } }, 1, 2, 0 },
                      { "@FlipFlop", "Time", { { "Tempo sync", 1 }, { "Loop", 1 }, { "Retrigger", 1 } }, 0, 2, 0.5f },
                      { "@ADSRxt", "Sync", { { "Mode", 0.5f }, { "Retrigger", 1 } }, 1, 0.9f, -1 } };

    for (auto const& c : cases)
    {
        SCOPED_TRACE (c.id);
        ModulatorBench bench (c.id, {}, 44100);
        bench.setTempo (120);
        bench.startTransport();
        float const beat = bench.it->tempoDivisionTextToValue ("1");
        bench.render (silence (1280));
        bench.it->setParameter (indexOf (*bench.it, c.time), c.time == std::string ("Speed") ? 1 - beat : beat);

        for (auto const& [name, value] : c.others)
        {
            bench.render (silence (128));
            bench.it->setParameter (indexOf (*bench.it, name), value);
        }

        double first = NAN;
        bool wasOn = true, hasSettled = true;
        int numSteps = 0;

        for (int tick = 0; tick < 20000; ++tick)
        {
            if (tick == 8000)
                bench.setTempo (97.3);
            else if (tick == 14000)
                bench.time.ppqPos += 3.3;

            hasSettled &= tick != 8000 && tick != 14000;
            bench.render (silence (128));
            bool const isOn = bench.output (c.output) < c.below && bench.output (c.output) > c.above;

            if (std::exchange (wasOn, isOn) || ! isOn)
                continue;

            double const place = bench.time.ppqPos, oneTick = 128 / 44100.0 * bench.time.tempo / 60;
            first = std::isnan (first) ? place : first;

            if (std::exchange (hasSettled, true))
            {
                EXPECT_LE (std::abs (std::remainder (place - first, 1.0)), 2.1 * oneTick) << "tick " << tick;
            }

            ++numSteps;
        }

        EXPECT_GT (numSteps, 40);
    }
}

TEST (SongGrid, ANotesFirstStepIsAsLongAsTheOthersWhereverInTheSongItBegins)
{
    for (bool const playing : { false, true })
    {
        TypeRig rig ("@FlipFlop", TypeRig::Setup { {}, true, 2 });
        rig.setTempo (120);
        rig.set ("Tempo sync", 1);
        rig.set ("Time", rig.plugin().tempoDivisionTextToValue ("1"));

        if (playing)
            rig.startTransport();

        rig.render (TypeRig::rate + 12345);
        rig.press (60);
        int ticks = 0;

        for (; ticks < 400 && dynamic_cast<VtoModulator&> (rig.plugin()).getOutputValue (0) == 0; ++ticks)
            rig.render (TypeRig::tick);

        EXPECT_NEAR (ticks, 0.5 * TypeRig::rate / TypeRig::tick, 3) << playing;
    }
}
} // namespace
