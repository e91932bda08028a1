// Creates plug-ins by their type id.
#pragma once

#include "engine/framework/Json.h"
#include "engine/plugins/TypeTable.h"

namespace Vto
{

class PluginFactory
{
public:
    /** The caller's, not started yet; null when the id names no type of this kind. */
    template <class Kind>
    static Kind* create (std::string const& id, VtoInstrument* instrument, std::string const& uid)
    {
        auto const& info = typeInfo (id);
        auto* const* const creator = std::get_if<Creator<Kind>*> (&info.creator);
        return creator != nullptr ? (*creator) (instrument, uid, info) : nullptr;
    }

    /** The table of types. */
    static std::vector<VtoPluginInfo> registerAllPlugins(); // in engine/types/Types.cpp, above all types
};

/** Whether the type table has every type of an object { id: lowest version }. */
bool supportsPluginVersions (picojson::value const& required);

} // namespace Vto
