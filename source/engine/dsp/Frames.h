// The frame loops of effects. Input and output may be the same buffers or not; the output is always written.
#pragma once

#include "engine/dsp/Smoother.h"
#include "engine/framework/Simd.h"

namespace Vto
{

/** One frame: left, right. */
using Stereo = VSimd<float, 2>;

/** Applies a scalar curve to both sides: each (x, softClip). */
template <class F>
Stereo each (Stereo x, F f)
{
    return { f (x[0]), f (x[1]) };
}

template <class F>
void forEachFrame (float** in, float** out, int offset, int frames, F frame)
{
    float const *inL = in[0] + offset, *inR = in[1] + offset;
    float *outL = out[0] + offset, *outR = out[1] + offset;

    for (int i = 0; i < frames; ++i)
    {
        Stereo const y = frame (Stereo (inL[i], inR[i]));
        outL[i] = y[0];
        outR[i] = y[1];
    }
}

/** Blends what the kernel makes of each frame into that frame. */
template <class F>
void mixFrames (float** in, float** out, int offset, int frames, float mix, F wet)
{
    forEachFrame (in, out, offset, frames, [&] (Stereo x) { return x + (wet (x) - x) * mix; });
}

template <class F>
void mixFrames (float** in, float** out, int offset, int frames, LinearRamp& mix, F wet)
{
    mix.forEachStretch (frames,
                        [&] (int first, int count, float from, float step)
                        {
                            // Counted, as a running sum would have each frame wait for the one before.
                            forEachFrame (in, out, offset + first, count,
                                          [&, i = 0] (Stereo x) mutable
                                          { return x + (wet (x) - x) * (from + step * (float) ++i); });
                        });
}

template <class F>
void mixFrames (float** in, float** out, int offset, int frames, Smoother& mix, F wet)
{
    Smoother::Block amount (mix);
    forEachFrame (in, out, offset, frames, [&] (Stereo x) { return x + (wet (x) - x) * amount.next(); });
}

/** Blends a finished piece into the dry one, which may be the output. */
inline void mixStereo (float const* const* dry, float const* const* wet, float* const* out, int frames, LinearRamp& mix)
{
    mix.forEachStretch (frames,
                        [&] (int first, int count, float from, float step)
                        {
                            for (int side = 0; side < 2; ++side)
                                for (int i = first; i < first + count; ++i)
                                    out[side][i] =
                                        dry[side][i]
                                        + (wet[side][i] - dry[side][i]) * (from + step * (float) (i - first + 1));
                        });
}

} // namespace Vto
