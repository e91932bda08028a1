/*
 * Converts between values and their texts for several modifiers. Texts that are typed in go the
 * opposite way to those displayed: affixes are stripped before the inner element sees them, and
 * levels are turned back into values. The level element also watches the range of its inner
 * element, since that decides whether it is enabled.
 */
#include "datamodel/modifiers/TextModifiers.h"

#include "datamodel/plugin/PluginNumericInputDisplayData.h"
#include "wrapper/Decibels.h"

#include <fmt/printf.h>

namespace
{
/** A width or precision of 1000 and more: "%999999999f" is a valid format that takes a gigabyte to print. */
bool HasOutsizedField (const std::string& format)
{
    constexpr int limit = 1000;
    bool inConversion = false;
    int number = 0;

    for (const auto character : format)
    {
        // A second % leaves the conversion again, so the digits in "%%5000" are plain text. A
        // letter ends it as well.
        if (character == '%')
            inConversion = ! inConversion;
        else if (juce::CharacterFunctions::isLetter (character))
            inConversion = false;

        // Any other character resets the number, so in "%12.345f" the width 12 and the precision
        // 345 are judged separately. It cannot overflow, since the loop ends once it reaches the
        // limit.
        number = inConversion && character >= '0' && character <= '9' ? 10 * number + (character - '0') : 0;

        if (number >= limit)
            return true;
    }

    return false;
}
} // namespace

PrefixSuffixElement::PrefixSuffixElement (const ElementHandle& element, const PrefixSuffixDataModelIndexType& index)
    : FixedDelegatingElement (element)
{
    (index.isPrefix ? prefix : suffix) = index.text;
}

double PrefixSuffixElement::GetValueForText (juce::String text)
{
    // Each affix is optional: with the suffix " %", both "50 %" and "50" reach the inner element
    // as "50".
    if (text.startsWith (prefix))
        text = text.substring (prefix.length());

    if (text.endsWith (suffix))
        text = text.dropLastCharacters (suffix.length());

    return inner->GetValueForText (text);
}

juce::StringArray PrefixSuffixElement::GetHierarchicalTextForValue (double value)
{
    auto levels = inner->GetHierarchicalTextForValue (value);

    // Only the last level carries the affixes; an empty list has none and stays empty.
    if (const auto last = levels.size() - 1; last >= 0)
        levels.set (last, prefix + levels[last] + suffix);

    return levels;
}

juce::String DisplayValueElement::GetTextForValue (double value)
{
    if (HasOutsizedField (format))
        return juce::String (value);

    // The format comes from a page file. Unlike the C library, fmt checks it and ignores the host's locale.
    try
    {
        // Throws, for example, if the format has two conversions, as there is only one value to
        // print.
        return fmt::sprintf (format, value);
    }
    catch (const fmt::format_error&)
    {
        return juce::String (value);
    }
}

ElementInterface::NumericInputPointer DisplayValueElement::GetNumericInputDisplayData()
{
    return std::make_shared<PluginNumericInputDisplayData> (*this);
}

juce::String AsDBElement::GetTextForValue (double value)
{
    // In Scale mode 0.25 gives "-75.0dB", a linear scale and not a logarithm.
    return mode == Mode::Gain ? FormatLinearGain (float (value), true) : juce::String (100 * value - 100, 1) + "dB";
}

double AsDBElement::GetValueForText (juce::String text)
{
    // Without this, a text without digits would be read as 0 dB, which is the value 1 in both
    // modes.
    if (! text.containsAnyOf ("0123456789")) // "-INF dB"
        return 0;

    const auto level = text.getDoubleValue();
    // Gain turns -20 into 0.1; Scale turns -75 back into 0.25.
    return mode == Mode::Gain ? std::pow (10, level / 20) : (level + 100) / 100;
}

ElementInterface::NumericInputPointer AsDBElement::GetNumericInputDisplayData()
{
    return std::make_shared<PluginNumericInputDisplayData> (*this);
}

bool AsDBElement::IsEnabled()
{
    if (! inner->IsEnabled())
        return false;

    const auto range = inner->GetValueRange();

    if (mode == Mode::Gain)
        return range == ElementRange { 0, 1 };

    // Scale also takes ranges that reach down to -1, whereas Gain insists on exactly 0 to 1.
    return (range.min == 0 || range.min == -1) && (range.max == 0 || range.max == 1);
}

void AsDBElement::OnActiveChanged (bool isActive)
{
    ListenTo (inner, isActive);
    // Read afresh, as changes made while nobody listened may have gone unnoticed.
    announcedAsEnabled = IsEnabled();
}

void AsDBElement::OnRangeChanged (ElementPointer changed)
{
    // A listener may release this element during the first announcement, and a second one follows.
    const auto self = shared_from_this();
    OnEnabledChanged (changed);
    Announce (&ElementListener::OnRangeChanged);
}

void AsDBElement::OnEnabledChanged (ElementPointer)
{
    StoreAndAnnounce (announcedAsEnabled, IsEnabled(), &ElementListener::OnEnabledChanged);
}

void AsDBElement::OnElementChanged (ElementPointer)
{
    // Stored without an announcement of its own, because the general one follows.
    announcedAsEnabled = IsEnabled();
    Announce (&ElementListener::OnElementChanged);
}
