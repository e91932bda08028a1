#pragma once

// Lines and numbers of the legacy synth's text files. They are plain bytes and never follow the process locale.

#include <charconv>
#include <string>
#include <string_view>

std::string TrimWhitespace (std::string_view text);

namespace Legacy
{
/** Takes the first line off the text. CR and LF both end a line, and blank lines behind it go with it. */
std::string_view TakeLine (std::string_view& text);

/** A name as it can stand on a line and be read back: line breaks become blanks, the ends are trimmed. */
std::string ToSingleLine (std::string_view name);

/** Like "%f" with that many decimals. */
std::string FormatReal (double value, int decimals = 6);

/** A run of characters without white space, for Scan. */
struct Word
{
    size_t maxLength = std::string::npos;
    std::string text {};
};

namespace Detail
{
bool MatchUpToField (std::string_view& text, std::string_view& format);
bool ReadField (std::string_view& text, Word& word);

template <class Number>
bool ReadField (std::string_view& text, Number& number)
{
    if (! text.empty() && text.front() == '+')
        text.remove_prefix (1);

    const auto [end, error] = std::from_chars (text.data(), text.data() + text.size(), number);
    text.remove_prefix (size_t (end - text.data()));
    return error == std::errc();
}
} // namespace Detail

/** Reads in the manner of scanf: a blank in the format matches any white space, each "%" stands for the next field.
    At the first mismatch it answers false, and the fields from there on keep their values. */
template <class... Fields>
bool Scan (std::string_view text, std::string_view format, Fields&... fields)
{
    return ((Detail::MatchUpToField (text, format) && Detail::ReadField (text, fields)) && ...);
}
} // namespace Legacy
