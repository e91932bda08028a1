// Random numbers from the generator that all plug-ins of the engine share.
#pragma once

#include "engine/framework/Singletons.h"

namespace Vto
{

/** From -1 to just below 1. The generator's low bits repeat soon, so they are left out. */
inline float randomBipolar() { return ((float) (Ostrak::nextRandom() >> 16) - 32768) / 32768; }

} // namespace Vto
