/*
 * Runs the envelopes, the ramp and the flip-flop tick by tick and compares their outputs with
 * values worked out from the stage times. Most times are pinned through settings, so that a stage
 * lasts a known number of ticks. At the bench's usual rate a tick is 2.5 ms, at 44100 Hz about 2.9
 * ms. Setting parameters through the bench also runs one tick, so a run that follows starts with
 * the value after that tick.
 */
#include "engine/modulators/ModulatorBench.h"

using namespace Vto;

namespace
{
TEST (Adsr, RunsThroughItsStagesAtTheirTimes)
{
    ModulatorBench bench ("@ADSR", {}, 44100);
    bench.set ({ { "Retrigger", 1 } });
    EXPECT_THAT (bench.run (5), isAbout ({ 0.532891f, 0.694961f, 0.799869f, 0.9f, 1 }));

    // Output 1 tells the stage by a number: 0.4 is the hold and 0.8 the sustain.
    auto const stages = bench.run (2000, 1);
    EXPECT_EQ (std::count (stages.begin(), stages.end(), 0.4f), 645 - 1); // the hold began with the attack's last tick
    EXPECT_THAT (bench.outputs(), isAbout ({ 0.5f, 0.8f, 0.5f }));

    bench.set ({ { "Retrigger", 0 } });
    auto const release = bench.run (140);
    EXPECT_EQ (std::find (release.begin(), release.end(), 0) - release.begin(), 133);
}

TEST (Adsr, FollowsItsKnobsWhileItRunsUnlessToldNotTo)
{
    for (bool const follows : { true, false })
    {
        ModulatorBench bench ("@ADSR", follows ? "{}" : R"({"realtimeTimeChanges":false})");
        bench.set ({ { "Retrigger", 1 } });
        bench.tick (2100);
        // After 2100 ticks the envelope is in its sustain, at 0.5. With realtimeTimeChanges off it
        // keeps that level until the next trigger.
        bench.set ({ { "Sustain", 0.8f } });
        EXPECT_EQ (bench.output(), follows ? 0.8f : 0.5f);
    }
}

TEST (Envelopes, ThatRunOnceAreTriggeredByTheNotesThatTheirModeChooses)
{
    for (auto const* id : { "@ADSR", "@ADSRxt" })
    {
        for (int mode = 0; mode < 4; ++mode)
        {
            for (uint32_t const numHeld : { 1u, 2u })
            {
                ModulatorBench bench (id, R"({"globalTriggeringMode":)" + std::to_string (mode) + "}");
                bench.instrument.notes.held = numHeld;
                bench.send (0x90, 60, 100);
                bench.tick (50);
                // Mode 0 takes no note, mode 1 a note that is held alone, mode 2 one that joins
                // another, and mode 3 either.
                EXPECT_EQ (bench.output() > 0, mode == 3 || mode == (int) numHeld) << id << mode << numHeld;

                // A note-on with velocity 0 is a note-off in MIDI.
                bench.send (0x90, 60, 0);
                bench.tick (200);
                EXPECT_EQ (bench.output(), 0) << id;
            }
        }
    }
}

TEST (Envelopes, TakeTheTimesOfAProgramThatMovesNoKnob)
{
    for (auto const* id : { "@ADSR", "@ADSRxt" })
    {
        ModulatorBench bench (id);
        // The program changes the limits of the attack time but no parameter, so the envelope has
        // to work out its times again without a knob to prompt it. 2000 ms are 800 ticks, counted
        // at stage 0.2.
        bench.it->setProgramState (json (R"({"pluginSettings":{"minAttackTime":2000,"maxAttackTime":2000}})"), false);
        bench.set ({ { "Retrigger", 1 } });

        auto const stages = bench.run (1000, 1);
        EXPECT_NEAR ((double) std::count (stages.begin(), stages.end(), 0.2f), 800, 1) << id;
    }
}

TEST (Envelopes, DrawTheirOutlineToItsEnd)
{
    ModulatorBench adsr ("@ADSR",
                         R"({"maxAttackTime":1000,"maxDecayTime":1000,"minReleaseTime":1000,"maxHoldTime":1000})");
    adsr.set (
        { { "Attack", 1 }, { "Hold", 1 }, { "Decay", 1 }, { "Release", 1e-4f }, { "Curve1", 0 }, { "Curve2", 0 } });
    // Each stage takes a fifth of the width, two points: attack to 1, hold, decay to 0.5, sustain,
    // release to 0. The sustain has no time of its own but is drawn as wide as the others.
    EXPECT_THAT (adsr.curve (11), isAbout ({ 0, 0.5f, 1, 1, 1, 0.75f, 0.5f, 0.5f, 0.5f, 0.25f, 0 }));

    ModulatorBench abrupt ("@ADSRxt", R"({"minReleaseTime":0,"maxReleaseTime":0})");
    // A release without length still has to bring the last point down to 0, and a curve of one
    // point leaves no distance between points to divide by.
    EXPECT_EQ (abrupt.curve (64).back(), 0);
    EXPECT_NEAR (peakOf (abrupt.curve (640)), 1, 0.01);
    EXPECT_TRUE (isFinite (abrupt.curve (1)));
}

/** Straight stages of two ticks each, which take three, and no delay. */
struct ExtendedEnvelope : testing::Test
{
    ExtendedEnvelope()
    {
        // At 0 each time knob gives its minimum of 6 ms, or 2.4 ticks, and each curve is straight.
        bench.set ({ { "Delay", 0 },
                     { "Attack", 0 },
                     { "Decay1", 0 },
                     { "Decay2", 0 },
                     { "Release", 0 },
                     { "Attack Curve", 0 },
                     { "Decay1 curve", 0 },
                     { "Decay2 curve", 0 },
                     { "Release curve", 0 } });
    }

