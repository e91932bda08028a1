#pragma once

// A band-limited step, as the legacy synth's oscillators add it at every edge: its text, and the text read into
// fixed and floating point.

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

/** Four header lines (corner, oversampling, zero crossings, size), then one value to a line. */
extern const std::string MinBlepStepText;

struct MinBlepTable
{
    bool Parse (std::string_view text);

    int64_t size = 0;
    float nzc = 0;        // number of zero crossings
    int64_t nzcFixed = 0; // twice that, Q29
    float corner = 0, oversampling = 0;
    std::vector<int32_t> table; // Q25
};

struct MinBlepFloatTable
{
    bool Parse (std::string_view text);

    int64_t size = 0;
    float nzc = 0, nzcTwice = 0;
    float corner = 0, oversampling = 0;
    std::vector<float> table;
};

extern const MinBlepTable BrasmoorMinBlepTable;
extern const MinBlepFloatTable BrasmoorMinBlepFloatTable;
