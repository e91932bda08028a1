/*
 * Runs the basic LFO one control tick at a time and compares its output with phases worked out by
 * hand. The sample rate is chosen so that a tick is a round fraction of a second, which makes a
 * phase step simply the frequency divided by 400. Beyond the running output, the tests cover tempo
 * sync, the reading of older programs and the curve drawn for the display.
 */
#include "engine/TypeBench.h"
#include "engine/plugins/Curve.h"

using namespace Vto;
using testing::FloatNear;
using testing::Pointwise;

namespace
{
/** At this rate a control tick is 1/400 s. */
constexpr float roundRate = 51200;

// The value is read before the tick, so the first entry is the output as it stands at the call. On
// return the bench is the full number of ticks further on.
Signal outputs (TypeBench& bench, VtoModulator& modulator, int ticks)
{
    Signal values;
    for (int i = 0; i < ticks; ++i, bench.tick())
        values.push_back (modulator.getOutputValue (0));
    return values;
}

TEST (Lfo, RunsThroughEachShapeFromItsStartPhase)
{
    // At 100 Hz a cycle lasts four ticks and the fifth reading is the start again. Two rows are
    // equal because those shapes agree at the quarter points.
    Signal const cycles[] { { 1, 0.75f, 0.5f, 0.25f, 1 },
                            { 0, 0.25f, 0.5f, 0.75f, 0 },
                            { 0, 0.5f, 1, 0.5f, 0 },
                            { 0, 0.5f, 1, 0.5f, 0 },
                            { 0, 0, 1, 1, 0 } };

    for (int shape = 0; shape < 5; ++shape)
    {
        TypeBench bench (roundRate);
        auto& lfo = bench.add<VtoModulator> ("lLFO", R"({"minFreq":100,"maxFreq":100,"shapes":"[0,1,2,3,4]"})");
        bench.set (lfo, "Shape", (float) shape / 4);
        bench.set (lfo, "Retrigger", 1);
        EXPECT_THAT (outputs (bench, lfo, 5), Pointwise (FloatNear (1e-5f), cycles[shape])) << shape;
    }
}

TEST (Lfo, ASingleShotHoldsItsLastValueAndFreezeAnyValue)
{
    TypeBench bench (roundRate);
    auto& lfo = bench.add<VtoModulator> ("lLFO", R"({"minFreq":60,"maxFreq":60,"oneShot":true})"); // "Ramp Up" first
    bench.tick();
    // The phase moves by 60 / 400 = 0.15 a tick. The shot stays at 0.75 from the sixth reading on
    // instead of starting over.
    EXPECT_THAT (outputs (bench, lfo, 8),
                 Pointwise (FloatNear (1e-5f), Signal { 0, 0.15f, 0.3f, 0.45f, 0.6f, 0.75f, 0.75f, 0.75f }));

    bench.set (lfo, "Retrigger", 1);
    bench.tick();
    bench.set (lfo, "Freeze", 1);
    EXPECT_THAT (outputs (bench, lfo, 3), testing::Each (FloatNear (0.15f, 1e-5f)));
}

TEST (Lfo, ARandomPhaseStartsAnywhereInTheCycle)
{
    TypeBench bench;
    auto& lfo = bench.add<VtoModulator> ("lLFO");
    bench.set (lfo, "Random Phase", 0.1f); // anything but 0
    Signal starts;

    for (int i = 1; i <= 100; ++i)
    {
        // Every value differs from the one before, because setting the same value twice would be
        // no change and so no restart.
        bench.set (lfo, "Retrigger", 0.5f + (float) i / 200); // each change above the middle restarts
        starts.push_back (lfo.getOutputValue (0));
    }
    // The bounds ask for a start below 0.2 and one above 0.8. With even odds, a hundred draws miss
    // such a fifth of the cycle about twice in ten billion runs.
    EXPECT_NEAR (*std::min_element (starts.begin(), starts.end()), 0.1, 0.1);
    EXPECT_NEAR (*std::max_element (starts.begin(), starts.end()), 0.9, 0.1);
}

TEST (Lfo, FollowsTheTempo)
{
    TypeBench bench (roundRate);
    auto& lfo = bench.add<VtoModulator> ("lLFO", "{}");
    EXPECT_EQ (textOf (lfo, "Speed", 0.25f), "0.18 Hz");

    bench.set (lfo, "Tempo sync", 1);
    bench.set (lfo, "Speed", lfo.tempoDivisionTextToValue ("1"));
    bench.set (lfo, "Speed x", 0.625f);
    EXPECT_EQ (lfo.getParameterNumSteps (indexOf (lfo, "Speed")), 26);

    for (float bpm : { 120.0f, 90.0f })
    {
        bench.setTempo (bpm);
        bench.tick (2);
        auto const ramp = outputs (bench, lfo, 2);
        // The multiplier at 0.625 doubles the speed: 120 bpm gives 2 * 2 / 400 = 0.01 a tick and
        // 90 bpm gives 0.0075. Both readings have to lie in one cycle, since a wrap between them
        // would make the difference negative.
        EXPECT_NEAR (ramp[1] - ramp[0], 2 * bpm / 60 / 400, 1e-6);
    }
}

TEST (Lfo, ReadsOlderPrograms)
{
    TypeBench bench;
    auto& lfo = bench.add<VtoModulator> ("lLFO", R"({"startPhases":[0.5,0.5]})");
    auto const settings = Ostrak::getMember (stateOf (lfo), "pluginSettings");
    EXPECT_EQ (settings.get ("startPhases"), json ("[-1.0,-1.0,0.0,0.5,0.5]"));
    EXPECT_EQ (settings.get ("shapes").to_str(), "[1,2,3,4]");

    // One without settings runs at half speed, and what the user makes of that is kept.
    int const multiplier = indexOf (lfo, "Speed x");
    lfo.setProgramState (json ("{}"), false);
    EXPECT_EQ (lfo.getParameterDisplay (multiplier, lfo.getParameter (multiplier)), "/2");

    lfo.setParameter (multiplier, 1);
    // The state saved here has settings, so loading it must not halve the speed a second time.
    lfo.setState (stateOf (lfo));
    EXPECT_EQ (lfo.getParameter (multiplier), 1);
}

TEST (Lfo, RedrawsItsCurveAfterAChange)
{
    TypeBench bench;
    auto& lfo = bench.add<VtoModulator> ("lLFO");
    auto& curve = dynamic_cast<DrawnCurve&> (lfo);
    std::unique_ptr<Ostrak::SampleProvider> const points (curve.getWaveformProvider (0, 100, 2));
    EXPECT_EQ (points->getValue (25), 0);

    bench.set (lfo, "Speed", 1);
    // The speed does not change what one cycle looks like, so the points need no new drawing.
    EXPECT_FALSE (points->update (curve.changeCounter));

    bench.set (lfo, "Shape", 0.5f);
    EXPECT_TRUE (points->update (curve.changeCounter));
    EXPECT_EQ (points->getValue (25), -1);
    // An index past the last of the 100 points gives the last one.
    EXPECT_EQ (points->getValue (1000), points->getValue (99));
}
} // namespace
