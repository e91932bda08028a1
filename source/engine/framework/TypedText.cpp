/*
 * Finds the value from 0 to 1 that a typed text means by asking what the parameter shows at many
 * values and comparing, so the display needs no inverse. Both texts are reduced to one spelling
 * and, where they hold a number, to that number with its unit. The order of attempts matters: an
 * equal text goes ahead of the parameter's own answer and of the nearest number. The present value
 * remains when all attempts fail.
 */
#include "engine/framework/TypedText.h"

#include "engine/framework/Texts.h"

#include <fmt/format.h>

#include <algorithm>
#include <cctype>
#include <cmath>
#include <optional>

namespace Ostrak
{
namespace
{
constexpr float nowhere = -1;
constexpr char const* infinite = "1000000000"; // beyond every range, and still at a distance

bool isPartOfNumber (char c) { return std::isdigit ((unsigned char) c) || c == '.'; }

// Only a comma with a digit after it changes: "1,5" becomes "1.5", while "a, b" stays.
std::string withDecimalPoint (std::string text)
{
    for (size_t i = 0; i + 1 < text.size(); ++i)
        if (text[i] == ',' && std::isdigit ((unsigned char) text[i + 1]))
            text[i] = '.';

    return text;
}

/** Case, spaces, a plus, the brackets of "<C>" and the kind of decimal point say nothing. */
std::string reduce (std::string const& text)
{
    std::string reduced;

    for (char const c : withDecimalPoint (text))
        if (! std::isspace ((unsigned char) c) && c != '+' && c != '<' && c != '>')
            reduced += (char) std::tolower ((unsigned char) c);

    bool const isNegative = reduced[0] == '-';
    // The sign's bool is also the start position, so "-inf dB" becomes "-1000000000db" and can be
    // read as a number.
    for (std::string const infinity : { "inf", "oo" })
        if (reduced.compare (isNegative, infinity.size(), infinity) == 0)
            reduced.replace (isNegative, infinity.size(), infinite);

    return reduced;
}

// A number taken out of a text: "alg2" has "alg" before it, the number 2 and no unit. The flag is
// set only for units that the table below converts.
struct Quantity
{
    double number;
    std::string unit, before;
    bool isInBaseUnit = false;
};

/** None in names such as "1/4" and "1.1.2". Of "90:10" only the first number counts. */
std::optional<Quantity> readQuantity (std::string const& reduced)
{
    auto const begin = std::find_if (reduced.begin(), reduced.end(), isPartOfNumber);
    auto const end = std::find_if_not (begin, reduced.end(), isPartOfNumber);
    bool const isNegative = begin != reduced.begin() && begin[-1] == '-';
    float number = 0;

    if (! parseNumber (std::string (begin, end), number) || std::count (begin, end, '.') > 1
        || (end != reduced.end() && *end == '/'))
        return {};

    Quantity read { isNegative ? -number : number, {}, std::string (reduced.begin(), begin - (isNegative ? 1 : 0)) };
    // Digits and points are left out of the unit, so "90:10" and "75:25" share the unit ":" and
    // compare by their first numbers.
    std::copy_if (end, reduced.end(), std::back_inserter (read.unit), [] (char c) { return ! isPartOfNumber (c); });

    // Times become ms and frequencies hz: "1.5 sec" gives 1500 ms, "2k" gives 2000 hz. Entries
    // must be lower case, as reduce leaves no capitals.
    static constexpr struct
    {
        char const *unit, *base;
        double factor;
    } units[] { { "us", "ms", 0.001 },       { "mhz", "hz", 0.001 },    { "s", "ms", 1000 }, { "sec", "ms", 1000 },
                { "second", "ms", 1000 },    { "seconds", "ms", 1000 }, { "ms", "ms", 1 },   { "msec", "ms", 1 },
                { "milliseconds", "ms", 1 }, { "khz", "hz", 1000 },     { "k", "hz", 1000 }, { "hz", "hz", 1 } };

    for (auto const& known : units)
        if (read.unit == known.unit)
            return Quantity { read.number * known.factor, known.base, read.before, true };

    for (auto* text : { &read.before, &read.unit }) // a factor
        if (*text == "x")
            text->clear();

    // With a unit, a bare "-inf" is no plain number any more, so valueFromTypedText looks for it
    // among the shown numbers.
    if (isNegative && read.unit.empty() && std::string (begin, end) == infinite) // silence
        read.unit = "db";

    return read;
}

// Holds one typed text against what the parameter shows. The display function is kept by reference
// and must outlive the object.
class Search
{
public:
    Search (std::string const& text, std::function<std::string (float v)> const& show)
        : typed (reduce (text)), wanted (readQuantity (typed)), show (show)
    {
    }

