#include "synthfx/core/ParameterTypes.h"

#include <fmt/printf.h>

#include <algorithm>
#include <cfloat>
#include <charconv>
#include <cmath>
#include <cstring>

namespace Belvik::Qz4M
{
namespace
{
constexpr int32_t coarseMode = 2;
constexpr std::string_view metricPrefixes = "pnum kMGT";
constexpr int noPrefix = 4;

bool isDigit (char c) { return c >= '0' && c <= '9'; }
char toLower (char c) { return c >= 'A' && c <= 'Z' ? char (c - 'A' + 'a') : c; }
const char* orEmpty (const char* text) { return text != nullptr ? text : ""; }

const char* skipBlanks (const char* text)
{
    text = orEmpty (text);
    return text + std::strspn (text, " \t");
}

/** "-0.0" and "+0" read better without their sign. */
void removeSignOfZero (Text& text)
{
    if ((text[0] == '-' || text[0] == '+') && text[1] == '0' && std::strpbrk (text, "123456789") == nullptr)
        std::memmove (text, text + 1, std::strlen (text));
}

struct MetricNumber
{
    explicit MetricNumber (float x) : value (x)
    {
        for (; value < 0.9995f && prefix > 0; --prefix)
            value *= 1000.0f;

        for (; value > 999.5f && prefix < int (metricPrefixes.size()) - 1; ++prefix)
            value *= 0.001f;
    }

