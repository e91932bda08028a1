/*
 * Fills the synth's lookup tables and the twelve default controller records during static
 * initialization. Sine, Cosine and PowerCurve feed two builders: MakeFixedPointTable scales a
 * function into an integer array of fixed size, and MakeFunctionTable appends float values to a
 * vector. The constants at the end run these builders in the order in which they are defined, so
 * one may use another only if it stands above it.
 */
#include "legacy/BrasmoorTables.h"

#include <cmath>

namespace
{
constexpr int cycleSteps = 8192, curveSteps = 16384;
constexpr float radiansPerStep = 0.0007669904f;
// The phase step in units of 2^-28 radians. The largest product, 8191 * 205887 = 1686420417, still
// fits into 32 bits; a finer scale or many more steps would overflow.
constexpr int32_t radiansPerStepQ28 = 205887;

float Sine (float phase) { return std::sin (phase); }
float Cosine (float phase) { return std::cos (phase); }
float PowerCurve (float x) { return (1.0f - std::pow (x, 0.1f) * 0.9703543f) * 2.0f; }

float GetFixedPointPhase (int step) { return float (step * radiansPerStepQ28) * 0x1p-28f; }

template <size_t steps, class Function>
std::array<int32_t, steps + 1> MakeFixedPointTable (Function valueAtStep)
{
    std::array<int32_t, steps + 1> table {};
    for (size_t i = 0; i < steps; ++i)
        table[i] = int32_t (valueAtStep (int (i)));
    // The guard is copied, not computed. For the power curve that matters: it holds the value at
    // 0, which is 2, and not the value at the end of the curve.
    table.back() = table.front();
    return table;
}

std::vector<float> MakeTable (float (*function) (float), float step, int numSteps = cycleSteps)
{
    std::vector<float> table;
    MakeFunctionTable (table, function, step, numSteps);
    return table;
}

BrasmoorPatchRecord MakeControllerRecord (int32_t controller, int32_t codeNumber, const char* code, float low = 0.0f,
                                          float high = 127.0f)
{
    BrasmoorPatchRecord record;
    record.controller = controller;
    record.codeNumber = codeNumber;
    record.flags = 1;
    // Every range starts out as 0 to 127, and only the first can be narrowed, as the last record
    // below does with 53 to 74.
    record.ranges.fill ({ 0.0f, 127.0f });
    record.ranges[0] = { low, high };
    record.code = code;
    return record;
}
} // namespace

void MakeFunctionTable (std::vector<float>& table, float (*function) (float), float step, int numSteps)
{
    // The end point is included, so with the guard 8192 steps append 8194 values, one more than
    // the fixed-point tables hold.
    for (int i = 0; i <= numSteps; ++i)
        table.push_back (function (float (i) * step));
    table.push_back (function (0.0f));
}

const std::array<int32_t, 8193> BrasmoorSineTableQ24 =
    MakeFixedPointTable<cycleSteps> ([] (int i) { return Sine (GetFixedPointPhase (i)) * 0x1p24f; });
const std::array<int32_t, 8193> BrasmoorCosineTableQ24 =
    MakeFixedPointTable<cycleSteps> ([] (int i) { return Cosine (GetFixedPointPhase (i)) * 0x1p24f; });
// Shifts the sine from -1..1 to 0..10: phase 0 gives 5 * 2^24 = 83886080, and the peak of 10 *
// 2^24 = 167772160 fits into 32 bits.
const std::array<int32_t, 8193> BrasmoorUnipolarSineTable = MakeFixedPointTable<cycleSteps> (
    [] (int i) { return (Sine (GetFixedPointPhase (i)) * 0.5f + 0.5f) * (10 * 0x1p24f); });
const std::array<int32_t, 16385> BrasmoorPowerCurveTableQ25 =
    MakeFixedPointTable<curveSteps> ([] (int i) { return PowerCurve (float (i) * 2.0f / curveSteps) * 0x1p24f; });

const std::vector<float> BrasmoorPowerCurveTable = MakeTable (PowerCurve, 2.0f / curveSteps, curveSteps);
const std::vector<float> BrasmoorCosineTable = MakeTable (Cosine, radiansPerStep);
const std::vector<float> BrasmoorSineTableA = MakeTable (Sine, radiansPerStep);
// A copy of the table above, which must therefore be defined first.
const std::vector<float> BrasmoorSineTableB = BrasmoorSineTableA;

const std::array<BrasmoorPatchRecord, 12> BrasmoorDefaultControllerRecords {
    MakeControllerRecord (82, 32, "enva"), MakeControllerRecord (83, 33, "envd"),
    MakeControllerRecord (28, 34, "envs"), MakeControllerRecord (29, 35, "envr"),
    MakeControllerRecord (81, 30, "vfad"), MakeControllerRecord (74, 22, "vffc"),
    MakeControllerRecord (71, 24, "vffr"), MakeControllerRecord (1, 66, "vibp"),
    MakeControllerRecord (2, 2, "rng1"),   MakeControllerRecord (3, 3, "rng2"),
    MakeControllerRecord (10, 44, "mxpn"), MakeControllerRecord (128, 71, "pbnd", 53.0f, 74.0f),
};
