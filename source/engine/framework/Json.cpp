#include "engine/framework/Json.h"

#include <fmt/format.h>

#include <algorithm>
#include <cmath>
#include <limits>
#include <stdexcept>
#include <string_view>

namespace Ostrak
{
namespace
{
constexpr int maxNesting = 100;

// picojson limits the depth of arrays but not that of objects, and would run out of stack.
bool nestsTooDeeply (std::string const& text)
{
    int depth = 0;
    bool inString = false;

    for (size_t i = 0; i < text.size(); ++i)
    {
        char const c = text[i];

        if (c == '"')
            inString = ! inString;
        else if (inString)
            i += c == '\\' ? 1 : 0;
        else if ((c == '[' || c == '{') && ++depth > maxNesting)
            return true;
        else if ((c == ']' || c == '}') && --depth <= 0)
            return false;
    }

    return false;
}

// The length of the UTF-8 sequence that the text begins with; 0 when it is broken, overlong or a surrogate.
size_t validSequenceLength (std::string_view text)
{
    auto const lead = (uint8_t) text[0];
    if (lead < 0x80)
        return 1;

    size_t const length = lead < 0xc2 ? 0 : lead < 0xe0 ? 2 : lead < 0xf0 ? 3 : lead < 0xf5 ? 4 : 0;
    if (length == 0 || length > text.size())
        return 0;

    uint32_t code = lead & (0x7fu >> length);

    for (size_t i = 1; i < length; ++i)
    {
        if ((text[i] & 0xc0) != 0x80)
            return 0;
        code = code << 6 | (text[i] & 0x3f);
    }

    static constexpr uint32_t smallestOfLength[] = { 0, 0, 0x80, 0x800, 0x10000 };
    bool const isSurrogate = code >= 0xd800 && code <= 0xdfff;
    return code >= smallestOfLength[length] && code <= 0x10ffff && ! isSurrogate ? length : 0;
}

std::string toValidUtf8 (std::string_view text)
{
    std::string valid;
    valid.reserve (text.size());

    while (! text.empty())
    {
        auto const length = validSequenceLength (text);
        valid += length > 0 ? text.substr (0, length) : "\xef\xbf\xbd";
        text.remove_prefix (length > 0 ? length : 1);
    }

    return valid;
}

void writeString (std::string& out, std::string const& text)
{
    picojson::serialize_str (toValidUtf8 (text), std::back_inserter (out));
}

// Every member was followed by a comma; the bracket takes the place of the last one.
void closeList (std::string& out, char bracket)
{
    if (out.back() == ',')
        out.pop_back();
    out += bracket;
}

void writeValue (std::string& out, picojson::value const& v)
{
    if (v.is<picojson::object>())
    {
        out += '{';
        for (auto const& [key, member] : v.get<picojson::object>())
        {
            writeString (out, key);
            out += ':';
            writeValue (out, member);
            out += ',';
        }
        closeList (out, '}');
    }
    else if (v.is<picojson::array>())
    {
        out += '[';
        for (auto const& element : v.get<picojson::array>())
        {
            writeValue (out, element);
            out += ',';
        }
        closeList (out, ']');
    }
    else if (v.is<std::string>())
    {
        writeString (out, v.get<std::string>());
    }
    else if (isReal (v))
    {
        out += std::isfinite (v.get<double>()) ? fmt::format ("{:.8f}", v.get<double>()) : "null";
    }
    else
    {
        out += v.to_str();
    }
}

// The parser quotes the rest of the line, which in a state is the rest of the state.
std::string shortened (std::string const& error)
{
    constexpr size_t maxLength = 80;
    return toValidUtf8 (error.size() > maxLength ? error.substr (0, maxLength) + "..." : error);
}
} // namespace

bool isReal (picojson::value const& v) { return v.is<double>() && ! v.is<int64_t>(); }

bool isNumber (picojson::value const& v) { return v.is<double>(); }

double toDouble (picojson::value const& v)
{
    if (! isNumber (v))
        throw std::runtime_error ("json float value expected");
    return isReal (v) ? v.get<double>() : (double) v.get<int64_t>();
}

int64_t toInt64 (picojson::value const& v)
{
    if (! isNumber (v))
        throw std::runtime_error ("json integer value expected");
    if (! isReal (v))
        return v.get<int64_t>();

    double const number = v.get<double>();
    if (std::abs (number) < 0x1p63)
        return (int64_t) number;
    return number > 0 ? std::numeric_limits<int64_t>::max() : std::numeric_limits<int64_t>::min();
}

int toInt (picojson::value const& v)
{
    return (int) std::clamp<int64_t> (toInt64 (v), std::numeric_limits<int>::min(), std::numeric_limits<int>::max());
}

float toFloat (picojson::value const& v)
{
    constexpr double largest = std::numeric_limits<float>::max();
    return (float) std::clamp (toDouble (v), -largest, largest);
}

picojson::value const& getMember (picojson::value const& v, std::string const& key)
{
    static picojson::value const null;
    return v.is<picojson::object>() ? v.get (key) : null;
}

picojson::array const& getElements (picojson::value const& v)
{
    static picojson::array const none;
    return v.is<picojson::array>() ? v.get<picojson::array>() : none;
}

picojson::object& makeObject (picojson::value& v)
{
    if (! v.is<picojson::object>())
        v = picojson::value (picojson::object());
    return v.get<picojson::object>();
}

std::string parseJson (picojson::value& out, std::string const& text)
{
    if (nestsTooDeeply (text))
        return fmt::format ("nested more than {} levels deep", maxNesting);

    try
    {
        picojson::value parsed;
        std::string error;
        auto const end = picojson::parse (parsed, text.begin(), text.end(), &error);

        if (! error.empty())
            return end == text.end() ? "the text ends too early: " + shortened (error) : shortened (error);

        out = std::move (parsed);
        return {};
    }
    catch (std::overflow_error const&)
    {
        return "a number is too large";
    }
}

std::string toJsonText (picojson::value const& v)
{
    std::string text;
    writeValue (text, v);
    return text;
}
} // namespace Ostrak
