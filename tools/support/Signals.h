// Sounds to feed, and measures to take of what comes out. Frequencies are cycles per frame: 440.0 / 48000.
#pragma once

#include <algorithm>
#include <cmath>
#include <complex>
#include <numeric>
#include <random>
#include <vector>

namespace signals
{
using Signal = std::vector<float>;

/** valueAt (frame) for each frame. */
template <class F>
Signal generate (int frames, F valueAt)
{
    Signal samples ((size_t) frames);

    for (int i = 0; i < frames; ++i)
        samples[(size_t) i] = (float) valueAt (i);

    return samples;
}

inline Signal silence (int frames) { return Signal ((size_t) frames); }
inline Signal constant (float level, int frames) { return Signal ((size_t) frames, level); }

inline Signal impulse (int frames, int at = 0, float level = 1)
{
    auto samples = silence (frames);
    samples.at ((size_t) at) = level;
    return samples;
}

/** Each sample is its own frame number, so an output tells how late it is. */
inline Signal frameNumbers (int first, int frames)
{
    return generate (frames, [=] (int i) { return first + i; });
}

inline Signal sine (double cyclesPerFrame, int frames, float level = 1)
{
    return generate (frames, [=] (int i) { return level * (float) std::sin (2 * M_PI * cyclesPerFrame * i); });
}

/** White, within the level. */
inline Signal noise (int frames, float level = 1, unsigned seed = 1)
{
    std::mt19937 random (seed);
    return generate (frames, [&] (int) { return std::uniform_real_distribution (-level, level) (random); });
}

/** Frames [from, to). */
inline Signal slice (Signal const& samples, int from, int to = -1)
{
    return { samples.begin() + from, to < 0 ? samples.end() : samples.begin() + to };
}

inline Signal difference (Signal a, Signal const& b)
{
    std::transform (a.begin(), a.end(), b.begin(), a.begin(), std::minus {});
    return a;
}

inline bool isFinite (Signal const& samples)
{
    return std::all_of (samples.begin(), samples.end(), [] (float x) { return std::isfinite (x); });
}

/** A sample that is no number counts as the loudest, so that it fails every bound. */
inline int loudestFrame (Signal const& samples)
{
    auto const isQuieter = [] (float a, float b) { return std::abs (a) < std::abs (b) || std::isnan (b); };
    return (int) (std::max_element (samples.begin(), samples.end(), isQuieter) - samples.begin());
}

inline float peakOf (Signal const& samples) { return std::abs (samples[(size_t) loudestFrame (samples)]); }

/** The sharpest bend: a step of 0.1 gives 0.1, a low tone or a fade next to nothing. */
inline float clickIn (Signal const& samples)
{
    float sharpest = 0;

    for (size_t i = 2; i < samples.size(); ++i)
        sharpest = std::max (sharpest, std::abs (samples[i] - 2 * samples[i - 1] + samples[i - 2]));

    return sharpest;
}

inline double dot (Signal const& a, Signal const& b) { return std::inner_product (a.begin(), a.end(), b.begin(), 0.0); }
inline double rmsOf (Signal const& samples) { return std::sqrt (dot (samples, samples) / (double) samples.size()); }
inline double correlation (Signal const& a, Signal const& b)
{
    return dot (a, b) / std::sqrt (dot (a, a) * dot (b, b));
}
inline double toDecibels (double gain) { return 20 * std::log10 (gain); }

/** The amplitude of one frequency, through a Hann window. */
inline double levelAt (Signal const& samples, double cyclesPerFrame)
{
    std::complex<double> total;
    auto const count = (double) samples.size();

    for (size_t i = 0; i < samples.size(); ++i)
        total += samples[i] * (1 - std::cos (2 * M_PI * (double) i / count))
                 * std::polar (1.0, 2 * M_PI * cyclesPerFrame * (double) i);

    return 2 * std::abs (total) / count;
}

/** Of a wave that rises through zero once a period; 0 with less than one period. */
inline double frequencyOf (Signal const& samples)
{
    double first = 0, last = 0;
    int periods = -1;

    for (size_t i = 1; i < samples.size(); ++i)
    {
        if (samples[i - 1] < 0 && samples[i] >= 0)
        {
            last = (double) i - samples[i] / (samples[i] - samples[i - 1]);
            first = ++periods == 0 ? last : first;
        }
    }

    return periods > 0 ? periods / (last - first) : 0;
}
} // namespace signals
