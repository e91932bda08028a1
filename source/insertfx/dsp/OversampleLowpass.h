// The oversampling low-pass, one sub-sample at a time.
#pragma once

#include "insertfx/dsp/DistortionUtil.h"
#include "insertfx/dsp/Maths.h"

namespace InsertFx
{
constexpr int oversampling = 4;

/** Two equal Butterworth sections. Each delays by one sub-sample. */
template <typename Sample>
struct OversampleLowpass
{
    struct Section
    {
        Sample band {}, low {};

        Sample process (Sample input)
        {
            const Sample nextLow = low + COEFUPSAMPLE_KW * band;
            band = flushTiny (COEFUPSAMPLE_POLY * band) - COEFUPSAMPLE_KWKR * flushTiny (input + low);
            low = nextLow;
            return -low;
        }
    };

    Sample process (Sample input) { return second.process (first.process (input)); }

    Section first, second;
};
} // namespace InsertFx
