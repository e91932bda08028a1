/*
 * Estimates pitch in up to six passes over a mean-free copy of the input. Each pass fills a
 * histogram of distances between peaks, then between troughs, and takes the mean of its fullest
 * window as the period. If that disagrees with the pass before, the copy is averaged down to half
 * its length. Both work buffers get their size from prepare, which must come first.
 */
#include "engine/dsp/Pitch.h"

#include <algorithm>
#include <cmath>
#include <numeric>

namespace Vto
{
namespace
{
constexpr int numLevels = 6;
constexpr float highestFrequency = 3000, thresholdShare = 0.75f;
} // namespace

void PitchDetector::prepare (int maxSamples)
{
    halved.assign ((size_t) std::max (maxSamples, 0), 0);
    distances.assign (halved.size(), 0);
}

float PitchDetector::detect (float const* samples, int count, float rate)
{
    count = std::min (count, (int) halved.size());
    if (count < 2)
        return 0;

    auto const mean = (float) (std::accumulate (samples, samples + count, 0.0) / count);
    // One NaN or infinite sample spoils the sum, so this test covers the whole block.
    if (! std::isfinite (mean))
        return 0;

    float largest = 0;
    for (int i = 0; i < count; ++i)
    {
        halved[i] = samples[i] - mean;
        largest = std::max (largest, std::abs (halved[i]));
    }

    double periodBefore = 0;

    for (int level = 0; level < numLevels; ++level)
    {
        // In samples of this level: at 48 kHz 16, 8, 4, 2, 1, 0.
        auto const shortest = (int) (rate / (highestFrequency * (float) (1 << level)));
        std::fill_n (distances.begin(), count, 0);
        countDistances (count, 1, largest * thresholdShare, shortest);
        countDistances (count, -1, largest * thresholdShare, shortest);

        double const period = commonestDistance (count, shortest / 2);
        if (period == 0)
            return 0;
        // A period halves with the rate. 480 Hz at 48 kHz gives 100, then 50; the finer 100 is
        // used.
        if (level > 0 && std::abs (2 * period - periodBefore) <= 2 * shortest)
            return (float) (rate / (periodBefore * (1 << (level - 1))));

        periodBefore = period;
        count /= 2;
        for (int i = 0; i < count; ++i)
            halved[i] = (halved[2 * i] + halved[2 * i + 1]) * 0.5f;
    }

    return 0;
}

// The first peak beyond the threshold in each half-wave of one sign, measured against the two peaks before it.
void PitchDetector::countDistances (int count, float sign, float threshold, int shortest)
{
    int last = -1, lastButOne = -1;
    bool crossed = false;

    for (int i = 1; i + 1 < count; ++i)
    {
        float const before = sign * halved[i - 1], here = sign * halved[i], after = sign * halved[i + 1];
        crossed = crossed || (before <= 0 && here > 0);

        // A peak that comes too soon leaves crossed set, so a later one can still count. Of a
        // plateau the last sample is taken.
        if (! crossed || here < threshold || here < before || here <= after || (last >= 0 && i - last < shortest))
            continue;

        for (int const earlier : { last, lastButOne })
            if (earlier >= 0)
                ++distances[i - earlier];

        lastButOne = last;
        last = i;
        crossed = false;
    }
}

// The mean of the fullest window of the histogram; of equally full ones the first. 0 when it is empty.
double PitchDetector::commonestDistance (int count, int reach) const
{
    double inWindow = 0, sum = 0, most = 0, period = 0;

    for (int entering = 0; entering < count; ++entering)
    {
        inWindow += distances[entering];
        sum += (double) distances[entering] * entering;

        // With a reach of 8 the window holds 17 bins: 83 leaves as 100 enters.
        if (int const leaving = entering - 2 * reach - 1; leaving >= 0)
        {
            inWindow -= distances[leaving];
            sum -= (double) distances[leaving] * leaving;
        }

        if (inWindow > most)
        {
            most = inWindow;
            period = sum / inWindow;
        }
    }

    return period;
}
} // namespace Vto
