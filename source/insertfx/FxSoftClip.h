// The library's asymmetric soft clipper.
#pragma once

#include "insertfx/dsp/Block.h"

namespace InsertFx
{
/** Linear from -0.65 to 0.75; beyond, a parabola bends each side into a plateau near 0.95. For floats and frames. */
template <typename Sample>
inline Sample FxSoftClip (Sample v)
{
    const Sample upper = v > 1.15f ? 0.0001f * v + 0.95f : 2.8748124f * v - 1.249875f * (v * v) - 0.70305467f;
    const Sample lower = v < -1.25f ? 0.0001f * v - 0.95f : 2.083225f * v + 0.83325005f * (v * v) + 0.35204816f;
    const Sample linear = ((v > -1e-16f) & (v < 1e-16f)) ? Sample {} : v;
    return v > 0.75f ? upper : (v < -0.65f ? lower : linear);
}

inline StereoBlock softClipped (StereoBlock block)
{
    for (auto& frame : block)
        frame = FxSoftClip (frame);
    return block;
}
} // namespace InsertFx
