// What picojson leaves loose: the two kinds of number, and a reader and writer for the engine's files and states.

#pragma once

#include <picojson.h>

#include <cstdint>
#include <string>
#include <type_traits>

namespace Ostrak
{
// picojson's get<double>() turns a stored integer into the other kind, even through a const reference; these don't.
// The conversions take either kind, clamp it to their range, and throw std::runtime_error for anything else.
bool isReal (picojson::value const& v);   // a number written with fraction or exponent
bool isNumber (picojson::value const& v); // either kind
double toDouble (picojson::value const& v);
float toFloat (picojson::value const& v);
int64_t toInt64 (picojson::value const& v); // truncated toward zero
int toInt (picojson::value const& v);

picojson::value const& getMember (picojson::value const& v, std::string const& key); // null when there is none
picojson::array const& getElements (picojson::value const& v);                       // none when v is no array
picojson::object& makeObject (picojson::value& v); // the members of v, which becomes an object if it is none

/** The member as T, or the fallback when it is absent or of another kind. Either kind of number serves for both. */
template <class T>
T getMemberOr (picojson::value const& v, std::string const& key, T fallback)
{
    auto const& member = getMember (v, key);

    if constexpr (std::is_same_v<T, float>)
        return isNumber (member) ? toFloat (member) : fallback;
    else if constexpr (std::is_same_v<T, int>)
        return isNumber (member) ? toInt (member) : fallback;
    else if constexpr (std::is_same_v<T, int64_t>)
        return isNumber (member) ? toInt64 (member) : fallback;
    else
    {
        static_assert (std::is_same_v<T, bool> || std::is_same_v<T, std::string>);
        return member.is<T>() ? member.get<T>() : fallback;
    }
}

/** For the keys whose number counts only when it is written without fraction and exponent. */
inline int getIntegerLiteralOr (picojson::value const& v, std::string const& key, int fallback)
{
    return getMember (v, key).is<int64_t>() ? toInt (getMember (v, key)) : fallback;
}

/** Reads the first value of the text and ignores what follows. Answers the error, which leaves out as it was. */
std::string parseJson (picojson::value& out, std::string const& text);

/** Members in key order, floating-point numbers with eight decimals, valid UTF-8: it always reads back. */
std::string toJsonText (picojson::value const& v);
} // namespace Ostrak
