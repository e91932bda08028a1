/*
 * Keeps a number as a fixed row of digits, padded with zeros, and publishes it as text. The typing
 * methods change the row and then call Publish; text written from outside passes through
 * FilterText, which parses it into the same row. The flag `updating` tells the two ways apart.
 */
#include "ui/controls/NumberEntry.h"

void NumberEntry::SetFormat (unsigned integerDigits, unsigned fractionDigits, int newSignMode)
{
    maxIntegerDigits = integerDigits;
    maxFractionDigits = fractionDigits;
    signMode = newSignMode;
    Reset();
}

void NumberEntry::Clear()
{
    Reset();
    Publish();
}

void NumberEntry::AppendDigit (unsigned digit)
{
    // Before SetFormat there are no places, and front() needs at least one.
    if (digits.empty() || digit > 9)
        return;

    if (digits.front() != '0') // full: this digit begins a new number
        Reset();

    entering = true;
    // With three integer and two fraction digits, typing 1, 2, 3 gives 00123, shown as 1.23.
    digits = digits.substr (1) + char ('0' + digit);
    Publish();
}

void NumberEntry::DeleteLastDigit()
{
    // Inserting first keeps pop_back valid even on an empty row.
    digits.insert (0, 1, '0');
    digits.pop_back();
    Publish();
}

void NumberEntry::ToggleSign()
{
    entering = true;
    if (signMode == allowNegative)
        positive = ! positive;
    Publish();
}

void NumberEntry::Reset()
{
    digits.assign (maxIntegerDigits + maxFractionDigits, '0');
    positive = true;
    entering = false;
}

void NumberEntry::Publish()
{
    const juce::ScopedValueSetter<bool> ownText (updating, true);
    text.Set (FormatText());
}

juce::String NumberEntry::FormatText() const
{
    if (! entering)
        return {};

    const auto whole = juce::String (digits.substr (0, maxIntegerDigits)).trimCharactersAtStart ("0");
    const juce::String fraction (digits.substr (maxIntegerDigits));
    return (positive ? "" : "-") + whole.paddedLeft ('0', 1) + (fraction.isEmpty() ? "" : ".") + fraction;
}

juce::String NumberEntry::FilterText (juce::String written)
{
    if (updating || written == text.Get())
        return written;

    Parse (written);
    return FormatText();
}

void NumberEntry::Parse (const juce::String& number)
{
    Reset();
    if (number.isEmpty())
        return;

    const auto digitsOf = [] (const juce::String& part) { return part.retainCharacters ("0123456789").toStdString(); };
    // Reset left only zeros in `digits`, which serve as padding: in a format of 3 and 2 places,
    // 1234.5 becomes 234 and 50.
    const auto whole = digits + digitsOf (number.upToFirstOccurrenceOf (".", false, false));
    const auto fraction = digitsOf (number.fromFirstOccurrenceOf (".", false, false)) + digits;

    digits = whole.substr (whole.size() - maxIntegerDigits) + fraction.substr (0, maxFractionDigits);
    positive = signMode != allowNegative || ! number.containsChar ('-');
    entering = true;
}
