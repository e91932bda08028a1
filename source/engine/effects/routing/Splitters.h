// Two fourth-order filters that part a stereo signal into its lows and highs. They look alike, but only the halves of
// the Linkwitz-Riley filter add up flat; those of the other leave a dip of 6 dB where they meet.
#pragma once

#include "engine/dsp/Biquad.h"
#include "engine/dsp/Values.h"
#include "engine/framework/Simd.h"

namespace Vto
{

/** Both halves of both channels are computed at once: low left, low right, high left, high right. */
using Halves = VSimd<float, 4>;

inline Halves lowAndHigh (float low, float high) { return { low, low, high, high }; }

/** Below this, rounding would push the poles of a single-precision section out of the unit circle. */
constexpr float lowestSplit = 0.0001f;

/** Four equal one-pole filters in a row for each half, as two sections in direct form I. */
class TwoBandSplitter
{
public:
    /** Precision 0 and 1 take a cubic and a quartic in place of the tangent. */
    void setFrequency (float cycles, int64_t precision)
    {
        if (! (cycles > 0))
        {
            c = { lowAndHigh (0, 1) };
            return;
        }

        float const x = std::clamp (cycles, lowestSplit, 0.499f), w = (float) (piAs<double> * x);

        // w / tan w
        float const k = precision == 0   ? 1 - ((2.7219f * x + 2.5249f) * x + 0.057052f) * x
                        : precision == 1 ? (((-5.42423f * x + 2.01731f) * x - 3.70625f) * x + 0.0268275f) * x + 1
                                         : w / std::tan (w);

        float const low = w * w, high = k * k, sum = low + high + 2 * k * w;
        Halves const b0 = lowAndHigh (low, high) / sum;
        c = { b0, b0 * lowAndHigh (2, -2), b0, (2 * low - 2 * high) / sum, (low + high - 2 * k * w) / sum };
    }

    Halves process (Halves x)
    {
        Halves const once = section (x, input, between), twice = section (once, between, output);
        input = { x, input.last };
        between = { once, between.last };
        output = { twice, output.last };
        return twice;
    }

    void clear() { input = between = output = {}; }

private:
    struct History
    {
        Halves last, beforeLast;
    };

    Halves section (Halves x, History const& in, History const& out) const
    {
        return c.b0 * x + c.b1 * in.last + c.b2 * in.beforeLast - c.a1 * out.last - c.a2 * out.beforeLast;
    }

    BiquadCoefficients<Halves> c;
    History input, between, output;
};

/** Two Butterworth sections in a row for each half. The halves add up to an allpass. */
class LinkwitzRileySplitter
{
public:
    void setFrequency (float cycles, bool approximate)
    {
        auto const sine = [approximate] (double turns)
        {
            auto const y = (float) (piAs<double> * turns);
            return approximate ? y - (1 - y * y / 20) * (y * y * y / 6) : std::sin (y);
        };

        float const x = cycles > lowestSplit ? std::min (cycles, 0.49f) : lowestSplit;
        float const sin = sine (x), cos = sine (0.5 - x);

        constexpr float damping = 1.4142135f;
        Halves const k = lowAndHigh (cos / sin, sin / cos);
        Halves const b0 = 1 / (damping * k + 1 + k * k), b1 = b0 * lowAndHigh (2, -2);
        first.c = second.c = { b0, b1, b0, (1 - k * k) * b1, (1 - damping * k + k * k) * b0 };
    }

    Halves process (Halves x) { return second.process (first.process (x)); }

    void clear() { first = second = { first.c }; }

private:
    Biquad<Halves> first, second;
};

/** The input may be one of the outputs. A sample that is not finite is forgotten at the end of the piece. */
template <class Splitter>
void split (Splitter& splitter, float** in, float** low, float** high, int frames)
{
    auto running = splitter; // a copy that stays in registers
    Halves y;

    for (int i = 0; i < frames; ++i)
    {
        y = running.process ({ in[0][i], in[1][i], in[0][i], in[1][i] });
        low[0][i] = y[0];
        low[1][i] = y[1];
        high[0][i] = y[2];
        high[1][i] = y[3];
    }

    splitter = running;

    if (! std::isfinite (y[0] + y[1] + y[2] + y[3]))
        splitter.clear();
}

} // namespace Vto
