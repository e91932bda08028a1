/*
 * Walks a table of rows, each holding a key, a pointer to a member and its initial value, to save,
 * load and reset those members. Loading and resetting both go through restore() and differ in the
 * substitute they pass. An extension takes its turn last, on the same JSON value.
 */
#include "engine/plugins/Settings.h"

namespace Vto
{
namespace
{
template <class T>
picojson::value toJson (T const& value)
{
    return picojson::value (value);
}
picojson::value toJson (float value) { return picojson::value ((double) value); }
} // namespace

void Settings::getState (picojson::value& out)
{
    for (auto const& row : rows)
        Ostrak::makeObject (out)[row.key] = std::visit ([] (auto* member) { return toJson (*member); }, row.member);

    if (extension != nullptr)
        extension->getState (out);
}

bool Settings::setState (picojson::value const& in)
{
    if (! in.is<picojson::object>())
        return Settings::setState (picojson::value (picojson::object()));

    for (auto const& row : rows)
    {
        // Must come before the read, which falls back on the member's present value: with an
        // initial 0.5 and whenAbsent 0, a missing key gives 0.
        restore (row, row.whenAbsent);
        std::visit ([&] (auto* member) { *member = Ostrak::getMemberOr (in, row.key, *member); }, row.member);
    }

    afterReading (in);

    if (extension != nullptr)
        extension->setState (in);

    return true;
}

void Settings::reset()
{
    for (auto const& row : rows)
        restore (row, row.afterReset);

    if (extension != nullptr)
        extension->reset();
}

void Settings::addTransportClearing()
{
    add ("clearOnTransportStart", clearOnTransportStart);
    add ("clearOnTransportStop", clearOnTransportStop);
}

void Settings::restore (Row const& row, std::optional<double> insteadOfInitial)
{
    auto const assign = [&] (auto* member)
    {
        using T = std::remove_pointer_t<decltype (member)>;
        *member = std::get<T> (row.initial);

        // Substitutes are numbers, so a string keeps its initial value. For a bool, 0 gives false
        // and other numbers true.
        if constexpr (std::is_arithmetic_v<T>)
            if (insteadOfInitial)
                *member = (T) *insteadOfInitial;
    };
    std::visit (assign, row.member);
}

} // namespace Vto
