// Typed reads from saved states, which may hold anything.
#pragma once

#include "engine/framework/Json.h"

#include <algorithm>
#include <limits>
#include <type_traits>

namespace Vto
{

/** The member of a JSON object, or the fallback when it is absent or of another kind. Numbers may be of either kind. */
template <class T>
T memberOr (picojson::value const& json, std::string const& key, T fallback)
{
    auto const& member = Ostrak::getMember (json, key);

    if constexpr (std::is_same_v<T, bool> || ! std::is_arithmetic_v<T>)
    {
        return member.is<T>() ? member.get<T>() : fallback;
    }
    else
    {
        if (! Ostrak::isNumber (member))
            return fallback;

        constexpr T lowest = std::numeric_limits<T>::lowest(), highest = std::numeric_limits<T>::max();

        if constexpr (std::is_floating_point_v<T>)
            return (T) std::clamp<double> (Ostrak::toDouble (member), lowest, highest);
        else
            return (T) std::clamp<int64_t> (Ostrak::toInt64 (member), lowest, highest);
    }
}

/** The members of a state that is being written; a value that is no object yet becomes an empty one. */
inline picojson::object& membersOf (picojson::value& json)
{
    if (! json.is<picojson::object>())
        json = picojson::value (picojson::object());

    return json.get<picojson::object>();
}

} // namespace Vto
