// The laws that turn a parameter's value of 0 to 1 into an index, a range, a gain or a text.
#pragma once

#include <algorithm>
#include <cmath>
#include <functional>
#include <string>
#include <vector>

namespace Vto
{

template <class F>
inline constexpr F piAs = (F) 3.14159265358979323846;
inline constexpr float pi = piAs<float>;

inline float mix (float low, float high, float v) { return low + (high - low) * v; }

/** The entry that v selects from a list: always a valid index, 0 for an empty list. */
inline int choose (float v, int count)
{
    if (count < 2 || ! (v > 0))
        return 0;

    return std::min ((int) (std::min (v, 1.0f) * (float) (count - 1) + 0.5f), count - 1);
}

/** Rounds, ties to even. */
inline int nearest (float x) { return (int) std::lrint (x); }

/** Nine powers of two from 1/16 to 16; a speed divisor is the inverse. */
float speedFactor (float v);
std::string speedFactorText (float v);

/** 1, 1/2, 1/4 or 1/8: down by no to three octaves. */
float subOctave (float v);

/** A parameter's text function that shows the entry which choose() selects. */
std::function<std::string (float)> choiceText (std::vector<std::string> texts);

/** A content file's path without extension and sorting numbers: "01-Halls/03-Big.wav" is "Halls/Big". */
std::string contentDisplayName (std::string const& path);

/** min at 0 and max at 1, bent by a power of 1 to 4. */
struct PowerLaw
{
    float min, max;
    int power = 1;

    float at (float v) const
    {
        float bent = v;
        for (int i = 1; i < power; ++i)
            bent *= v;
        return mix (min, max, bent);
    }

    /** The inverse of at(); 0 below min and for an empty range. */
    float valueOf (float shown) const;
};

/** The number in a typed text, behind any letters: 2.5 of "x2.5". 0 without one. */
float firstNumberIn (std::string const& text);

/** The value of a typed time: "350 ms" or "1.5 s". A bare number is milliseconds unless that is below the range. */
float timeFromText (PowerLaw const& milliseconds, std::string const& text);

inline float decibelsToRatio (float db) { return std::exp (db * 0.115129255f); }

/** Where settings in decibels end: far beyond any use, but still a finite factor. */
constexpr float loudestSettingDb = 200;

/** Unlike the ratio, a gain is silence below -96 dB. */
inline float decibelsToGain (float db) { return db < -96 ? 0 : decibelsToRatio (db); }

/** Never below -150 dB. */
inline float gainToDecibels (float gain) { return gain < 3.1622776e-8f ? -150 : std::log (gain) * 8.685889f; }

/** "-oo" below -60 dB. */
std::string gainToDecibelText (float gain);

/** Continues a function given on 0 to 1 as a sine continues its first quarter; 0 where x is not finite. */
template <class Quarter>
float evaluateQuarterWave (Quarter quarter, float x)
{
    float t = std::abs (x);
    bool negative = x < 0;

    if (! (t <= 4))
        t = std::isfinite (t) ? std::fmod (t, 4.0f) : 0;

    if (t > 2)
    {
        t -= 2;
        negative = ! negative;
    }

    float const y = quarter (t > 1 ? 2 - t : t);
    return negative ? -y : y;
}

/** sin (t * pi / 2) for t from 0 to 1, from a cubic (level 0) to exact (level 4). In a filter the levels sound
    different. */
template <int level>
float sineInFirstQuarter (float t)
{
    static_assert (level >= 0 && level <= 4);

    [[maybe_unused]] float const s = t * t;

    if constexpr (level == 0)
        return t * (3 - s) * 0.5f;
    else if constexpr (level == 1)
        return (3.1415927f - (1.2831855f - 0.14159274f * s) * s) * (0.5f * t);
    else if constexpr (level == 2)
        return t * (1.5707964f - s * (0.6458142f - s * (0.07923931f - 0.004221529f * s)));
    else if constexpr (level == 3)
        return t * (1.5707964f - s * (0.6459627f - s * (0.07968505f - s * (0.004667257f - 0.0001485976f * s))));
    else
        return std::sin (t * 1.5707964f);
}

/** The same for any number. */
template <int level>
float sineOfQuarters (float x)
{
    return evaluateQuarterWave (sineInFirstQuarter<level>, x);
}

/** cos (x * pi / 2) by an even polynomial, so it is no shifted sineOfQuarters. */
inline float cosineOfQuarters (float x)
{
    auto const quarter = [] (float t)
    {
        float const s = (1 - t) * (1 - t);
        return 1 - s * (1.2146018f - 0.21460181f * s);
    };
    return evaluateQuarterWave (quarter, 1 - std::abs (x));
}

/** cos (cycles * 2 pi) for filter coefficients; stays just short of half the sample rate. */
inline float cosineOfCycles (float cycles) { return sineOfQuarters<0> (cycles > 0.499f ? 2.996f : 4 * cycles + 1); }

} // namespace Vto
