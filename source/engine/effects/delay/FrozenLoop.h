// The sound that a granulator has frozen, as programs hold it.
#pragma once

#include "engine/effects/delay/FrameRing.h"

namespace Vto
{

struct FrozenLoop
{
    /** Turned so that it begins at its glitch point. Empty unless the program has two sides of one length. */
    static FrozenLoop readFrom (picojson::value const& program);

    /** An empty one writes nothing. */
    void writeTo (picojson::value& program) const;

    /** Fills the whole ring from its write position on, stretched to its length. An empty one leaves it alone. */
    void fill (FrameRing& ring) const;

    std::vector<Stereo> frames;
    int glitchPoint = 0; // where the newest frame meets the oldest
};

} // namespace Vto
