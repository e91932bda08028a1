#pragma once

// Linear prediction and short-time Fourier processing.

#include "synthfx/core/Stereo.h"

#include <cstdint>
#include <memory>
#include <vector>

namespace Belvik::Qz4M
{
/** An all-pole lattice, for float or Stereo. With several state sets that take turns, a response made for a low rate
    serves a multiple.
*/
template <typename Sample>
class BasicLatticeFilter
{
public:
    /** The coefficients and the gain stay the caller's, who may change them between calls. */
    void configure (const float* reflection, int32_t newOrder, const float* inputGain, int64_t stateSets);
    void reset();
    void process (Sample* samples, int64_t count, int64_t stride);

    Sample processSample (Sample x)
    {
        currentSet = currentSet + 1 < sets ? currentSet + 1 : 0;
        Sample* const s = state.data() + currentSet * (order + 1);
        Sample f = x * *gain;

        for (int32_t i = order; i > 0; --i)
        {
            f -= coefficients[i - 1] * s[i - 1];
            s[i] = coefficients[i - 1] * f + s[i - 1];
        }

        return s[0] = f;
    }

private:
    const float* coefficients = nullptr;
    const float* gain = nullptr;
    int32_t order = 0;
    int64_t sets = 1, currentSet = 0;
    std::vector<Sample> state;
};

using LatticeFilter = BasicLatticeFilter<float>;
using StereoLattice = BasicLatticeFilter<Stereo>;

inline constexpr int32_t highestLpcOrder = 128;

/** Finds the reflection coefficients of a `LatticeFilter` that sounds like the samples; answers the residual's level.
 */
float computeLpc (float* reflection, int32_t order, const float* samples, int32_t count);

/** Mono overlap-add, one frame late. Untouched frames come back at 3 times the input for 4 overlaps, 2.25 for 3. */
class OverlapFFT
{
public:
    OverlapFFT();
    virtual ~OverlapFFT();

    /** n complex bins, real and imaginary parts interleaved. */
    virtual void processFrame (float* spectrum, int32_t n) = 0;

    /** Clears too; allocates and plans only when n changed. */
    void setSize (int32_t n, int32_t overlaps);
    /** Reads the left input and writes both outputs. */
    void process (float* const* in, float* const* out, int64_t frames, int64_t offset);

    /** With a table of n entries, angles from the given index on are turned by amount x entry. */
    const float* phaseTable = nullptr;
    float scatterAmount = 0.0f;
    int32_t firstScatterIndex = 0;

private:
    static constexpr int32_t mostOverlaps = 4;

    struct Frames;

    void transform (float* frame);
    void scatterPhases (float* frame) const;

    std::unique_ptr<Frames> storage;
    std::vector<float> window;
    int32_t size = 0, overlapCount = 0;
    int32_t positions[mostOverlaps] {};
};
} // namespace Belvik::Qz4M
