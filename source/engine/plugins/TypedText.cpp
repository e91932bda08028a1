/*
 * Turns typed text back into a parameter value from 0 to 1 by asking which value would show that
 * text. Both sides are first reduced to a common spelling. Search then tries the caller's own
 * value, equal texts on a grid, and finally the nearest number in the same unit. The two entry
 * points differ in what they accept: one insists on an equal text, the other also takes the
 * closest number. Both fall back on the caller's value.
 */
#include "engine/plugins/TypedText.h"

#include "engine/framework/Texts.h"

#include <algorithm>
#include <cctype>
#include <cmath>
#include <optional>

namespace Vto
{
namespace
{
// Lies outside 0 to 1, so it can't be mistaken for a value that was found.
constexpr float nowhere = -1;

/** Case, spaces, a plus and the kind of decimal point say nothing. */
std::string reduce (std::string const& text)
{
    std::string reduced;

    for (char const c : text)
        if (! std::isspace ((unsigned char) c) && c != '+')
            reduced += c == ',' ? '.' : (char) std::tolower ((unsigned char) c);

    // "-Inf dB" thus ends as "-oodb", the form that readQuantity() looks for.
    if (auto const infinity = reduced.find ("inf"); infinity != std::string::npos)
        reduced.replace (infinity, 3, "oo");

    return reduced;
}

struct Quantity
{
    float number;
    std::string unit; // what stands around the number
};

std::optional<Quantity> readQuantity (std::string const& reduced)
{
    auto const isPartOfNumber = [] (char c) { return std::isdigit ((unsigned char) c) || c == '.'; };
    auto const begin = std::find_if (reduced.begin(), reduced.end(), isPartOfNumber);
    auto const end = std::find_if_not (begin, reduced.end(), isPartOfNumber);
    bool const isNegative = begin != reduced.begin() && begin[-1] == '-';

    // The minus belongs to the number, so "-12db" gives -12 and "db". Letters before the number
    // count as unit too: "l30" and "30l" read alike.
    Quantity read { 0, std::string (reduced.begin(), begin - (isNegative ? 1 : 0)) };

    // Has no digits to parse, so it must be caught before the parsing below.
    if (reduced == "-oo" || reduced.rfind ("-oodb", 0) == 0)
        return Quantity { -INFINITY, reduced.substr (3) };

    if (! Ostrak::parseNumber (std::string (begin, end), read.number))
        return {};

    // Of "90:10" only the first number counts.
    std::copy_if (end, reduced.end(), std::back_inserter (read.unit),
                  [] (char c) { return std::isalpha ((unsigned char) c) || c == '%' || (c & 0x80) != 0; });

    if (isNegative)
        read.number = -read.number;

    static constexpr struct
    {
        char const *unit, *base;
        float factor;
    } scales[] { { "s", "ms", 1000 }, { "khz", "hz", 1000 } };

    // Brings both sides to one scale, so that a typed "0.5 s" can meet a shown "500 ms".
    for (auto const& scale : scales)
        if (read.unit == scale.unit)
            return Quantity { read.number * scale.factor, scale.base };

    return read;
}

class Search
{
public:
    Search (std::string const& text, ValueTexts const& textOf)
        : typed (reduce (text)), wanted (readQuantity (typed)), textOf (textOf)
    {
    }

    bool isSaidBy (float v) const { return reduce (textOf (v)) == typed; }

    float find (int steps, float own) const
    {
        constexpr int finest = 1024;

        // Comes first so that confirming the text already shown doesn't move the value to another
        // one with the same rounded text.
        if (std::isfinite (own) && isSaidBy (std::clamp (own, 0.0f, 1.0f)))
            return std::clamp (own, 0.0f, 1.0f);

        // A stepped parameter is searched on its own steps first, which gives exact step values;
        // the fine grid would return the middle of a run.
        float v = steps > 0 && steps < finest ? findText (steps) : nowhere;
        v = v != nowhere ? v : findText (finest);
        return v != nowhere ? v : findQuantity (finest);
    }

