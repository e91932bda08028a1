#pragma once

#include "synthfx/core/Module.h"
#include "synthfx/reverb/AllpassChains.h"
#include "synthfx/reverb/Switching.h"

namespace Belvik::Qz4M
{
/** The late part of the room reverb: four allpass chains that feed each other. */
class StereoReverbTail
{
public:
    StereoReverbTail();

    void setSampleRate (float rate);
    void clear();

    /** Takes effect behind a fade, or with `settle`. */
    void setRoom (float newSize, float newDensity);
    void settle();
    bool isSettled() const { return fade.isSettled(); }

    Stereo process (Stereo x)
    {
        const Quad late = lines.output;
        lines.process (Quad { x[0], x[1], x[0], x[1] } + decay.process (crossFeed (late)), fade.next());
        const Quad y = late * fullWeight.next() + lines.tap * tapWeight.next();
        return Stereo { y[0], y[1] } + Stereo { y[2], y[3] };
    }

    void endControlPeriod();

    BandDecay decay;
    Glide tapWeight, fullWeight; ///< of the middle of the chains and of their ends

private:
    AllpassChains lines;
    SwitchFade fade { 1.0e-5f };
    float size = 1.0f, density = 1.0f;
};
} // namespace Belvik::Qz4M
