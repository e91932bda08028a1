/*
 * Checks the other LFO types by their exact output where it can be worked out, and by bounds where
 * it is random or chaotic. Each test sets up a bench with one modulator, changes parameters by
 * name and then collects readings tick by tick. Most expected numbers rest on 400 ticks a second,
 * at which 100 Hz makes a cycle of four. Long runs look for errors that would build up slowly.
 */
#include "engine/modulators/ModulatorBench.h"

using namespace Vto;
using testing::Each;

namespace
{
/** A cycle of four ticks. */
std::string fastRamp (std::string const& more = {})
{
    return R"({"minFreq":100,"maxFreq":100,"shapes":"[1]")" + more + "}";
}

TEST (ExtendedLfo, BendsItsPhase)
{
    ModulatorBench bench ("lLFX", R"({"minFreq":20,"maxFreq":20,"shapes":"[1]"})");
    bench.set ({ { "Shape Control", 1 }, { "Retrigger", 1 } });
    // The phase p grows by 0.05 a tick, so the last four readings are at 0.8 to 0.95. The expected
    // values are 2 to the power of -30 (1 - p): 2^-6 at 0.8 and 2^-3 at 0.9.
    EXPECT_THAT (slice (bench.run (20), 16), isAbout ({ 0.015625f, 0.044194f, 0.125f, 0.353553f }, 1e-4f));
}

TEST (ExtendedLfo, HoldsOrJoinsRandomLevelsAndAlwaysDrawsTheSame)
{
    ModulatorBench bench ("lLFX", R"({"minFreq":100,"maxFreq":100})");
    bench.set ({ { "Shape", 5 / 6.0f }, { "Retrigger", 1 } });
    auto const held = bench.run (16);

    for (size_t i = 1; i < held.size(); ++i)
        EXPECT_EQ (held[i] != held[i - 1], i % 4 == 0) << i;

    bench.set ({ { "Shape", 1 }, { "Retrigger", 0.9f } });
    auto const joined = bench.run (9);
    // Readings 4 and 8 begin two cycles, so reading 6 is halfway along the line between their
    // levels.
    EXPECT_NEAR (joined[6], (joined[4] + joined[8]) / 2, 1e-6);

    // Drawing the curve must repeat itself and leave the shared random state alone, or a display
    // would alter what is heard. The loudness check rules out a flat curve, which would repeat as
    // well.
    auto const shared = Ostrak::globalRandomState.load();
    EXPECT_EQ (bench.curve (256), bench.curve (256));
    EXPECT_GT (rmsOf (bench.curve (256)), 0.2);
    EXPECT_EQ (Ostrak::globalRandomState, shared);
}

TEST (ExtendedLfo, RunsOnceForEachNoteAndLeavesThatModeAsItsSettingSays)
{
    // The output at the tick at which "OneShot" goes off: after the shot, and in the middle of one.
    std::array<float, 2> const outcomes[] { { 0, 0.5f }, { 0, 0 }, { 0, 0 }, { 0, 0.5f } };

    for (int rule = 0; rule < 4; ++rule)
    {
        ModulatorBench bench ("lLFX", fastRamp (R"(,"retriggerWhenDisablingOneShot":)" + std::to_string (rule)));

        for (size_t const midway : { 0u, 1u })
        {
            bench.set ({ { "OneShot", 1 }, { "NoteOn Retrig", 1 } });
            bench.send (0x90, 60, 100);

            // Both cases use up one tick here. The second one brings the midway shot to 0.25, so
            // going on gives 0.5 and starting over gives 0.
            if (bench.tick(); midway)
                bench.tick();
            else
                EXPECT_THAT (bench.run (6), isAbout ({ 0, 0.25f, 0.5f, 0.75f, 0.75f, 0.75f }));

            bench.set ({ { "OneShot", 0 } });
            EXPECT_NEAR (bench.output(), outcomes[rule][midway], 1e-5) << rule;
        }
    }
}

TEST (ExtendedLfo, FadesInFromNoDepthAlsoWhenBipolar)
{
    for (uint32_t const bipolarMode : { 0u, 2u })
    {
        ModulatorBench bench ("lLFX", R"({"maxFadeinTime":0.01})");
        auto& target = bench.add<VtoModulator> ("nInverter");
        bench.it->bipolarMode = bipolarMode;
        bench.it->addModulationLink (&target, 7, 0);
        bench.set ({ { "Max", 0 }, { "FadeIn", 1 } });
        // The fade starts with the trigger, so its length and the "Max" level are set beforehand.
        bench.set ({ { "Retrigger", 1 } });

        // The fade of 0.01 s spans four ticks, a quarter of the depth each, and then stays full.
        for (float const depth : { 0.25f, 0.5f, 0.75f, 1.0f, 1.0f })
        {
            EXPECT_NEAR (target.getOutputValue (0), depth, 1e-5) << bipolarMode;
            bench.tick();
        }
    }
}

TEST (FastSineLfo, TurnsFromItsStartPhaseAndKeepsItsSize)
{
    ModulatorBench bench ("lFSLFO", R"({"minFreq":100,"maxFreq":100})");
    bench.set ({ { "Start Phase", 0.25f } });
    bench.reload();
    EXPECT_THAT (bench.outputs(), isAbout ({ 0.5f, 1 }));
    EXPECT_THAT (bench.run (4), isAbout ({ 0.5f, 0, 0.5f, 1 }));

    bench.set ({ { "Speed x", 0.1f } });
    bench.tick (100000);
    // The two outputs are a point on a circle of radius 0.5 around (0.5, 0.5). Rounding errors
    // that added up over 100000 turns would move it inwards or outwards.
    EXPECT_NEAR (std::hypot (bench.output (0) - 0.5, bench.output (1) - 0.5), 0.5, 1e-5);
}

TEST (ChaoticLfos, StayOnTheirAttractorAtEverySpeed)
{
    for (auto const* id : { "LorenzLfo", "RosslerLfo" })
    {
        for (auto const& [speed, factor] : { std::pair (0.6f, 0.5f), { 0.83f, 0.5f }, { 0.86f, 0.5f }, { 1.0f, 1.0f } })
        {
            ModulatorBench bench (id, {}, 44100);
            bench.set ({ { "Speed", speed }, { "Speed x", factor }, { "Range", 0.2f } });
            bench.tick (3000);
            auto const swing = difference (bench.run (4000), constant (0.5f, 4000));
            // The lower bound fails if the system comes to rest, the upper one if it runs away
            // from its usual range.
            EXPECT_GT (rmsOf (swing), 0.05) << id << " " << speed;
            EXPECT_LT (peakOf (swing), 0.4) << id << " " << speed;
        }
    }
}

TEST (ChaoticLfos, TakeTheirConstantsFromAPatch)
{
    ModulatorBench bench ("LorenzLfo", R"({"r":10})"); // no chaos: x comes to rest at the root of b (r - 1)
    bench.set ({ { "Speed", 1 }, { "Range", 1 } });
    bench.reload();
    bench.tick (1000);
    // With b at 8/3 and r at 10, x rests at the root of 8/3 * 9 = 24, about 4.9, and the output
    // lies 0.245 from the middle. It may settle on either side, hence the absolute value.
    EXPECT_NEAR (std::abs (bench.output() - 0.5), std::sqrt (24.0) / 20, 1e-3);
}

TEST (RandomModulator, StandsStillAtSpeedZeroAndElseDrawsOnceInACycle)
{
    ModulatorBench bench ("lRAND");
    auto const first = bench.outputs();
    EXPECT_THAT (first, Each (testing::FloatNear (0.75f, 0.25f)));
    EXPECT_NE (first[0], first[3]);
    EXPECT_THAT (bench.run (5000), Each (first[0]));

    bench.set ({ { "Change speed", 1 } });
    auto values = bench.run (410);
    // std::unique drops neighbours that are equal, so this counts runs of one value. A draw every
    // 20 ticks gives 410 / 20 = 20.5, which is 21 runs with the last one cut short.
    EXPECT_EQ (std::unique (values.begin(), values.end()) - values.begin(), 21);
}

TEST (SyncedLfos, StayOnTheBeatForHours)
{
    for (auto const& [id, settings] :
         { std::pair ("lLFO", R"({"shapes":"[1]"})"), { "lLFX", R"({"shapes":"[1]"})" }, { "lFSLFO", "{}" } })
    {
        ModulatorBench bench (id, settings);
        bench.setTempo (131);
        bench.set ({ { "Tempo sync", 1 }, { "Speed", bench.it->tempoDivisionTextToValue ("1") }, { "Speed x", 0.5f } });
        bench.tick (100);

        auto const place = bench.outputs();
        // At 131 bpm these are 1310 beats of about 183.2 ticks each. A beat rounded to whole ticks
        // would have drifted far from its place by then.
        bench.tick (10 * 60 * 400); // ten minutes, which are whole beats
        EXPECT_THAT (bench.outputs(), isAbout (place)) << id;
    }
}
} // namespace
