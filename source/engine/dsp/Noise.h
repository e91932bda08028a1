// Random numbers and noise from the generator that all plug-ins of the engine share.
#pragma once

#include "engine/framework/Singletons.h"

#include <cmath>

namespace Vto
{

/** From -1 to just below 1. The generator's low bits repeat soon, so they are left out. */
inline float randomBipolar() { return ((float) (Ostrak::nextRandom() >> 16) - 32768) / 32768; }

/** From 0 to just below 1. */
inline float randomUnipolar() { return (float) (Ostrak::nextRandom() >> 16) / 65536; }

class NoiseGenerator
{
public:
    enum Colour
    {
        white,
        pink,
        red
    };

    /** Silence for an unknown colour. */
    float tick (int colour)
    {
        switch (colour)
        {
            case white: return 0.999f * randomBipolar();
            case pink: return nextPink();
            case red: return walkOn (0.1f * randomBipolar());
            default: return 0;
        }
    }

private:
    // Three one-pole filters, each with noise of its own, whose sum falls by about 3 dB an octave.
    float nextPink()
    {
        p0 = 0.99765f * p0 + 0.099046f * randomBipolar();
        p1 = 0.963f * p1 + 0.2965164f * randomBipolar();
        p2 = 0.57f * p2 + 1.0526913f * randomBipolar();
        return p0 + p1 + p2 + 0.1848f * randomBipolar();
    }

    // A random walk that turns round at -1 and 1.
    float walkOn (float step) { return walk += std::abs (walk + step) > 1 ? -step : step; }

    float walk = 0, p0 = 0, p1 = 0, p2 = 0;
};

} // namespace Vto