    bool isSaidBy (float v) const { return reduce (show (v)) == typed; }

    /** As "Over" begins "Overwrite". */
    bool isBegunBy (float v) const
    {
        return ! typed.empty() && std::isalpha ((unsigned char) typed[0]) && reduce (show (v)).rfind (typed, 0) == 0;
    }

    /** The middle of the values whose text is the typed one, or the end of the range that they reach. */
    float findText (int steps) const
    {
        // A stepped parameter is tried at its own positions first, so that a hit is exactly one of
        // them.
        float const v = steps > 0 && steps < finest ? findTextIn (steps) : nowhere;
        return v != nowhere ? v : findTextIn (finest);
    }

    /** The nearest value whose text has a number in the same unit. */
    float findQuantity() const
    {
        float nearest = nowhere;
        std::optional<double> before, smallest;

        for (int i = 0; i <= finest; ++i)
        {
            float const v = (float) i / finest;
            auto const distance = distanceAt (v);

            // The typed number lies between these neighbours. With 3 typed, shown numbers 2 and 5
            // give the distances -1 and 2, whose product is negative.
            if (before && distance && *before * *distance < 0)
                return bisect ((float) (i - 1) / finest, v, *before);

            // Without a crossing the closest point stays, and the first of equals. On a steadily
            // rising or falling scale, a number out of range ends at the nearer end.
            if (distance && (! smallest || std::abs (*distance) < *smallest))
            {
                smallest = std::abs (*distance);
                nearest = v;
            }

            before = distance;
        }

        return nearest;
    }

    /** A 0 where the middle has a name, as "C" between "75:25" and "25:75". */
    bool isCentre() const
    {
        auto const isNumber = [this] (float v) { return readQuantity (reduce (show (v))).has_value(); };
        return wanted && wanted->number == 0 && isNumber (0.25f) && ! isNumber (0.5f) && isNumber (0.75f);
    }

    /** For a number alone: the name that has it, as "ALG2" has 2. Otherwise 0 is "Off" or the first name, and 1 the
        other one of a switch. */
    float findName() const
    {
        if (! wanted || ! wanted->before.empty() || ! wanted->unit.empty())
            return nowhere;

        for (int i = 0; i <= finest; ++i)
            if (auto const named = readQuantity (reduce (show ((float) i / finest)));
                named && named->number == wanted->number)
                return (float) i / finest;

        auto const first = show (0), middle = show (0.5f), last = show (1);
        bool const isSwitch = first != last && (middle == first || middle == last);

        if (wanted->number != 0 && (wanted->number != 1 || ! isSwitch))
            return nowhere;

        // A switch that shows "On" at 0 and "Off" at 1 is turned round: a typed 0 gives 1, and a
        // typed 1 gives 0.
        return (float) (reduce (last) == "off" ? 1 - wanted->number : wanted->number);
    }

    /** From the typed number to the shown one. None without a number in the same unit. */
    std::optional<double> distanceAt (float v) const
    {
        auto const shown = wanted ? readQuantity (reduce (show (v))) : std::nullopt;

        if (! shown || shown->before != wanted->before)
            return {};

        // Where none is shown, semitones may be typed, or decibels.
        bool const fits =
            wanted->unit.empty() || wanted->unit == shown->unit || (shown->unit.empty() && ! wanted->isInBaseUnit);
        return fits ? std::optional (shown->number - wanted->number) : std::nullopt;
    }

