// Attack and release coefficients, and the level detector of the compressors.
#pragma once

#include "engine/dsp/Values.h"

namespace Vto
{

/** What is left after one sample: the quartic Taylor polynomial of exp (-1 / whole samples), so 0 ms gives 0.375. */
inline float decayPerSample (float ms, float rate)
{
    float const x = -1 / std::max (1.0f, std::trunc (rate * ms * 0.001f));
    return 1 + x * (1 + x * (1.0f / 2 + x * (1.0f / 6 + x * (1.0f / 24))));
}

/** Follows the RMS level of both channels together, and turns it into a gain by a curve with a quadratic knee. */
struct CompressorDetector
{
    static constexpr float silence = 1e-25f;

    float attack = 0, release = 0, window = 0;  // decayPerSample of their times
    float threshold = 0, knee = 0, range = -20; // dB; the range is the deepest reduction
    float slope = 1;                            // dB out for each dB in beyond the threshold
    bool downwards = true;
    float level = 0, meanSquare = silence, rms = 0;

    /** One frame, whose gain is then gainAt (level, downwards). */
    void follow (float left, float right)
    {
        float const power = left * left + right * right + silence;
        meanSquare = power + window * (meanSquare - power);

        // Upwards, a pause gets the largest boost. The sound that ends it must not have that for the length of the
        // window and the attack, so both let the level lag only as far as it does under a steady sound.
        if (! downwards)
            meanSquare = std::max (meanSquare, power / 12);

        rms = std::sqrt (meanSquare);

        float const now = gainToDecibels (rms + silence);
        level = now + (now > level ? attack : release) * (level - now);

        if (! downwards)
            level = std::max (level, now - 3);
    }

    /** The change in dB that a steady level gets in this direction. */
    float gainAt (float decibels, bool isDownwards) const
    {
        float const direction = isDownwards ? 1.0f : -1.0f;
        float const beyond = (decibels - threshold) * direction, intoKnee = beyond + knee / 2;
        float const excess = intoKnee <= 0 ? 0 : intoKnee >= knee ? beyond : intoKnee * intoKnee / (2 * knee);
        return std::max (range, (slope - 1) * excess * direction);
    }

    bool isFinite() const { return std::isfinite (meanSquare + level); }

    /** The mean square stays, unless a sample that was no number got into it. */
    void clearState()
    {
        level = 0;

        if (! std::isfinite (meanSquare))
        {
            meanSquare = silence;
            rms = 0;
        }
    }
};

} // namespace Vto
