// Levels as text: "+3.00dB", "-12.0dB", "-INF dB". Two decimals below 10 dB or when asked for, else one.
#pragma once

#include <juce_core/juce_core.h>

juce::String FormatDecibels (float level, bool alwaysTwoDecimals = false);

// The level of a control at a position from 0 to 1, for each taper.
juce::String FormatFaderGain6dB (float position, bool alwaysTwoDecimals = false);
juce::String FormatFaderGain24dB (float position, bool alwaysTwoDecimals = false);
juce::String FormatSquaredGain (float position, bool alwaysTwoDecimals = false);
juce::String FormatLinearGain (float position, bool alwaysTwoDecimals = false);

inline juce::String FormatDecibels (bool alwaysTwoDecimals, float level)
{
    return FormatDecibels (level, alwaysTwoDecimals);
}

inline juce::String FormatSquaredGain (bool alwaysTwoDecimals, float position)
{
    return FormatSquaredGain (position, alwaysTwoDecimals);
}
