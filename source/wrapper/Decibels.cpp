/*
 * Writes levels and control positions as decibel text. Each taper works out a gain, FormatGain
 * makes it a level, and FormatDecibels writes it.
 */
#include "wrapper/Decibels.h"

#include <array>
#include <charconv>
#include <cmath>

namespace
{
constexpr float inaudibleLevel = -96.0f;
constexpr float levelOfNoGain = -100.0f;

juce::String FormatGain (double gain, bool alwaysTwoDecimals)
{
    return FormatDecibels (gain > 0.0 ? static_cast<float> (20.0 * std::log10 (gain)) : levelOfNoGain,
                           alwaysTwoDecimals);
}
} // namespace

juce::String FormatDecibels (float level, bool alwaysTwoDecimals)
{
    // Negated so that NaN ends here too.
    if (! (level > inaudibleLevel))
        return "-INF dB";

    // Would round to zero: -0.004 gives "0.00dB", not "-0.00dB".
    if (std::abs (level) < 0.005f)
        level = 0.0f;

    const auto decimals = alwaysTwoDecimals || std::abs (level) < 10.0f ? 2 : 1;
    std::array<char, 64> digits {};
    // Ignores the locale, and writes no terminator: the zeroed array and its spare last byte
    // supply it.
    std::to_chars (digits.begin(), digits.end() - 1, level, std::chars_format::fixed, decimals);
    return (level > 0.0f ? "+" : "") + juce::String (digits.data()) + "dB";
}

juce::String FormatFaderGain6dB (float position, bool alwaysTwoDecimals)
{
    // 20 * 0.3 makes 6 dB at position 1; position 0.5 gives -6.04 dB.
    return FormatGain (std::pow (10.0, 0.3) * std::pow (position, 2), alwaysTwoDecimals);
}

juce::String FormatFaderGain24dB (float position, bool alwaysTwoDecimals)
{
    return FormatGain (std::pow (10.0, 1.2) * std::pow (position, 4), alwaysTwoDecimals);
}

juce::String FormatSquaredGain (float position, bool alwaysTwoDecimals)
{
    return FormatGain (std::pow (position, 2), alwaysTwoDecimals);
}

juce::String FormatLinearGain (float position, bool alwaysTwoDecimals)
{
    return FormatGain (position, alwaysTwoDecimals);
}
