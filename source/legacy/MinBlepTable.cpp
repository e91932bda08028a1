/*
 * Computes a band-limited step from a few landmarks, prints it as text and parses that text into a
 * fixed-point and a float table. GetStepValue supplies the curve, MakeStepText adds the four
 * header lines and brings the text to its exact size, and ParseStep reads it back for both table
 * types, which differ only in the conversion they pass in.
 */
#include "legacy/MinBlepTable.h"

#include "legacy/LegacyText.h"

#include <cmath>

namespace
{
constexpr double pi = 3.14159265358979323846;

struct Landmark
{
    int index;
    double value;
};

constexpr Landmark first { 0, 0.00110875161904247 }, half { 105, 0.500693205021581 };
constexpr Landmark peak { 189, 1.19760449631778 }, last { 3090, 1.00000063536231 };

/** A raised cosine bent through the half-way point, then ringing at the corner frequency that dies away. */
double GetStepValue (int index)
{
    if (index <= peak.index)
    {
        const auto rise = [] (int i) { return 0.5 - 0.5 * std::cos (pi * i / peak.index); };
        const auto height = peak.value - first.value;
        // The exponent that takes the curve through the half-way landmark: the plain cosine is
        // about 0.587 at index 105 where 0.418 of the height is wanted, so the bend is about 1.64.
        const auto bend = std::log ((half.value - first.value) / height) / std::log (rise (half.index));
        return first.value + height * std::pow (rise (index), bend);
    }

    constexpr double radiansPerIndex = pi * 0.9 / 64, decayLength = 100;
    const double distance = index - peak.index;
    // Falls from 1 at the peak to 0 at the last index. The curve thus joins the rise at exactly
    // the peak value and ends at exactly the last landmark.
    const auto fade = 0.5 + 0.5 * std::cos (pi * distance / (last.index - peak.index));
    const auto envelope = fade / std::hypot (1.0, distance / decayLength);
    return last.value + (peak.value - last.value) * envelope * std::cos (radiansPerIndex * distance);
}

std::string MakeStepText()
{
    constexpr size_t textSize = 57105;
    constexpr int significantDigits = 15;

    std::string text = "0.9 % corner\n 64.0 % oversampling\n 22.0 % nzc\n 3091.0 % size\n";
    for (int i = first.index; i <= last.index; ++i)
    {
        const auto value = GetStepValue (i);
        // Small values get more decimals to keep 15 significant digits: 0.0011 has 17 decimals,
        // 1.19 has 14. The logarithm needs values above zero.
        text += " " + Legacy::FormatReal (value, significantDigits - 1 - int (std::floor (std::log10 (value)))) + "\n";
    }

    // The text has a fixed size, which the last lines meet by doing without their leading blank.
    for (auto end = text.size(); text.size() + 1 > textSize;)
    {
        end = text.rfind ("\n ", end);
        text.erase (end + 1, 1);
    }
    return text + " ";
}

template <class Table, class Convert>
bool ParseStep (Table& step, std::string_view text, Convert convert)
{
    // Reads the number at the start of a line and ignores the rest. The integer size stops at the
    // point, so "3091.0" gives 3091.
    const auto readLine = [&] (auto& number) { return Legacy::Scan (Legacy::TakeLine (text), "%", number); };
    if (! (readLine (step.corner) && readLine (step.oversampling) && readLine (step.nzc) && readLine (step.size)))
        return false;

    step.table.clear();
    for (double value = 0; int64_t (step.table.size()) < step.size && readLine (value);)
        step.table.push_back (convert (value));
    // Too few values answer false but stay in the table; text behind the last expected value is
    // not read.
    return int64_t (step.table.size()) == step.size;
}

template <class Table>
Table MakeStepTable()
{
    Table table;
    table.Parse (MinBlepStepText);
    return table;
}
} // namespace

bool MinBlepTable::Parse (std::string_view text)
{
    const auto complete = ParseStep (*this, text, [] (double value) { return int32_t (value * 0x1p25); });
    // 22 crossings give 44 * 2^29 = 23622320128, which needs the 64 bits.
    nzcFixed = int64_t (nzc * 2 * 0x1p29);
    return complete;
}

bool MinBlepFloatTable::Parse (std::string_view text)
{
    const auto complete = ParseStep (*this, text, [] (double value) { return float (value); });
    nzcTwice = nzc * 2;
    return complete;
}

// Must stand above the two tables, which parse it while they are initialized.
const std::string MinBlepStepText = MakeStepText();
const MinBlepTable BrasmoorMinBlepTable = MakeStepTable<MinBlepTable>();
const MinBlepFloatTable BrasmoorMinBlepFloatTable = MakeStepTable<MinBlepFloatTable>();