    ModulatorBench bench { "@ADSRxt", R"({"minAttackTime":6,"minDecay1Time":6,"minDecay2Time":6,"minReleaseTime":6})" };
};

TEST_F (ExtendedEnvelope, SustainsLoopsOrRunsOnce)
{
    Signal const endings[] { { 0.5f, 0.5f, 0.5f, 0.5f, 0.5f }, { 0.5f, 0.25f, 0, 0, 0.5f }, { 0.5f, 0.25f, 0, 0, 0 } };

    for (int mode = 0; mode < 3; ++mode)
    {
        // Retrigger gets a new value above a half in each round, so each round starts the envelope
        // again from 0.
        bench.set ({ { "Mode", (float) mode / 2 }, { "Retrigger", 0.6f + 0.1f * (float) mode } });
        EXPECT_THAT (bench.run (9), isAbout ({ 0, 0.5f, 1, 1, 0.875f, 0.75f, 0.75f, 0.625f, 0.5f }));
        // After the release, the loop starts to rise again with the fifth value, while the single
        // run stays at 0.
        EXPECT_THAT (bench.run (5), isAbout (endings[mode])) << mode;
    }
}

TEST_F (ExtendedEnvelope, CurvesAStageAndReleasesFromASustainThatWasMoved)
{
    bench.set ({ { "Attack Curve", 1 }, { "Retrigger", 1 } });
    EXPECT_THAT (bench.run (3), isAbout ({ 0, 0.625f, 1 }));

    bench.tick (20);
    bench.set ({ { "Sustain", 0.8f } });
    bench.set ({ { "Retrigger", 0 } });
    // The release halves 0.8, so it starts from the moved sustain and not from the earlier 0.5.
    EXPECT_THAT (bench.run (4), isAbout ({ 0.8f, 0.4f, 0, 0 }));
}

TEST_F (ExtendedEnvelope, FitsIntoADivisionTimesItsScale)
{
    bench.set ({ { "Sync", bench.it->tempoDivisionTextToValue ("1") }, { "Timescale", 0.75f }, { "Mode", 1 } });
    bench.reload();
    bench.it->setProcessingLevel (1);
    bench.set ({ { "Retrigger", 1 } });

    auto const values = bench.run (500);
    // The search skips the first value, which is 0 because the attack starts there.
    EXPECT_NEAR ((double) (std::find (values.begin() + 1, values.end(), 0) - values.begin()), 400 + 3, 4);
}

TEST (Ramp, RisesOnceForEachTriggerAlongItsShape)
{
    ModulatorBench bench ("@Ramp", R"({"minTime":11,"maxTime":11})");
    EXPECT_EQ (bench.output(), 1);

    bench.set ({ { "Shape", 0.75f }, { "Retrigger", 1 } });
    EXPECT_THAT (bench.run (5), isAbout ({ 0.466797f, 0.71875f, 0.873047f, 1, 1 }));
    // The drawing begins at 0, a point that the run has already passed, and leaves out the end at
    // 1.
    EXPECT_THAT (bench.curve (4), isAbout ({ 0, 0.466797f, 0.71875f, 0.873047f }));
}

TEST (Ramp, KeepsItsScheduleWhenSyncedAndWhatHasElapsedWhenTheTempoChanges)
{
    ModulatorBench bench ("@Ramp", {}, 44100);
    bench.setTempo (120);
    bench.set ({ { "Tempo sync", 1 }, { "Time", bench.it->tempoDivisionTextToValue ("1") } });

    for (auto const& [secondTempo, length] : { std::pair (120, 172), { 60, 344 } })
    {
        bench.set ({ { "Retrigger", 0.5f + (float) length / 1000 } });
        bench.tick (99);
        bench.setTempo (secondTempo);
        auto const rest = bench.run (300);
        // A beat at 120 is 172 ticks, at 60 it is 344. When the tempo halves after 100 ticks,
        // those 100 stay as they are and 244 follow; keeping the elapsed share instead would end
        // the ramp earlier.
        EXPECT_EQ (100 + std::find (rest.begin(), rest.end(), 1) - rest.begin(), length);
    }
}

TEST (FlipFlop, SwitchesAfterItsTimeOnceOrInALoop)
{
    ModulatorBench bench ("@FlipFlop", R"({"minTime":8,"maxTime":8})");
    bench.reload(); // which triggers it
    // 8 ms make three ticks. The run begins without a tick before it, so it shows all three zeros,
    // while below set() has used up one of them.
    EXPECT_THAT (bench.run (8), isAbout ({ 0, 0, 0, 1, 1, 1, 1, 1 }));

    bench.set ({ { "Retrigger", 1 }, { "Loop", 1 } });
    EXPECT_THAT (bench.run (9), isAbout ({ 0, 0, 1, 1, 1, 0, 0, 0, 1 }));
}
} // namespace
