/*
 * Feeds small value processors with inputs and compares their outputs with a table. A row names a
 * type, its settings and a series of steps that run in order on one bench, so a step builds on the
 * inputs and the memory left by those before it. The comparator has a test of its own, because it
 * matters there whether a pulse reaches a linked target.
 */
#include "engine/modulators/ModulatorBench.h"

using namespace Vto;

namespace
{
/** Inputs set at one tick, and the first outputs after it. */
struct Step
{
    ModulatorBench::Values inputs;
    Signal outputs;
};

// In the adder rows, 0.6 + 0.3 + 0.7 is cut to 1, while the bipolar sum adds distances from the
// middle: 0.1 + 0.2 + 0 - 0.2 gives 0.6. In the bit operator, bits 1 and 4 make 9 of 15, or 0.6.
// The interpolating selector puts 0.25 at 0.25 * 3 = 0.75, between its first two outputs, which
// share 1 as 0.25 and 0.75.
struct Case
{
    char const *id, *settings;
    // The order counts wherever a type remembers something. The differentiator's second output is
    // 0.5 plus half the change, so going from 0.2 to 0.7 gives 0.75, and a step without inputs
    // brings it back to 0.5.
    std::vector<Step> steps;
};

// clang-format off
Case const cases[] {
    { "nInverter", "", { { { { "Value", 0.3f }, { "Freeze", 1 } }, { 0.7f } } } },
    { "nMultiplier", "", { { { { "Value1", 0.3f }, { "Value2", 0.5f } }, { 0.15f } } } },
    { "nAdder", "", { { { { "Value1", 0.6f }, { "Value4", 0.3f } }, { 0.9f } },
                      { { { "Value2", 0.7f } }, { 1 } },
                      { { { "Bipolar", 1 }, { "Value3", 0.5f } }, { 0.6f } },
                      { { { "Freeze", 1 }, { "Value1", 0 } }, { 0.6f } } } },
    { "nQuant", "", { { { { "Value", 0.5f } }, { 1 } },
                      { { { "Steps", 0.05f }, { "Value", 0.3f } }, { 0.25f } },
                      { { { "Value", 0.4f } }, { 0.5f } } } },
    { "nDifferentiator", "", { { { { "Value", 0.2f } }, { 0, 0.1f } },
                               { { { "Value", 0.7f } }, { 1, 0.75f } },
                               { {}, { 1, 0.5f } },
                               { { { "Value", 0.69f }, { "Boost", 1 } }, { 0, 0 } } } },
    { "nMerger", "", { { { { "Value3", 0.3f } }, { 0.3f } }, { { { "Value1", 0.1f } }, { 0.1f } } } },
    { "nS&H", "", { { { { "Value", 0.3f }, { "Trigger", 0.9f } }, { 1 } },
                    { { { "Trigger", 1 } }, { 0.3f } },
                    { { { "Value", 0.6f } }, { 0.3f } } } },
    { "nVPulse", "", { { { { "Value", 0.3f } }, { 0.3f } }, { {}, { 0 } } } },
    { "nVSelector", "", { { { { "Value", 0.25f } }, { 0, 1, 0, 0 } }, { { { "Value", 1 } }, { 0, 0, 0, 1 } } } },
    { "nVSelector", R"({"interpolationMode":1})", { { { { "Value", 0.25f } }, { 0.25f, 0.75f, 0, 0 } } } },
    { "nVSelector", R"({"interpolationMode":2})", { { { { "Value", 0.5f } }, { 0, 0.70741f, 0.70741f, 0 } } } },
    { "nVSelector", R"({"interpolationMode":1,"nsteps":1})", { { { { "Value", 0.5f } }, { 1 } } } },
    { "nShap", "", { { { { "x2", 1 } }, { 0 } },
                     { { { "Input", 0.75f } }, { 0.5f } },
                     { { { "Shape", 0.75f } }, { 0.71875f } } } },
    { "nBitOperator", "", { { {}, { 0, 0, 0, 0, 1, 0 } },
                            { { { "Bit1", 1 }, { "Bit4", 1 } }, { 0.6f, 1, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 1, 0 } } } },
    { "nBitOperator", R"({"numBits":1})", { { { { "Bit1", 1 }, { "Bit4", 1 } }, { 1, 1, 1, 1, 0, 1 } } } },
    { "nBitOperator", R"({"radioMode":true})", { { { { "Bit1", 1 }, { "Bit2", 1 } }, { 0.8f } } } },
    { "nValueMapper", "", { { { { "Value", 0.5f } }, { 0.75f } } } },
    { "nValueMapper", R"({"mapping":"[0,8]","nsteps":8,"interpolate":true})", { { { { "Value", 0.25f } }, { 0.25f } } } },
    { "nValueMapper", R"({"mapping":"[1, 2.5]","nsteps":0,"interpolate":true})", { { { { "Value", 0.5f } }, { 0.75f } } } },
};
// clang-format on

TEST (ValueProcessors, ComputeTheirOutputs)
{
    for (auto const& [id, settings, steps] : cases)
    {
        ModulatorBench bench (id, settings);

        for (auto const& step : steps)
        {
            bench.set (step.inputs);
            // Only as many outputs are compared as the step lists, so a row can leave out the
            // later ones. The pointer difference gives the position of the failing step in its
            // row.
            EXPECT_THAT (slice (bench.outputs(), 0, (int) step.outputs.size()), isAbout (step.outputs))
                << id << settings << ", step " << &step - steps.data();
        }
    }
}

TEST (Comparator, GivesACrossingToItsLinkThoughTheDisplayReadsFirst)
{
    constexpr int upwards = 2;

    ModulatorBench bench ("nComparator");
    auto& target = bench.add<VtoModulator> ("nMultiplier");
    // Output 2 of the comparator feeds parameter 7 of the multiplier, which passes it on
    // unchanged.
    bench.it->addModulationLink (&target, 7, upwards);
    bench.set ({ { "Value1", 0.2f }, { "Value2", 0.5f } });

    // A rise to 0.6 pulses once and staying above gives nothing more. The fall to 0.1 is silent on
    // this output, and reaching 0.5 exactly already counts as a crossing.
    for (auto const& [value, crossing] : { std::pair (0.4f, 0), { 0.6f, 1 }, { 0.7f, 0 }, { 0.1f, 0 }, { 0.5f, 1 } })
    {
        bench.set ({ { "Value1", value } });
        EXPECT_EQ (target.getOutputValue (0), crossing) << value;
        EXPECT_EQ (bench.output (1), std::max (value, 0.5f));
    }
}
} // namespace
