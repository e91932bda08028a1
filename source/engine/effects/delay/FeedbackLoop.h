// What every loop of the delay family does with the sound on its way back into the line.
#pragma once

#include "engine/effects/delay/Lanes.h"
#include "engine/plugins/Plugin.h"

namespace Vto
{

/** None in the middle of the knob, inverted below. */
inline float feedbackGain (float v, float limit) { return (2 * v - 1) * limit; }

/** The effect that a voice hosts in its loop, for the frames of one piece in their order. */
class HostedEffect
{
public:
    explicit HostedEffect (VtoPlugin::VtoVoice& host) : host (host), isThere (host.feedbackVoice != nullptr) {}

    Lanes process (Lanes x)
    {
        if (! isThere)
            return x;

        Stereo frame = stereoOf (x);
        host.processFeedback (frame, position++);
        return lanesOf (frame);
    }

private:
    VtoPlugin::VtoVoice& host;
    bool const isThere;
    int position = 0;
};

/** Where times in the settings end: far beyond any use, but still memory that can be had. */
constexpr float longestLineMs = 10 * 60 * 1000;

} // namespace Vto