    /** The middle of the values whose text is the typed one, or the end of the range that they reach. */
    float findText (int intervals) const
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

        // Matches at 10 to 13 give 11, but a run that touches 0 or the last interval gives that
        // end, so the extremes stay reachable by their text.
        int const place = first == 0 ? first : last == intervals ? last : (first + last) / 2;
        return (float) place / (float) intervals;
    }

    /** From the typed number to the shown one. None without a number in the same unit; a number alone is meant in the
        unit that is shown. */
    std::optional<float> distanceAt (float v) const
    {
        auto const shown = readQuantity (reduce (textOf (v)));

        if (! wanted || ! shown || (! wanted->unit.empty() && shown->unit != wanted->unit))
            return {};

        // Equality is tested first because two equal infinities would subtract to NaN.
        return shown->number == wanted->number ? 0 : shown->number - wanted->number;
    }

    /** Texts without a unit must be the typed one to the letter. */
    float findQuantity (int intervals) const
    {
        float nearest = nowhere, smallest = INFINITY;
        std::optional<float> before;

        for (int i = 0; i <= intervals; ++i)
        {
            float const v = (float) i / (float) intervals;
            auto const distance = distanceAt (v);

            // Opposite signs mean that the typed number lies between this grid point and the one
            // before. The first such crossing wins.
            if (before && distance && *before * *distance < 0)
                return accept (bisect ((float) (i - 1) / (float) intervals, v, *before));

            // The test for nowhere lets the first distance in even when it is infinite, which is
            // not less than the initial smallest.
            if (distance && (nearest == nowhere || std::abs (*distance) < smallest))
            {
                smallest = std::abs (*distance);
                nearest = v;
            }

            before = distance;
        }

        return nearest != nowhere ? accept (nearest) : nowhere;
    }

private:
    float accept (float v) const
    {
        auto const shown = readQuantity (reduce (textOf (v)));
        return (shown && ! shown->unit.empty()) || isSaidBy (v) ? v : nowhere;
    }

    float bisect (float low, float high, float atLow) const
    {
        // Low keeps the sign of atLow: if that is -20, a middle at -5 becomes low and one at 3
        // becomes high.
        for (int step = 0; step < 24; ++step)
        {
            float const middle = (low + high) / 2;
            auto const distance = distanceAt (middle);

            if (! distance || *distance == 0)
                return middle;

            (*distance * atLow > 0 ? low : high) = middle;
        }

        // Rounded texts may jump past the typed number without showing it, so the closer side is
        // taken, and low on a tie.
        auto const fromLow = distanceAt (low), fromHigh = distanceAt (high);
        return fromLow && fromHigh && std::abs (*fromHigh) < std::abs (*fromLow) ? high : low;
    }

    // Must stay declared before wanted, which is read from it during construction.
    std::string const typed;
    std::optional<Quantity> const wanted;
    // Only a reference: the caller's function must outlive the search.
    ValueTexts const& textOf;
};
} // namespace

float valueFromShownText (std::string const& typed, ValueTexts const& textOf, int steps, float own)
{
    Search const search (typed, textOf);
    float const v = search.find (steps, own);
    // A merely near number doesn't count here, as findQuantity() may return a value whose text
    // differs.
    return v != nowhere && search.isSaidBy (v) ? v : own;
}

float valueFromTypedText (std::string const& typed, ValueTexts const& textOf, int steps, float own)
{
    Search const search (typed, textOf);
    float const v = search.find (steps, own);

    if (v == nowhere || search.isSaidBy (v))
        return v == nowhere ? own : v;

    // Texts are rounded, and what the parameter itself makes of the number may be finer.
    auto const ownDistance = own >= 0 && own <= 1 ? search.distanceAt (own) : std::nullopt;
    // The caller's value wins a tie. If it lies outside 0 to 1, or shows no comparable number, the
    // found one is taken.
    return ownDistance && std::abs (*ownDistance) <= std::abs (search.distanceAt (v).value_or (0)) ? own : v;
}

} // namespace Vto
