#include "datamodel/plugin/PluginNumericInputDisplayData.h"

#include <cmath>

namespace
{
/** Blanks stay: "1.50 kHz" has the unit " kHz". */
juce::String GetUnitOf (const juce::String& text) { return text.removeCharacters ("+-0123456789."); }

/** What stands between the point and the unit; below 0 for a text that has a point but no unit. */
int GetDecimalsOf (const juce::String& text)
{
    const auto point = text.indexOfChar ('.');
    return point < 0 ? 0 : text.indexOf (GetUnitOf (text)) - point - 1;
}

/** The power of ten that turns a number in the unit of the text into one in the given unit. */
int GetUnitExponent (const juce::String& unit, const juce::String& text)
{
    const auto to = unit.trim();
    const auto from = GetUnitOf (text).trim();
    return (to == "ms" && from == "s") || (to == "Hz" && from == "kHz") ? 3 : 0;
}
} // namespace

PluginNumericInputDisplayData::PluginNumericInputDisplayData (ElementInterface& parameter)
{
    const auto range = parameter.GetValueRange();
    const auto lowText = parameter.GetTextForValue (range.min);
    const auto highText = parameter.GetTextForValue (range.max);

    unit = GetUnitOf (lowText);
    minimum = GetValueForText (lowText);
    maximum = GetValueForText (highText);
    decimals =
        std::max (0, std::max (GetDecimalsOf (lowText), GetDecimalsOf (highText)) - GetUnitExponent (unit, highText));

    // A step too small to show in the text becomes one digit at the given place.
    const auto getStep = [&] (bool coarse, int place)
    {
        const auto step = GetValueForText (parameter.GetTextForValue (parameter.GetIncrement (coarse))) - minimum;
        return step != 0 ? step : 1 / std::pow (10.0, place);
    };

    coarseStep = getStep (true, decimals);
    fineStep = getStep (false, decimals + 1);
}

double PluginNumericInputDisplayData::GetValueForText (const juce::String& text)
{
    return text.getDoubleValue() * std::pow (10.0, GetUnitExponent (unit, text));
}