    // The order of these two counts, because wanted is read from typed during initialisation.
    std::string const typed;
    std::optional<Quantity> const wanted;

private:
    static constexpr int finest = 1024;

    float findTextIn (int intervals) const
    {
        int first = -1, last = -1;

        for (int i = 0; i <= intervals; ++i)
        {
            if (isSaidBy ((float) i / (float) intervals))
                last = i, first = first < 0 ? i : first;
            else if (first >= 0)
                break;
        }

        if (first < 0)
            return nowhere;

        // A run that touches an end gives that end, so 0 and 1 stay within reach. Otherwise points
        // 10 to 13 give 11, the middle rounded down.
        int const place = first == 0 ? first : last == intervals ? last : (first + last) / 2;
        return (float) place / (float) intervals;
    }

    // Keeps the crossing between low and high: atLow is the distance at low, and a middle with the
    // same sign replaces low.
    float bisect (float low, float high, double atLow) const
    {
        // 24 halvings of a gap of 1/1024 go below what a float near 1 can resolve.
        for (int step = 0; step < 24; ++step)
        {
            float const middle = (low + high) / 2;
            auto const distance = distanceAt (middle);

            if (! distance || *distance == 0)
                return middle;

            (*distance * atLow > 0 ? low : high) = middle;
        }

        // Rounded texts may jump over the typed number, so the end with the nearer number wins.
        auto const fromLow = distanceAt (low), fromHigh = distanceAt (high);
        return fromLow && fromHigh && std::abs (*fromHigh) < std::abs (*fromLow) ? high : low;
    }

    std::function<std::string (float v)> const& show;
};
} // namespace

float valueFromShownText (std::string const& typed, std::function<std::string (float v)> const& show, int steps,
                          float otherwise)
{
    Search const search (typed, show);
    // A value that already shows the text is kept, and not moved to the middle of its run.
    float const v = search.isSaidBy (otherwise) ? otherwise : search.findText (steps);
    return v != nowhere ? v : otherwise;
}

float valueFromTypedText (std::string const& typed, ParameterTexts const& texts, float present)
{
    Search const search (typed, texts.show);
    auto const& wanted = search.wanted;

    // Known units are handed over converted, "1.5 sec" as "1500.000000 ms"; other text keeps its
    // form apart from the decimal point.
    float const read =
        texts.read (wanted && wanted->isInBaseUnit ? fmt::format ("{:f} {}", wanted->number, wanted->unit)
                                                   : withDecimalPoint (typed));
    // The check comes before the clamp, which would let a NaN through.
    float const own = std::isfinite (read) ? std::clamp (read, 0.0f, 1.0f) : present;

    if (search.isSaidBy (own))
        return own;
    if (float const v = search.findText (texts.steps); v != nowhere)
        return v;

    if (search.isCentre())
        return 0.5f;

    // One with a logarithmic law cannot read a 0, and answers the present value.
    bool const isUnreadZero = wanted && wanted->number == 0 && own == present && texts.steps == 0;
    bool const isForParameter = texts.readsByItself && wanted && wanted->unit.empty() && ! isUnreadZero;

    if (texts.readsByItself && search.isBegunBy (own))
        return own;
    if (isForParameter && (own != present || search.distanceAt (own))) // else it stays at a name, and knows no numbers
        return own;

    float nearest = isForParameter ? nowhere : search.findQuantity();

    if (nearest == nowhere)
        nearest = search.findName();
    else if (wanted->number == 0 && *search.distanceAt (nearest) != 0 && ! search.distanceAt (0)
             && search.distanceAt (1))
        return 0; // what comes before all numbers, as "OFF" before "x2"
    else if (auto const distance = search.distanceAt (own);
             distance && std::abs (*distance) <= std::abs (*search.distanceAt (nearest)))
        return own;

    if (nearest == nowhere)
        return present;

    // Many values can show the same rounded text, so the result moves from where the search
    // stopped to the middle of them.
    float const middle = Search (texts.show (nearest), texts.show).findText (texts.steps);
    return middle != nowhere ? middle : nearest;
}

} // namespace Ostrak
