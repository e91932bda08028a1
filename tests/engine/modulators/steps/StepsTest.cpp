/*
 * Tests the modulators that play, record or blend levels set by the user: a stepper, a drawn
 * curve, an interpolator, a snapshot grid and an XY pad. Expected readings come from counting
 * ticks, 400 a second unless a test changes the sample rate. Several tests save and load in the
 * middle, because what was recorded, learned or selected has to come back unchanged. Recording is
 * the exception in timing: it is tested against the real clock.
 */
#include "engine/modulators/ModulatorBench.h"

#include <thread>

using namespace Vto;
using testing::Each;

namespace
{
TEST (Stepper, GlidesRoundItsLevelsUntilItsGateCloses)
{
    ModulatorBench bench ("lSTEP", R"({"minTimeMs":11,"maxTimeMs":11})");
    bench.set ({ { "Level0", 1 }, { "Level1", 0.5f } });
    // A step of 11 ms glides in four ticks: by 0.25 a tick up to 1, then by 0.125 down to 0.5 and
    // up again.
    EXPECT_THAT (bench.run (10), isAbout ({ 0.25f, 0.5f, 0.75f, 1, 0.875f, 0.75f, 0.625f, 0.5f, 0.625f, 0.75f }));
    EXPECT_THAT (slice (bench.outputs(), 0, 3), isAbout ({ 0.875f, 0.875f, 0 }));

    bench.set ({ { "Retrigger", 1 } });
    bench.set ({ { "Retrigger", 0 } });
    EXPECT_THAT (bench.run (5), isAbout ({ 0.75f, 0.5f, 0.25f, 0, 0 }));

    for (auto const& [smooth, first] : { std::pair (0.5f, 0.103516f), { 1.0f, 0.0f } })
    {
        // The gate is closed first so that the 1 on the next line opens it again and starts a new
        // glide.
        bench.set ({ { "Retrigger", 0 } });
        bench.set ({ { "Smooth", smooth }, { "Retrigger", 1 } });
        // Smoothing bends the glide evenly around its middle, so the first and third readings add
        // up to 1.
        EXPECT_THAT (bench.run (4), isAbout ({ first, 0.5f, 1 - first, 1 }));
    }
}

TEST (Stepper, TakesADivisionForEachStepAndOutlivesAChangeOfRate)
{
    ModulatorBench bench ("lSTEP");
    bench.setTempo (120);
    bench.set ({ { "Tempo sync", 1 }, { "Speed", 1 - bench.it->tempoDivisionTextToValue ("1") }, { "Level0", 1 } });
    bench.setSampleRate (44100);
    bench.tick();

    auto const second = bench.run (400, 2);
    // A beat at 120 bpm is half a second. At 44100 Hz a tick of 128 samples comes about 344.5
    // times a second, so the beat takes 172 ticks, not the 200 of the rate before.
    EXPECT_EQ (loudestFrame (second) + 1, 172);
}

/** A curve that rises from 0 to 1, played by 0.15 at each tick. */
struct Freedraw : testing::Test
{
    // The extra settings are pasted in behind "maxFreq", so they have to start with a comma. The
    // tick at the end plays the first 0.15 of the curve.
    void load (std::string const& settings = {})
    {
        auto program = json (R"({"pluginSettings":{"minFreq":60,"maxFreq":60)" + settings + "}}");
        picojson::array points;

        for (int i = 0; i < 512; ++i)
            points.emplace_back (i / 512.0);

        Ostrak::makeObject (program)["steps"] = picojson::value (points);
        bench.it->setProgramState (program, false);
        bench.tick();
    }

