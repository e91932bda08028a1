/*
 * Cuts text into lines and fields and formats numbers for the synth's text files. The parsing
 * functions take a view by reference and shorten it from the front, so successive calls walk
 * through the text without copying it. Scan in the header alternates MatchUpToField and ReadField
 * in this way.
 */
#include "legacy/LegacyText.h"

#include <algorithm>
#include <limits>

namespace
{
constexpr std::string_view whitespace = " \t\n\v\f\r";
constexpr std::string_view lineBreaks = "\r\n";

void SkipAll (std::string_view& text, std::string_view characters)
{
    text.remove_prefix (std::min (text.find_first_not_of (characters), text.size()));
}
} // namespace

std::string TrimWhitespace (std::string_view text)
{
    SkipAll (text, whitespace);
    // For text of nothing but white space the search finds nothing, and npos + 1 wraps to 0, which
    // gives an empty string.
    return std::string (text.substr (0, text.find_last_not_of (whitespace) + 1));
}

namespace Legacy
{
// The line is a view into the caller's text and lives no longer than that. "a\r\n\nb" gives "a"
// and leaves "b".
std::string_view TakeLine (std::string_view& text)
{
    const auto line = text.substr (0, text.find_first_of (lineBreaks));
    text.remove_prefix (line.size());
    SkipAll (text, lineBreaks);
    return line;
}

std::string ToSingleLine (std::string_view name)
{
    auto line = TrimWhitespace (name);
    for (const auto lineBreak : lineBreaks)
        std::replace (line.begin(), line.end(), lineBreak, ' ');
    return line;
}

std::string FormatReal (double value, int decimals)
{
    // Room for the longest double: 309 whole digits, so 317 characters with six decimals.
    constexpr int signAndPoint = 2, maxWholeDigits = std::numeric_limits<double>::max_exponent10 + 1;

    std::string text (size_t (signAndPoint + maxWholeDigits + decimals), '\0');
    const auto result =
        std::to_chars (text.data(), text.data() + text.size(), value, std::chars_format::fixed, decimals);
    text.resize (size_t (result.ptr - text.data()));
    return text;
}

namespace Detail
{
bool MatchUpToField (std::string_view& text, std::string_view& format)
{
    const auto literal = format.substr (0, format.find ('%'));
    // Drops the "%" as well, so the format needs one for each field.
    format.remove_prefix (literal.size() + 1);

    for (const auto expected : literal)
    {
        if (expected == ' ')
            SkipAll (text, whitespace);
        else if (! text.empty() && text.front() == expected)
            text.remove_prefix (1);
        else
            return false;
    }

    SkipAll (text, whitespace);
    return true;
}

bool ReadField (std::string_view& text, Word& word)
{
    // With a maxLength of 4, "abcdef" gives "abcd" and leaves "ef" for the next field.
    word.text = text.substr (0, std::min (word.maxLength, text.find_first_of (whitespace)));
    text.remove_prefix (word.text.size());
    return ! word.text.empty();
}
} // namespace Detail
} // namespace Legacy
