#include "engine/plugins/PluginFactory.h"

#include <algorithm>

namespace Vto
{

std::vector<VtoPluginInfo> const& allTypes()
{
    static auto const types = PluginFactory::registerAllPlugins();
    return types;
}

VtoPluginInfo const& typeInfo (std::string const& id)
{
    static VtoPluginInfo const unknown;
    auto const& types = allTypes();
    auto const found = std::find_if (types.begin(), types.end(), [&] (auto const& type) { return type.id == id; });
    return found != types.end() ? *found : unknown;
}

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
