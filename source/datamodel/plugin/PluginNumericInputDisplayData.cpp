#include "datamodel/plugin/PluginNumericInputDisplayData.h"

#include <cmath>

namespace
{
/** Blanks stay: "1.50 kHz" has the unit " kHz". */
juce::String GetUnitOf (const juce::String& text) { return text.removeCharacters ("+-0123456789."); }

constexpr auto digits = "0123456789";

bool HasNumber (const juce::String& text) { return text.containsAnyOf (digits); }

/** The text from its first number on: "2.00" of "x2.00". */
juce::String SkipToNumber (const juce::String& text)
{
    auto start = text.indexOfAnyOf (digits);
    for (const auto lead : { '.', '-' })
        if (start > 0 && text[start - 1] == juce::juce_wchar (lead))
            --start;
    return text.substring (start);
}

int GetDecimalsOf (const juce::String& text)
{
    const auto number = SkipToNumber (text).trimCharactersAtStart ("-").trimCharactersAtStart (digits);
    return number.startsWithChar ('.') ? number.substring (1).initialSectionContainingOnly (digits).length() : 0;
}

/** The text of an end of the range; where that has no number, as "-oo", of the nearest step that has one. */
juce::String GetFiniteText (ElementInterface& parameter, double end, double step)
{
    constexpr int mostSteps = 100;

    for (int count = 0; count < mostSteps; ++count)
        if (const auto text = parameter.GetTextForValue (parameter.GetValueRange().Clamp (end + count * step));
            HasNumber (text))
            return text;

    return parameter.GetTextForValue (end);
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
    const auto lowText = GetFiniteText (parameter, range.min, parameter.GetIncrement (false));
    const auto highText = GetFiniteText (parameter, range.max, -parameter.GetIncrement (false));
    const auto beginsInfinite = ! HasNumber (parameter.GetTextForValue (range.min));

    unit = GetUnitOf (lowText);
    minimum = GetValueForText (lowText);
    maximum = GetValueForText (highText);
    decimals =
        std::max (0, std::max (GetDecimalsOf (lowText), GetDecimalsOf (highText)) - GetUnitExponent (unit, highText));

    // Steps next to infinity are vast, so those are measured at the other end. One too small to show in the text
    // becomes one digit at the given place.
    const auto getStep = [&] (bool coarse, int place)
    {
        const auto numberAt = [&] (double value) { return GetValueForText (parameter.GetTextForValue (value)); };
        const auto increment = parameter.GetIncrement (coarse);
        const auto step =
            beginsInfinite ? maximum - numberAt (range.max - increment) : numberAt (range.min + increment) - minimum;
        return step != 0 ? step : 1 / std::pow (10.0, place);
    };

    coarseStep = getStep (true, decimals);
    fineStep = getStep (false, decimals + 1);
}

double PluginNumericInputDisplayData::GetValueForText (const juce::String& text)
{
    if (! HasNumber (text))
        return text.trim().startsWithChar ('-') ? minimum : maximum;

    return SkipToNumber (text).getDoubleValue() * std::pow (10.0, GetUnitExponent (unit, text));
}