    float value;
    int prefix = noPrefix;
};

/** Reads "1.5k", "1,5 kHz" and "1k5" alike; 0 without digits. */
double readMetricNumber (std::string_view text)
{
    double number = 0.0, scale = 1.0, decimalWeight = 0.0;

    for (const char c : text)
    {
        const auto prefix = c != ' ' ? metricPrefixes.find (c) : std::string_view::npos;

        if (isDigit (c) && decimalWeight == 0.0)
        {
            number = number * 10.0 + (c - '0');
        }
        else if (isDigit (c))
        {
            number += decimalWeight * (c - '0');
            decimalWeight *= 0.1;
        }
        else if ((c == '.' || c == ',' || prefix != std::string_view::npos) && decimalWeight == 0.0)
        {
            decimalWeight = 0.1;
        }

        if (prefix != std::string_view::npos)
            scale = std::pow (1000.0, int (prefix) - noPrefix);
    }

    return number * scale;
}

/** Two points for each character of the text that agrees with the item, one more when all of the item does. */
int scoreMatch (const char* item, const char* text)
{
    const char* const start = text;
    const char* matchedEnd = text;

    for (item = skipBlanks (item); *item != 0 && toLower (*item) == toLower (*text); item = skipBlanks (item + 1))
    {
        matchedEnd = text + 1;
        text = skipBlanks (matchedEnd);
    }

    return 2 * int (matchedEnd - start) + (*item == 0 ? 1 : 0);
}

bool beginsWith (const char* text, const char* word) { return scoreMatch (word, skipBlanks (text)) % 2 != 0; }

/** Of the values between two, the last one for which a test holds that holds at the first and fails at the second. */
template <typename Test>
float findEdge (float inside, float outside, Test&& test)
{
    for (int i = 0; i < FLT_MANT_DIG; ++i)
    {
        const float middle = 0.5f * (inside + outside);
        (test (middle) ? inside : outside) = middle;
    }

    return inside;
}
} // namespace

void writeText (Text& out, std::string_view text) { out[text.copy (out, sizeof (Text) - 1)] = 0; }

void printText (Text& out, const char* format, double first, double second)
{
    writeText (out, fmt::sprintf (orEmpty (format), first, second));
}

//==============================================================================
qvParameterType::qvParameterType (const char* printFormat, const char* unitText, int32_t offset, int32_t steps)
    : format (printFormat), unit (unitText), indexOffset (offset), stepCount (steps)
{
}

void qvParameterType::getUnitText (Text& out, float) const { writeText (out, orEmpty (unit)); }

void qvParameterType::valueToDisplayText (Text& out, float v) const
{
    valueToText (out, v);

    if (out[0] == 0)
        return;

    Text unitText;
    getUnitText (unitText, v);
    writeText (out, std::string (out) + ' ' + unitText);
}

int32_t qvParameterType::valueToIndex (float v) const
{
    return indexOffset + (v > 0.0f ? int32_t (float (stepCount) * std::min (v, 1.0f) + 0.5f) : 0);
}

float qvParameterType::indexToValue (int32_t index) const
{
    if (index <= indexOffset)
        return 0.0f;

    return index >= indexOffset + stepCount ? 1.0f : float (index - indexOffset) / float (stepCount);
}

float qvParameterType::stepValue (float v, int32_t count, int32_t mode) const
{
    return std::clamp (v + float (count) * (mode == coarseMode ? 0.05f : 0.005f), 0.0f, 1.0f);
}

const char* const* qvParameterType::getValueList (int32_t* count) const
{
    *count = 0;
    return nullptr;
}

float qvParameterType::readNumber (const char* text, float fallback)
{
    text = skipBlanks (orEmpty (text));
    float number = 0.0f;

    if (std::from_chars (text + (*text == '+'), text + std::strlen (text), number).ec == std::errc()
        && std::isfinite (number))
        return number;

    const char* const word = *text == '-' || *text == '+' ? text + 1 : text;

    if (toLower (word[0]) == 'i' && toLower (word[1]) == 'n' && toLower (word[2]) == 'f')
        return *text == '-' ? -FLT_MAX : FLT_MAX;

    return fallback;
}

float qvParameterType::readNumberAfter (char separator, const char* text)
{
    const char* const found = std::strrchr (orEmpty (text), separator);
    return found != nullptr ? readNumber (found + 1, NAN) : NAN;
}

//==============================================================================
qvParameterTypeFloat::qvParameterTypeFloat (const char* printFormat, const char* unitText, float minimum, float maximum)
    : qvParameterType (printFormat, unitText), min (minimum), max (maximum)
{
}

void qvParameterTypeFloat::valueToText (Text& out, float v) const
{
    printText (out, format, toDisplayValue (v));

    if (min < 0.0f)
        removeSignOfZero (out);
}

float qvParameterTypeFloat::textToValue (const char* text, float current) const
{
    const float number = readNumber (text, NAN);
    return std::isnan (number) ? current
                               : fromDisplayValue (std::clamp (number, std::min (min, max), std::max (min, max)));
}

float qvParameterTypeSquared::fromDisplayValue (float x) const
{
    return std::sqrt (qvParameterTypeFloat::fromDisplayValue (x));
}

qvParameterTypePower::qvParameterTypePower (const char* printFormat, const char* unitText, float minimum, float maximum,
                                            float exponent)
    : qvParameterTypeFloat (printFormat, unitText, minimum, maximum), power (exponent)
{
}

float qvParameterTypePower::toDisplayValue (float v) const { return min + std::pow (v, power) * (max - min); }

float qvParameterTypePower::fromDisplayValue (float x) const
{
    return std::pow (qvParameterTypeFloat::fromDisplayValue (x), 1.0f / power);
}

//==============================================================================
qvParameterTypedB::qvParameterTypedB (const char* printFormat, const char* unitText, float floor, float maximum,
                                      const char* belowFloor)
    : qvParameterTypeFloat (printFormat, unitText, floor, maximum), floorText (belowFloor)
{
}

void qvParameterTypedB::valueToText (Text& out, float v) const
{
    const float decibels = toDisplayValue (v);

    if (decibels < min)
        return writeText (out, floorText);

    printText (out, format, decibels);
    removeSignOfZero (out);
}

float qvParameterTypedB::textToValue (const char* text, float current) const
{
    const float decibels = readNumber (text, toDisplayValue (current));
    return decibels < min ? 0.0f : std::pow (10.0f, (std::min (decibels, max) - max) / 40.0f);
}

float qvParameterTypedB::toDisplayValue (float v) const
{
    return v < 1.0e-20f ? -200.0f : 40.0f * std::log10 (v) + max;
}

//==============================================================================
qvParameterTypeInt::qvParameterTypeInt (const char* printFormat, const char* unitText, int32_t offset, int32_t steps,
                                        int32_t coarse)
    : qvParameterType (printFormat, unitText, offset, steps), coarseStep (coarse)
{
}

void qvParameterTypeInt::valueToText (Text& out, float v) const
{
    writeText (out, fmt::sprintf (orEmpty (format), valueToIndex (v)));
    removeSignOfZero (out);
}

float qvParameterTypeInt::textToValue (const char* text, float current) const
{
    const float index = readNumber (text, toDisplayValue (current));
    return indexToValue (int32_t (std::clamp (index, float (indexOffset), float (indexOffset + stepCount))));
}

float qvParameterTypeInt::stepValue (float v, int32_t count, int32_t mode) const
{
    return indexToValue (valueToIndex (v)
                         + std::clamp (count, -stepCount, stepCount) * (mode == coarseMode ? coarseStep : 1));
}

void qvParameterTypeOnOff::valueToText (Text& out, float v) const { writeText (out, v > 0.5f ? "On" : "Off"); }

float qvParameterTypeOnOff::textToValue (const char* text, float) const
{
    return std::strpbrk (orEmpty (text), "123456789nN") != nullptr ? 1.0f : 0.0f;
}

//==============================================================================
void qvParameterTypePan::valueToText (Text& out, float v) const
{
    const auto amount = int (std::abs (v - 0.5f) * max + 0.5f);
    writeText (out, amount == 0 ? fmt::sprintf ("<%c>", format[1])
                                : fmt::sprintf ("%c %d", format[v <= 0.5f ? 0 : 2], amount));
}

float qvParameterTypePan::textToValue (const char* text, float current) const
{
    text = skipBlanks (text);

    if (*text == 0)
        return current;

    // A bare number has no letter for its side: all of it is the amount.
    const float amount = std::clamp (readNumber (isDigit (*text) ? text : text + 1, 0.0f), 0.0f, 0.5f * max) / max;
    const bool isLeft = *text == '-' || toLower (*text) == toLower (format[0]);
    return isLeft ? 0.5f - amount : 0.5f + amount;
}

//==============================================================================
qvParameterTypeExp::qvParameterTypeExp (const char* unitText, const char* printFormat, float minimum, float maximum)
    : qvParameterType (printFormat, unitText), min (minimum), max (maximum), logRatio (std::log (maximum / minimum))
{
}

float qvParameterTypeExp::toDisplayValue (float v) const { return min * std::exp (logRatio * v); }

void qvParameterTypeExp::valueToText (Text& out, float v) const
{
    if (format != nullptr)
        return printText (out, format, toDisplayValue (v));

    const float x = MetricNumber (toDisplayValue (v)).value;
    printText (out, x < 9.995f ? "%.2f" : (x < 99.95f ? "%.1f" : "%.0f"), x);
}

void qvParameterTypeExp::getUnitText (Text& out, float v) const
{
    const int prefix = format != nullptr ? noPrefix : MetricNumber (toDisplayValue (v)).prefix;
    writeText (out, std::string (prefix != noPrefix ? 1 : 0, metricPrefixes[size_t (prefix)]) + orEmpty (unit));
}

float qvParameterTypeExp::textToValue (const char* text, float current) const
{
    // In a range that counts in ms, the "m" of the unit is no prefix.
    const std::string_view typed = orEmpty (text);
    const bool countsInMs = std::strstr (orEmpty (unit), "ms") || std::strstr (orEmpty (format), "ms");
    auto x = float (readMetricNumber (countsInMs ? typed.substr (0, typed.find ("ms")) : typed));

    if (! (x > 0.0f))
        return current;

    // Outside the range, the prefix was probably left out: "2" for 2 kHz, "50" for 50 ms.
    const float lowest = std::min (min, max), highest = std::max (min, max);
    const auto isInside = [=] (float number) { return number >= lowest * 0.99999f && number <= highest * 1.00001f; };
    const float rescaled = x * (x < lowest ? 1000.0f : 0.001f);

    if (! isInside (x) && isInside (rescaled))
        x = rescaled;

    return std::clamp (std::log (x / min) / logRatio, 0.0f, 1.0f);
}

qvParameterTypeExpWithWord::qvParameterTypeExpWithWord (const char* unitText, const char* printFormat, float minimum,
                                                        float maximum, const char* text, bool (*test) (float))
    : qvParameterTypeExp (unitText, printFormat, minimum, maximum), word (text), showsWord (test)
{
}

void qvParameterTypeExpWithWord::valueToText (Text& out, float v) const
{
    showsWord (v) ? writeText (out, word) : qvParameterTypeExp::valueToText (out, v);
}

void qvParameterTypeExpWithWord::getUnitText (Text& out, float v) const
{
    showsWord (v) ? writeText (out, "") : qvParameterTypeExp::getUnitText (out, v);
}

float qvParameterTypeExpWithWord::textToValue (const char* text, float current) const
{
    if (beginsWith (text, word))
        return showsWord (0.0f) ? 0.0f : 1.0f;

    const float v = qvParameterTypeExp::textToValue (text, NAN);

    if (std::isnan (v))
        return current;

    if (! showsWord (v))
        return v;

    // The last number before the word may lie beyond it once it is rounded.
    const float edge = findEdge (0.5f, v, [this] (float place) { return ! showsWord (place); });
    Text typed, last;
    qvParameterTypeExp::valueToText (typed, v);
    qvParameterTypeExp::valueToText (last, edge);
    return std::strcmp (typed, last) == 0 ? edge : v;
}

//==============================================================================
qvParameterTypeString::qvParameterTypeString (const char* list, int32_t steps)
    : qvParameterTypeInt ("%d", nullptr, 0, steps, 1), storage (orEmpty (list))
{
    if (! storage.empty())
        items.push_back (storage.data());

    for (char& c : storage)
    {
        if (c == '|')
        {
            c = 0;
            items.push_back (&c + 1);
        }
    }

    if (steps < 0)
        stepCount = std::max (int32_t (items.size()) - 1, 0);
}

void qvParameterTypeString::valueToText (Text& out, float v) const
{
    const auto index = size_t (valueToIndex (v));
    writeText (out, index < items.size() ? items[index] : "");
}

float qvParameterTypeString::textToValue (const char* text, float current) const
{
    int bestScore = 0;

    for (size_t i = 0; i < items.size(); ++i)
    {
        if (const int score = scoreMatch (items[i], skipBlanks (text)); score > bestScore)
        {
            bestScore = score;
            current = indexToValue (int32_t (i));
        }
    }

    return current;
}

const char* const* qvParameterTypeString::getValueList (int32_t* count) const
{
    *count = int32_t (items.size());
    return items.data();
}

qvParameterTypeNumberList::qvParameterTypeNumberList (const char* list, std::vector<float> numbersOfItems)
    : qvParameterTypeString (list), numbers (std::move (numbersOfItems))
{
}

float qvParameterTypeNumberList::getNumber (float v) const
{
    return numbers[std::min (size_t (valueToIndex (v)), numbers.size() - 1)];
}

//==============================================================================
qvParameterTypeStyleMix::qvParameterTypeStyleMix (const char* firstName, const char* secondName)
    : qvParameterTypeFloat ("%.2f", nullptr, 0.0f, 100.0f), first (firstName), second (secondName)
{
}

void qvParameterTypeStyleMix::valueToText (Text& out, float v) const
{
    const float firstShare = std::min (100.0f, 100.0f - 200.0f * (v - 0.5f));
    writeText (out, fmt::sprintf ("%s:%.0f%% %s:%.0f%%", first, firstShare, second, std::min (100.0f, 200.0f * v)));
}

float qvParameterTypeStyleMix::textToValue (const char* text, float current) const
{
    const float secondShare = readNumberAfter (':', text);

    if (std::isnan (secondShare))
        return qvParameterTypeFloat::textToValue (text, current);

    const float firstShare = readNumber (std::strchr (text, ':') + 1, 100.0f);
    return std::clamp (firstShare < secondShare ? 1.0f - firstShare / 200.0f : secondShare / 200.0f, 0.0f, 1.0f);
}

void qvParameterTypeQ::valueToText (Text& out, float v) const { printText (out, format, toQ (v)); }

float qvParameterTypeQ::textToValue (const char* text, float current) const
{
    return std::min (1.0f, (2.0f - 1.0f / std::clamp (readNumber (text, toQ (current)), min, max)) / 1.9f);
}

qvParameterTypeLfoRate::qvParameterTypeLfoRate (const char* unitText, float minimum, float maximum)
    : qvParameterTypeFloat ("%.2f", unitText, minimum, maximum), slope (2.0f * (1.0f - minimum)),
      curve (8.0f * (maximum - (2.0f - minimum)))
{
}

float qvParameterTypeLfoRate::toDisplayValue (float v) const
{
    const float u = v - 0.5f;
    return 1.0f + u * (u < 0.0f ? slope : slope + curve * u * u);
}

float qvParameterTypeLfoRate::fromDisplayValue (float x) const
{
    return findEdge (1.0f, 0.0f, [&] (float v) { return toDisplayValue (v) >= x; });
}

void qvParameterTypeDelayRatio::valueToText (Text& out, float v) const
{
    printText (out, "%.0f:%.0f", std::min (100.0f, 100.0f * v + 50.0f), std::min (100.0f, 150.0f - 100.0f * v));
}

float qvParameterTypeDelayRatio::textToValue (const char* text, float current) const
{
    const float left = readNumber (text, NAN);

    if (std::isnan (left))
        return current;

    const char* colon = std::strchr (text, ':');
    const float right = colon != nullptr ? readNumber (colon + 1, 100.0f) : 100.0f;

    if (std::max (left, right) <= 0.1f)
        return std::max (left, 0.0f);

    return std::clamp (left >= right ? 1.5f - right / left : left / right - 0.5f, 0.0f, 1.0f);
}
} // namespace Belvik::Qz4M
