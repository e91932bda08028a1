// The smallest filters: a one-pole low-pass, a DC blocker, and a state-variable filter that cannot leave its range.
#pragma once

#include "engine/dsp/Frames.h"
#include "engine/dsp/Values.h"

#include <algorithm>
#include <cmath>
#include <type_traits>

namespace Vto
{

/** The gain of a trapezoidal integrator, prewarped so that the cutoff lands where it is asked for. */
inline float prewarp (float cycles) { return (float) std::tan (piAs<double> * (double) cycles); }

/** A sample or a frame, held within -bound to bound. */
template <class T>
T limitedTo (float bound, T x)
{
    if constexpr (std::is_floating_point_v<T>)
        return std::clamp (x, T (-bound), T (bound));
    else
        return each (x, [bound] (float side) { return std::clamp (side, -bound, bound); });
}

/** Trapezoidal; the high-pass is the input less the low-pass. */
template <class T>
struct OnePole
{
    float g = 0, h = 1;
    T state {}, last {}; // what flows into the integrator, on top of the last output; that output

    void setCutoff (float cycles)
    {
        float const before = g;
        g = prewarp (std::clamp (cycles, 0.0f, 0.4999f));
        h = 1 / (1 + g);

        // An open filter takes in far more treble than it puts out. A lower cutoff would play it.
        if (g < before)
            state = state * (g / before);
    }

    void clear() { state = last = T {}; }

    T lowPass (T x)
    {
        T const held = last + state;
        last = (x * g + held) * h;
        state = last - held;
        return last;
    }
};

template <class T>
struct DcBlocker
{
    float keep = 1;
    T lastIn {}, lastOut {};

    void setCutoff (float hz, float rate)
    {
        float const k = hz / rate;
        keep = 1 - k / (0.5f / pi + k);
    }

    T process (T x)
    {
        lastOut = (lastOut + x - lastIn) * keep;
        lastIn = x;
        return lastOut;
    }
};

/** A trapezoidal state-variable filter whose low-pass stays within -1 to 1. process() fills low, band and high. */
template <class T>
struct ClampedSvf
{
    float g = 0, damping = 1;
    T low {}, band {}, high {}, s1 {}, s2 {};

    void set (float cycles, float newDamping)
    {
        g = prewarp (std::clamp (cycles, 0.0f, 0.499f));
        damping = newDamping;
        c1 = 1 / (1 + damping * g);
        c3 = g * c1;
        c2 = 1 / (1 + g * c3);
    }

    void process (T x)
    {
        low = limitedTo (1, ((x * g + s1) * c3 + s2) * c2);
        band = ((x - low) * g + s1) * c1;
        high = x - low - band * damping;
        s1 = high * g + band;
        s2 = band * g + low;
    }

private:
    float c1 = 1, c2 = 1, c3 = 0;
};

} // namespace Vto
