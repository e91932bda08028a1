// For oscillators that run at 1, 2 or 4 times the sample rate, in one of two qualities.
#pragma once

#include "engine/dsp/HalfBand.h"
#include "engine/dsp/WithConstant.h"
#include "engine/plugins/Settings.h"

#include <algorithm>

namespace Vto
{

/** Makes one sample of 2^doublings calls of next(). */
template <class T>
class Decimator
{
public:
    template <int doublings, class F>
    T pull (F const& next)
    {
        if constexpr (doublings == 0)
        {
            return next();
        }
        else
        {
            T const earlier = pull<doublings - 1> (next);
            return stages[doublings - 1].process (earlier, pull<doublings - 1> (next));
        }
    }

private:
    HalfBand<T, 19> stages[2];
};

/** What a voice takes from the settings when it starts. */
struct RenderQuality
{
    static constexpr int mostDoublings = 2;

    int doublings = 0;
    bool quintic = false;

    float inverseFactor() const { return 1.0f / (float) (1 << doublings); }

    /** Calls render (doublings, quintic) with both as constants. */
    template <class F>
    void select (F render) const
    {
        withConstant<mostDoublings + 1> (doublings, [&] (auto n)
                                         { quintic ? render (n, std::true_type()) : render (n, std::false_type()); });
    }
};

struct OversamplingSettings : Settings
{
    bool hiq = false;             // a quintic in place of the cubic for a sine
    int64_t oversampleAmount = 0; // doublings of the rate
    float frequencySmoothingTimeMs = 0;

    OversamplingSettings()
    {
        add ("hiq", hiq);
        add ("oversampleAmount", oversampleAmount);
        add ("frequencySmoothingTimeMs", frequencySmoothingTimeMs);
    }

    RenderQuality quality() const
    {
        return { (int) std::clamp<int64_t> (oversampleAmount, 0, RenderQuality::mostDoublings), hiq };
    }
};

/** The coefficient (the input's share) of a one-pole that was designed for 44.1 kHz, at another rate. The cubic is
    a fit that leaves 0 to 1 at low rates, where the filter would run away. */
inline float convertOnePole (float h, float rate)
{
    float const r = rate / 44100, c = 1 / r, b = (r - 1) * c * c, a = 8 / (r + 1) - 2 * b - 4 * c;
    return std::clamp (((a * h + b) * h + c) * h, 0.0f, 1.0f);
}

} // namespace Vto
