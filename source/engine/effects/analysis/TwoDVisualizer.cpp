/*
 * Passes the sound through unchanged and copies each frame into a ring, from the effect's own
 * processRange, as it has no voices.
 */
#include "engine/effects/analysis/TwoDVisualizer.h"

#include "engine/effects/analysis/Listening.h"

namespace Vto
{

TwoDVisualizerEffect::TwoDVisualizerEffect (VtoInstrument* instrument, std::string const& name,
                                            VtoPluginInfo const& info)
    : VtoEffect (instrument, name, info)
{
}

bool TwoDVisualizerEffect::processRange (float** in, float** out, int offset, int frames)
{
    float const* const sides[] { in[0] + offset, in[1] + offset };
    // Index 5 is the right sample of frame 2: 5 & 1 is 1, 5 >> 1 is 2.
    ring.write (2 * frames, [&] (int i) { return sides[i & 1][i >> 1]; });
    passThrough (in, out, offset, frames);
    return true;
}

VtoEffect* newTwoDVisualizer (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new TwoDVisualizerEffect (instrument, name, info);
}

} // namespace Vto
