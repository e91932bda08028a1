#pragma once

#include "synthfx/core/Laws.h"

namespace Belvik::Qz4M
{
/** The plain state-variable filter, for a float or for several lanes. */
template <typename Sample>
struct TwoPole
{
    Sample band {}, low {};

    /** The coefficient is about 2 pi x frequency / rate, the damping 1 / Q. Answers the high band. */
    template <typename Coefficient>
    Sample process (Sample x, Coefficient coefficient, float damping)
    {
        const Sample high = x - low - damping * band;
        band += coefficient * high;
        low += coefficient * band;
        return high;
    }
};

/** Limited so that a fixed tuning stays stable at low rates, for dampings up to 2. */
inline float twoPoleCoefficient (float radiansPerSecond, float rate)
{
    return std::min (radiansPerSecond / rate, 0.75f);
}
} // namespace Belvik::Qz4M