    ModulatorBench bench { "lFreeDrawStepper" };
};

TEST_F (Freedraw, PlaysOnceRoundOrToAndFro)
{
    // The sixth reading is 6 * 0.15 = 0.9. The next step would be 1.05: playing once stays at 1,
    // the loop wraps to 0.05, and the way back starts from 1 and goes down by 0.15.
    std::pair<float, Signal> const modes[] { { 0, { 0.9f, 1, 1, 1 } },
                                             { 0.67f, { 0.9f, 0.05f, 0.2f, 0.35f } },
                                             { 1, { 0.9f, 1, 0.85f, 0.7f } } };
    for (auto const& [mode, expected] : modes)
    {
        bench.set ({ { "Loop", mode } });
        load();
        // The tolerance is a little more than the 1 / 512 between two points of the curve.
        EXPECT_THAT (slice (bench.run (9), 5), isAbout (expected, 0.003f)) << mode;
    }
}

TEST_F (Freedraw, ComesBackFromTheEndWhenSynced)
{
    bench.setTempo (120);
    bench.set ({ { "Loop", 1 }, { "Tempo sync", 1 }, { "Time", bench.it->tempoDivisionTextToValue ("1") } });
    load();
    // A beat has 200 ticks here, so 300 are once up and half of the way down.
    EXPECT_NEAR (bench.run (300, 1).back(), 0.5, 0.01);

    bench.setTempo (128); // a beat lasts 187.5 ticks
    bench.tick();
    float const place = bench.output (1);
    // There and back takes 375 ticks, which makes this exactly a hundred rounds. Losing the half
    // tick of each beat would shift the place.
    bench.tick (100 * 375);
    EXPECT_NEAR (bench.output (1), place, 0.001);
}

TEST_F (Freedraw, JumpsWhenStoppedAndFollowsThePhaseAsASlave)
{
    load (R"(,"releaseJumpMode":2)");
    // A value in the lower half leaves the gate closed, and with this jump mode the output goes to
    // the end of the curve.
    bench.set ({ { "Retrigger", 0.1f } });
    EXPECT_THAT (bench.run (3), Each (1));

    // In slave mode the place comes from "Phase" and not from time: 0.25, doubled by "Speed x", is
    // 0.5. It must stay there after the reload and the tick below.
    bench.set ({ { "Slave Mode", 1 }, { "Phase", 0.25f }, { "Speed x", 0.375f } });
    EXPECT_THAT (bench.outputs(), isAbout ({ 0.5f, 0.5f }));

    bench.set ({ { "Loop", 1 } });
    bench.reload(); // which triggers it
    bench.tick();
    EXPECT_THAT (bench.outputs(), isAbout ({ 0.5f, 0.5f }));
}

TEST_F (Freedraw, RecordsInputsAsLinesToItsEndAndKeepsThem)
{
    load();
    bench.set ({ { "Record", 1 } });
    bench.set ({ { "Input", 1 } });
    EXPECT_EQ (bench.curve (4)[0], 1);

    // The recording lasts 1 / 60 s, about 17 ms of real time, so the next input comes after its
    // end. It closes the stroke with a line from 1 to 0.2, which passes 0.8, 0.6 and 0.4 at the
    // quarters.
    std::this_thread::sleep_for (std::chrono::milliseconds (25));
    bench.set ({ { "Input", 0.2f } });
    EXPECT_EQ (bench.get ("Record"), 0);

    bench.set ({ { "Record", 1 } }); // saved like this, its "Input" is no new stroke
    bench.reload();
    // A program that is no object is refused and must leave the curve as it is.
    EXPECT_FALSE (bench.it->setProgramState (json ("7"), false));
    EXPECT_THAT (bench.curve (4), isAbout ({ 1, 0.8f, 0.6f, 0.4f }, 0.002f));
    EXPECT_EQ (bench.get ("Record"), 0);
}

TEST_F (Freedraw, RecordsInputsThatComeFasterThanItsPoints)
{
    bench.set ({ { "Time", 0 }, { "Record", 1 } }); // 50 ms
    // The deadline keeps the loop from running for ever if the recording does not end by itself.
    auto const giveUp = std::chrono::steady_clock::now() + std::chrono::seconds (2);

    while (bench.get ("Record") == 1 && std::chrono::steady_clock::now() < giveUp)
        bench.set ({ { "Input", 0.5f } });

    // With 512 points in 50 ms, several inputs can fall on one point. None may be left with the
    // old curve.
    EXPECT_THAT (bench.curve (512), Each (0.5f));
}

TEST (Interpolator, JoinsItsLevelsByLinesOrCubics)
{
    // An input of 0.25 is halfway between the first two of three levels, 0 and 1. The line gives
    // 0.5; the cubics also look at the levels around them and give 9/16 and 10/16. The levels are
    // symmetrical, so 0.75 reads the same.
    float const halfwayToSecond[] { 0.5f, 0.5625f, 0.625f };

    for (int mode = 0; mode < 3; ++mode)
    {
        ModulatorBench bench ("lInterp", R"({"npts":3,"interpolationMode":)" + std::to_string (mode) + "}");
        bench.set ({ { "Level2", 1 }, { "Level3", 0 }, { "Input", 0.25f } });
        EXPECT_EQ (bench.output(), halfwayToSecond[mode]);

        bench.set ({ { "Input", 0.75f } });
        EXPECT_EQ (bench.output(), halfwayToSecond[mode]);

        bench.set ({ { "Level3", 0.3f }, { "Input", 1 } });
        EXPECT_EQ (bench.output(), 0.3f);
    }
}

TEST (Snapshots, MorphBetweenTheirCellsAndLoadAsTheyWereSaved)
{
    ModulatorBench bench ("lSNAP", "{}");
    bench.tick (16);

    for (auto const& [x, y, value] : { std::array { 1.0f, 0.0f, 0.4f }, { 0.6f, 1.0f, 0.8f } })
    {
        bench.set ({ { "Select X", x }, { "Y", y }, { "Snapshot", 0 } });
        bench.set ({ { "Input8", value } });
        // The change of "Snapshot" from 0 to 1 stores the inputs in the selected cell, so it has
        // to come after "Input8".
        bench.set ({ { "Snapshot", 1 } });
    }

    bench.set ({ { "X", 0.5f }, { "Y", 0.5f } });
    // The middle weighs four cells alike: (0 + 0.4 + 0 + 0.8) / 4 = 0.3.
    EXPECT_FLOAT_EQ (bench.output (7), 0.3f);

    // This input is not stored in a cell. It has to show at the output and survive the reload,
    // while the grid stays the same.
    bench.set ({ { "Input8", 0.9f } });
    auto const grid = stateOf (*bench.it).get ("pluginSettings").get ("grid");
    bench.reload();
    bench.tick (20);
    EXPECT_EQ (bench.output (7), 0.9f);
    EXPECT_EQ (bench.get ("X"), 0.5f);
    EXPECT_EQ (Ostrak::toJsonText (stateOf (*bench.it).get ("pluginSettings").get ("grid")), Ostrak::toJsonText (grid));
    EXPECT_NEAR (grid.get (128 + 8 + 7).get<double>(), 0.8, 1e-6);
}

TEST (XYControl, WeighsFourSourcesInEachMode)
{
    // With X at 0.25 and Y at 0, the third row is 1 - x, x, 1 - y and y. The last row is 1 minus
    // the squared distance to each corner, at least 0: 1 - 0.0625 = 0.9375 and 1 - 0.5625 =
    // 0.4375.
    Signal const weights[] { { 0.75f, 0.25f, 0.75f, 0.25f },
                             { 1, 1, 0, 0 },
                             { 0.75f, 0.25f, 1, 0 },
                             { 0.951328f, 0.612161f, 0.348019f, 0.142308f },
                             { 0.9375f, 0.4375f, 0, 0 } };
    ModulatorBench bench ("lXY");
    EXPECT_THAT (bench.outputs(), Each (0.5f));

    for (int mode = 0; mode < 5; ++mode)
    {
        bench.set ({ { "Mode", (float) mode / 4 }, { "X mod", 0.25f }, { "Y", 0 } });
        EXPECT_THAT (bench.outputs(), isAbout (weights[mode], 1e-4f)) << mode;
    }

    bench.setSampleRate (96000);
    EXPECT_EQ (bench.get ("X"), 0.25f);
    EXPECT_EQ (bench.get ("Y"), 0);

    bench.it->setProgramState (json (R"({"parameters":[1,0,0,1,0,0,0,1,1,0.33333]})"), false);
    // A mode stored in such a program is scaled by 4/5. The result, times 4, is about 1.07 and so
    // still means mode 1.
    EXPECT_NEAR (bench.get ("Mode"), 0.2667, 1e-4);
}

TEST (XYControl, APlayingOneTakesTheProgramsPosition)
{
    ModulatorBench bench ("lXY");
    bench.set ({ { "X mod", 0.7f } });
    bench.set ({ { "X", 0.3f } });
    picojson::value program;
    bench.it->getProgramState (program, false);
    bench.set ({ { "X mod", 0.1f } });
    EXPECT_EQ (bench.get ("X"), 0.1f);

    bench.it->setProgramState (program, false);
    bench.tick (2);
    // The program was saved at 0.3, so neither the later 0.1 nor the earlier 0.7 from "X mod" may
    // win.
    EXPECT_NEAR (bench.get ("X"), 0.3, 1e-6);
}

TEST (XYControl, LearnsItsControllers)
{
    ModulatorBench bench ("lXY");
    bench.set ({ { "LearnY", 0.1f } });
    bench.send (0xb3, 74, 127);
    EXPECT_EQ (bench.get ("Y"), 1);

    bench.reload();
    bench.send (0xb0, 74, 0);
    bench.send (0xb0, 75, 100);
    // Controller 74 was learned on channel 3 and still moves Y on channel 0 after the reload.
    // Controller 75 was learned by nobody, so X stays in the middle.
    EXPECT_THAT ((Signal { bench.get ("X"), bench.get ("Y") }), isAbout ({ 0.5f, 0 }));
}
} // namespace
