// Values of 0 to 1 that one thread may write while others read or save them.
#pragma once

#include "engine/framework/Json.h"

#include <algorithm>
#include <array>
#include <atomic>

namespace Vto
{

template <size_t length>
struct SharedTable : std::array<std::atomic<float>, length>
{
    SharedTable() { fromJson ({}); }

    picojson::value toJson() const
    {
        picojson::array numbers;

        for (float value : *this)
            numbers.emplace_back ((double) value);

        return picojson::value (std::move (numbers));
    }

    /** What the array lacks becomes 0. */
    void fromJson (picojson::value const& json)
    {
        auto const& numbers = Ostrak::getElements (json);

        for (size_t i = 0; i < length; ++i)
        {
            bool const given = i < numbers.size() && Ostrak::isNumber (numbers[i]);
            (*this)[i] = given ? std::clamp (Ostrak::toFloat (numbers[i]), 0.0f, 1.0f) : 0;
        }
    }
};

} // namespace Vto
