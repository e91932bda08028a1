#pragma once

// Keys, scales, voice ranges and the way from one note to the next.

#include "synthfx/core/Laws.h"
#include "synthfx/core/ParameterTypes.h"

namespace Belvik::Qz4M::tuning
{
inline const qvParameterTypeString keys { "A|A#|B|C|C#|D|D#|E|F|F#|G|G#" };
inline const qvParameterTypeString scales {
    "Major|Minor|Harm Min|Melo Min|Dorian|Phrygian|Lydian|Mixo|Locrian|Chromatic|Penta|Maj Triad|Min Triad|Root"
};
inline const qvParameterTypeString ranges { "Very Low|Low|Mid|High|Very High" };
inline const qvParameterTypeFloat reference { "%.1f", "Hz", 420.0f, 460.0f };

struct Range
{
    float lowHz, highHz;
};

inline constexpr Range rangeBounds[] { { 55, 300 }, { 72, 400 }, { 108, 600 }, { 144, 800 }, { 205, 1100 } };

/** For each semitone above the key, the way to a note of the scale. */
inline constexpr int8_t scaleOffsets[][12] {
    { 0, 1, 0, 1, 0, 0, 1, 0, 1, 0, 1, 0 },       // Major
    { 0, 1, 0, 0, -1, 0, 1, 0, 0, -1, 0, -1 },    // Minor
    { 0, 1, 0, 0, -1, 0, 1, 0, 0, -1, 1, 0 },     // Harm Min
    { 0, 1, 0, 0, -1, 0, 1, 0, 1, 0, 1, 0 },      // Melo Min
    { 0, 1, 0, 0, -1, 0, 1, 0, 1, 0, 0, -1 },     // Dorian
    { 0, 0, -1, 0, -1, 0, 1, 0, 0, -1, 0, -1 },   // Phrygian
    { 0, 1, 0, 1, 0, 1, 0, 0, 1, 0, 1, 0 },       // Lydian
    { 0, 1, 0, 1, 0, 0, 1, 0, 1, 0, 0, -1 },      // Mixo
    { 0, 0, -1, 0, -1, 0, 0, -1, 0, -1, 0, -1 },  // Locrian
    { 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0 },       // Chromatic
    { 0, -1, 1, 0, -1, 0, 1, 0, -1, -2, 0, -1 },  // Penta
    { 0, -1, -2, 1, 0, -1, 1, 0, -1, -2, 2, 1 },  // Maj Triad
    { 0, -1, 1, 0, -1, 2, 1, 0, -1, -2, 2, 1 },   // Min Triad
    { 0, -1, -2, -3, -4, -5, -6, 5, 4, 3, 2, 1 }, // Root
};

/** Notes count semitones above an A. */
constexpr int getPitchClass (int note) { return (note % 12 + 12) % 12; }
constexpr int getOffsetToScale (int note, int key, int scale)
{
    return scaleOffsets[scale][getPitchClass (note - key)];
}

inline float toSemitones (float ratio) { return 12.0f * std::log2 (ratio); }
inline float toRatio (float semitones) { return std::exp2 (semitones / 12.0f); }
inline int getNearestNote (float semitones) { return int (std::ceil (semitones - 0.5f)); }

/** An interval that follows its target period by period: quickly as a note starts, more gently while it is held. */
class IntervalGlide
{
public:
    void setTime (float milliseconds)
    {
        time = milliseconds;
        sustainTime = std::max (time, std::min (5.0f * time - 20.0f, 80.0f));
    }

    void endNote() { timeInNote = 0.0f; }

    /** Answers the ratio of frequencies. */
    float follow (float target, float periodMs)
    {
        constexpr float onsetMs = 200.0f, largestStep = 2.0f;
        const float glideMs = lerp (time, sustainTime, std::min (timeInNote / onsetMs, 1.0f));
        semitones += clip ((target - semitones) * std::min (2.0f * periodMs / glideMs, 1.0f), largestStep);
        timeInNote += periodMs;
        return toRatio (semitones);
    }

    float semitones = 0.0f;

private:
    float time = 1.0f, sustainTime = 1.0f, timeInNote = 0.0f;
};
} // namespace Belvik::Qz4M::tuning
