/*
 * Runs tempo-synced modulators against a simulated host and counts the steps they begin, or
 * compares the places in the song where they begin. The bench prepares a type to step by the beat
 * and turns its output into one signal for each start of a watched step. The tests then change
 * tempo, song position or speed between ticks. Calls to begins() have to follow one another tick
 * by tick, because each compares the output with what the call before it saw.
 */
#include "engine/modulators/ModulatorBench.h"
#include "tools/support/TypeRig.h"

using namespace Vto;

namespace
{
/** A type that takes a beat for each step while the song plays, and an output that shows when a watched step runs. */
struct SteppingBench : ModulatorBench
{
    struct Type
    {
        char const *id, *time;
        ModulatorBench::Values others;
        int output;
        float below, above; // the output while the watched step runs
        int beats;          // from one watched step to the next
    };

    // The bounds 2 and -1 are open ends, so one bound decides in each row: the flip-flop's step
    // runs while its output is above 0.5, the envelope's while its output is below 0.9.
    inline static Type const types[] {
        { "lSTEP", "Speed", { { "Tempo sync", 1 }, { "Level0", 1 } }, 1, 2, 0, 2 },
        { "@FlipFlop", "Time", { { "Tempo sync", 1 }, { "Loop", 1 }, { "Retrigger", 1 } }, 0, 2, 0.5f, 2 },
        { "@ADSRxt", "Sync", { { "Mode", 0.5f }, { "Retrigger", 1 } }, 1, 0.9f, -1, 1 },
    };

    explicit SteppingBench (Type const& type, double tempo = 120) : ModulatorBench (type.id, {}, 44100), type (type)
    {
        setTempo (tempo);
        startTransport();
        render (silence (1280));
        float const beat = it->tempoDivisionTextToValue ("1");
        // Speed runs backwards, with the shortest time at 1, so the division's value has to be
        // mirrored.
        it->setParameter (indexOf (*it, type.time), type.time == std::string ("Speed") ? 1 - beat : beat);

        for (auto const& [name, value] : type.others)
        {
            // Each setting gets a tick of its own, so Retrigger, the last in its lists, meets a
            // modulator that already has its mode.
            render (silence (128));
            it->setParameter (indexOf (*it, name), value);
        }
    }

    /** Renders one tick. True when the watched step has begun in it. */
    bool begins()
    {
        render (silence (128));
        bool const isOn = output (type.output) < type.below && output (type.output) > type.above;
        // Only the change from off to on counts. wasOn starts as true, so a step that is already
        // running at the first call is not taken for a new one.
        return ! std::exchange (wasOn, isOn) && isOn;
    }

    Type const& type;
    bool wasOn = true;
};

TEST (SongGrid, SyncedStepsStayWithTheSongThroughTempoChangesAndJumps)
{
    for (auto const& type : SteppingBench::types)
    {
        SCOPED_TRACE (type.id);
        SteppingBench bench (type);
        double first = NAN;
        bool hasSettled = true;
        int numSteps = 0;

        for (int tick = 0; tick < 20000; ++tick)
        {
            if (tick == 8000)
                bench.setTempo (97.3);
            else if (tick == 14000)
                bench.time.ppqPos += 3.3;

            // The first step after a tempo change or a jump may fall off the grid. It is let
            // through unchecked, and the ones after it are checked again.
            hasSettled &= tick != 8000 && tick != 14000;

            if (! bench.begins())
                continue;

            double const place = bench.time.ppqPos, oneTick = 128 / 44100.0 * bench.time.tempo / 60;
            first = std::isnan (first) ? place : first;

            if (std::exchange (hasSettled, true))
            {
                // The remainder is the distance to the nearest whole beat: 7.98 beats after the
                // first step gives -0.02. The first step stays the reference after the jump by 3.3
                // beats, so a modulator that only counted on would be 0.3 off.
                EXPECT_LE (std::abs (std::remainder (place - first, 1.0)), 2.1 * oneTick) << "tick " << tick;
            }

            ++numSteps;
        }

        // Without this, a modulator that takes no steps would pass.
        EXPECT_GT (numSteps, 40);
    }
}

TEST (SongGrid, NoStepIsGainedOrLostWhileTheTempoMovesOrTheHostTellsNoPlace)
{
    std::pair<char const*, double (*) (int tick)> const tempi[] {
        { "steady", [] (int) { return 131.0; } },
        { "ramp", [] (int tick) { return 120 + 0.004 * tick; } },
        { "tremble", [] (int tick) { return tick % 2 != 0 ? 120 : 120.01; } },
        { "leaps", [] (int tick) { return tick / 100 % 3 != 0 ? 70 : 200.0; } },
    };

    for (auto const& type : SteppingBench::types)
    {
        for (auto const& [name, tempo] : tempi)
        {
            for (bool const tellsPlace : { true, false })
            {
                SCOPED_TRACE (fmt::format ("{} {} {}", type.id, name, tellsPlace));
                SteppingBench bench (type, tempo (0));
                double beats = 0;
                int numSteps = 0;

                for (int tick = 0; tick < 10000; ++tick)
                {
                    bench.setTempo (tempo (tick));

                    if (! tellsPlace)
                        bench.time.flags &= ~(kVstPpqPosValid | kVstBarsValid);

                    numSteps += bench.begins();
                    beats += bench.time.tempo / 60 * 128 / 44100;
                }

                // The watch can begin and end in the middle of a step, which makes up to one step
                // of difference.
                EXPECT_NEAR (numSteps, beats / type.beats, 1.01);
            }
        }
    }
}

TEST (SongGrid, ASpeedThatTremblesTakesNoStepAway)
{
    SteppingBench bench (SteppingBench::types[0], 131);
    int const speed = indexOf (*bench.it, "Speed");
    float const beat = bench.it->getParameter (speed);
    int numSteps = 0;

    for (int tick = 0; tick < 10000; ++tick)
    {
        bench.it->setParameter (speed, beat + (tick % 2 != 0 ? 0.001f : 0));
        numSteps += bench.begins();
    }

    EXPECT_NEAR (numSteps, 10000 * 128 / 44100.0 * 131 / 60 / 2, 1.01);
}

TEST (SongGrid, ALoopedEnvelopeKeepsItsAttackWhileTheTempoTrembles)
{
    for (float const attack : { 0.2f, 0.8f }) // the shortest of the stages, and the longest
    {
        SteppingBench bench (SteppingBench::types[2]);
        bench.set ({ { "Attack", attack } });
        float before = 0, steepest = 0;

        for (int tick = 0; tick < 10000; ++tick)
        {
            bench.setTempo (tick % 2 != 0 ? 120 : 120.01);
            bench.begins();
            // The largest rise within one tick. An attack that is skipped would show as a jump of
            // nearly the whole height.
            steepest = std::max (steepest, bench.output() - std::exchange (before, bench.output()));
        }

        EXPECT_LT (steepest, 0.6f) << attack;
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

        // One second is two whole beats at 120; the extra 12345 samples put the note between
        // beats. A first step that ended on the song's next beat would be too short.
        rig.render (TypeRig::rate + 12345);
        rig.press (60);
        int ticks = 0;

        // The limit ends the wait if the output does not switch.
        for (; ticks < 400 && dynamic_cast<VtoModulator&> (rig.plugin()).getOutputValue (0) == 0; ++ticks)
            rig.render (TypeRig::tick);

        EXPECT_NEAR (ticks, 0.5 * TypeRig::rate / TypeRig::tick, 3) << playing;
    }
}
} // namespace
