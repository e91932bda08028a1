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

} // namespace Vto
