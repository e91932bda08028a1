// What every loop of the delay family does with the sound on its way back into the line.
#pragma once

#include "engine/plugins/Plugin.h"

#include <limits>

namespace Vto
{

/** A sample that is no number would go round a loop for ever. */
template <size_t numLanes>
VSimd<float, numLanes> finiteOrZero (VSimd<float, numLanes> x)
{
    for (float& lane : x.lane)
        lane = std::abs (lane) <= std::numeric_limits<float>::max() ? lane : 0;

    return x;
}

/** None in the middle of the knob, inverted below. */
inline float feedbackGain (float v, float limit) { return (2 * v - 1) * limit; }

/** The effect that a voice hosts in its loop, for the frames of one piece in their order. */
class HostedEffect
{
public:
    explicit HostedEffect (VtoPlugin::VtoVoice& host) : host (host), isThere (host.feedbackVoice != nullptr) {}

    Stereo process (Stereo x)
    {
        if (! isThere)
            return x;

        Stereo frame = x; // only this copy has to leave the registers
        host.processFeedback (frame, position++);
        return frame;
    }

private:
    VtoPlugin::VtoVoice& host;
    bool const isThere;
    int position = 0;
};

/** Where times in the settings end: far beyond any use, but still memory that can be had. */
constexpr float longestLineMs = 10 * 60 * 1000;

} // namespace Vto
