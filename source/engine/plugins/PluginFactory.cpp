#include "engine/plugins/PluginFactory.h"

#include <algorithm>

namespace Vto
{

bool supportsPluginVersions (picojson::value const& required)
{
    if (! required.is<picojson::object>())
        return true;

    auto const isSupported = [] (auto const& entry)
    {
        auto const& [id, version] = entry;
        auto const& type = typeInfo (id);
        return ! type.id.empty() && Ostrak::isNumber (version) && Ostrak::toInt64 (version) <= type.version;
    };

    auto const& entries = required.get<picojson::object>();
    return std::all_of (entries.begin(), entries.end(), isSupported);
}

} // namespace Vto
