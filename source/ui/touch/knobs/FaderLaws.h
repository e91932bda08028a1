#pragma once

#include <juce_core/juce_core.h>

#include <array>

namespace TouchSliderTypes
{
enum class ScaleTypes
{
    SquareLaw,
    SquareLaw24dB,
    SquareLawAttenuating,
    Linear,
    LinearDB
};

inline auto Names (ScaleTypes)
{
    return std::array { "Square Law", "Square Law 24dB", "Square Law Attenuating", "Linear", "Linear dB" };
}

enum class PolarityTypes
{
    Unipolar,
    Bipolar
};

inline auto Names (PolarityTypes) { return std::array { "Unipolar", "Bipolar" }; }
} // namespace TouchSliderTypes

/** How the position of a fader, from 0 to 1, stands for a gain: topGain x position ^ power. */
struct FaderLaw
{
    double topGain;
    int power;
    juce::String (*getText) (float position, bool alwaysTwoDecimals);

    /** -100 dB and below are silence. */
    float GetPosition (float decibels) const;
};

/** Null for `Linear`, which shows plain numbers. */
const FaderLaw* GetFaderLaw (TouchSliderTypes::ScaleTypes);

/** Where the middle of a fader's cap stands at some fraction of its travel. */
inline double GetMarkPosition (double fraction, double length, double cap)
{
    return fraction * (length - cap) + cap / 2;
}
