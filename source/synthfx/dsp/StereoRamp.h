#pragma once

#include "synthfx/core/Stereo.h"

namespace Belvik::Qz4M
{
/** A pair of values that is set at control ticks and moves in straight lines between them. */
struct StereoRamp
{
    Stereo value {}, step {};

    void steer (Stereo target, int frames) { step = (target - value) / float (frames); }
    Stereo next() { return value += step; }
};
} // namespace Belvik::Qz4M
