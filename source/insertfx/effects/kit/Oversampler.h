// Runs a waveshaper at four times the sample rate.
#pragma once

#include "insertfx/dsp/Block.h"
#include "insertfx/dsp/OversampleLowpass.h"

namespace InsertFx
{
/** What DistortionUtilShape4x carries from block to block. */
struct Oversampler
{
    void reset()
    {
        DistortionUtilInit();
        *this = {};
    }

    Frame previous {};
    OversampleLowpass<Frame> before, after;
};

/** Drives the block, interpolates linearly (one sample late), low-passes, shapes, low-passes again and decimates.
    The shaper sees the sub-samples in the order of time, so it may have a state. */
template <typename Shaper>
void DistortionUtilShape4x (StereoBlock& block, float drive, Oversampler& state, Shaper&& shaper)
{
    std::array<Frame, oversampling * blockSize> stream;
    Oversampler local = state; // can stay in registers

    for (int n = 0; n < blockSize; ++n)
    {
        const Frame driven = block[n] * drive;

        for (int step = 0; step < oversampling; ++step)
        {
            const float progress = float (step) / oversampling;
            stream[oversampling * n + step] =
                local.before.process ((1.0f - progress) * local.previous + progress * driven);
        }

        local.previous = driven;
    }

    for (auto& frame : stream)
        frame = local.after.process (shaper (frame));

    for (int n = 0; n < blockSize; ++n)
        block[n] = stream[oversampling * n];

    state = local;
}
} // namespace InsertFx
