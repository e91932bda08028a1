// How a whole piece of a stereo signal joins another.
#pragma once

#include "engine/dsp/Smoother.h"
#include "engine/dsp/Values.h"
#include "engine/instrument/StereoBuffers.h"

namespace Vto
{

/** The output may be the dry signal. */
inline void mixStereo (float** dry, float** wet, float** out, int frames, float amount)
{
    for (int c = 0; c < 2; ++c)
        std::transform (dry[c], dry[c] + frames, wet[c], out[c], [=] (float x, float y) { return mix (x, y, amount); });
}

/** Adds a piece under a gain that may be gliding. */
inline void addScaled (float const* const* from, float* const* sum, int frames, Smoother& gain)
{
    auto const add = [=] (auto nextGain)
    {
        for (int i = 0; i < frames; ++i)
        {
            float const now = nextGain();
            sum[0][i] += from[0][i] * now;
            sum[1][i] += from[1][i] * now;
        }
    };

    if (! gain.settled)
    {
        Smoother::Block gliding (gain);
        add ([&] { return gliding.next(); });
    }
    else if (gain.target != 0)
    {
        add ([steady = gain.target] { return steady; });
    }
}

} // namespace Vto
