#pragma once

// The legacy synth's lookup tables, built when the program loads. The last entry of each is a guard that repeats the
// first, so that an interpolating reader needs no wrap.

#include "legacy/BrasmoorPatch.h"

extern const std::array<int32_t, 8193> BrasmoorSineTableQ24, BrasmoorCosineTableQ24, BrasmoorUnipolarSineTable;
extern const std::array<int32_t, 16385> BrasmoorPowerCurveTableQ25;
extern const std::vector<float> BrasmoorPowerCurveTable, BrasmoorCosineTable, BrasmoorSineTableA, BrasmoorSineTableB;

extern const std::array<BrasmoorPatchRecord, 12> BrasmoorDefaultControllerRecords;

/** Appends the function's values at 0 to numSteps steps, and the guard. */
void MakeFunctionTable (std::vector<float>& table, float (*function) (float), float step, int numSteps = 8192);
