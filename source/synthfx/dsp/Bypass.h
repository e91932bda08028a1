#pragma once

#include "synthfx/dsp/Followers.h"

namespace Belvik::Qz4M
{
/** Switches a stage on and off without a click. While it is off it does not run. */
class Bypass
{
public:
    /** `reset` switches at once. */
    void setOn (bool reset, bool isOn, float rate)
    {
        constexpr float seconds = 0.01f;
        share.moveTo (isOn ? 0.0f : 1.0f, int (seconds * rate));

        if (reset)
            share.snap();
    }

    bool isOff() const { return share.get() == 1.0f; }

    /** Once a frame: what `stage (x)` answers, as far as it is on. Its input does not set in at once, or a filter would
        ring. */
    template <typename Stage>
    Stereo process (Stereo x, Stage&& stage)
    {
        if (! share.isMoving())
            return isOff() ? x : stage (x);

        const float passed = share.next();
        return lerp (stage ((1.0f - square (square (passed))) * x), x, passed);
    }

private:
    LinearRamp share; ///< of the input in the output
};
} // namespace Belvik::Qz4M
