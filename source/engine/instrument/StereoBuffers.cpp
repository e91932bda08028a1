#include "engine/instrument/StereoBuffers.h"

namespace Vto
{
namespace
{
template <class Gain>
void addUnderGain (float const* const* from, float* const* to, int frames, Gain gainAt)
{
    float const* __restrict fromLeft = from[0], * __restrict fromRight = from[1];
    float* __restrict toLeft = to[0], * __restrict toRight = to[1];

    for (int i = 0; i < frames; ++i)
    {
        float const gain = gainAt (i);
        toLeft[i] += fromLeft[i] * gain;
        toRight[i] += fromRight[i] * gain;
    }
}
} // namespace

void addStereo (float const* const* from, float* const* to, int frames)
{
    for (int c = 0; c < 2; ++c)
        std::transform (from[c], from[c] + frames, to[c], to[c], [] (float a, float b) { return a + b; });
}

void addStereo (float const* const* from, float* const* to, int frames, float gain, float step)
{
    if (step == 0)
        addUnderGain (from, to, frames, [=] (int) { return gain; });
    else
        addUnderGain (from, to, frames, [=] (int i) { return gain + step * (float) (i + 1); });
}

void addStereo (float const* const* from, float* const* to, int frames, float const* gains, float factor)
{
    addUnderGain (from, to, frames, [=] (int i) { return factor * gains[i]; });
}
} // namespace Vto
