// The fundamental of a block of sound, by the fast lifting wavelet transform: the distance between peaks that stays
// the same when the signal is smoothed and halved.
#pragma once

#include <vector>

namespace Vto
{
class PitchDetector
{
public:
    /** Makes room; detect allocates nothing and looks at no more than this many samples. */
    void prepare (int maxSamples);

    /** In hertz, up to about 3000; 0 for no estimate. */
    float detect (float const* samples, int count, float rate);

private:
    void countDistances (int count, float sign, float threshold, int shortest);
    double commonestDistance (int count, int reach) const;

    std::vector<float> halved;
    std::vector<int> distances; // how often each distance lies between two extremes
};
} // namespace Vto
