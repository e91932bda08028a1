// What every loop of the delay family does with the sound on its way back into the line.
#pragma once

#include "engine/effects/delay/QuadFrames.h"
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

    Quad process (Quad x)
    {
        if (! isThere)
            return x;

        Stereo frame = stereoOf (x);
        host.processFeedback (frame, position++);
        return quadOf (frame);
    }

private:
    VtoPlugin::VtoVoice& host;
    bool const isThere;
    int position = 0;
};

/** In prepare() only. A global voice will write all of its ring and takes the memory at once; of the voices for notes
    most never play. */
template <class Buffer, class... Lengths>
void prepareRing (VtoPlugin::VtoVoice const& voice, Buffer& ring, Lengths... lengths)
{
    ring.resize (lengths...);

    if (voice.manager->getNumVoices() == 1)
        ring.makeResident();
}

/** Where times in the settings end: far beyond any use, but still memory that can be had. */
constexpr float longestLineMs = 10 * 60 * 1000;

} // namespace Vto
