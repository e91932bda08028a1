// Creates plug-ins by their type id.
#pragma once

#include "engine/framework/Hub.h"
#include "engine/framework/Json.h"
#include "engine/framework/Singletons.h"
#include "engine/plugins/TypeTable.h"

#include <map>
#include <tuple>

namespace Vto
{

class VtoOsc;
class VtoUtility;
class VtoMidiPlayer;

/** Made on first use, gone with the last shell; a test without a shell ends with destroyExecutionners (0). */
class PluginFactory
{
public:
    PluginFactory() { registerAllPlugins(); }

    static PluginFactory& get() { return *Ostrak::Executionner<PluginFactory>::require(); }

    /** The caller's, not started yet; null when the id names no type of this kind. */
    template <class Kind>
    Kind* create (std::string const& id, VtoInstrument* instrument, std::string const& uid) const
    {
        auto const& known = std::get<Creators<Kind>> (creators);
        auto const found = known.find (id);
        return found == known.end() ? nullptr : found->second (instrument, uid);
    }

private:
    template <class Kind>
    using Creators = std::map<std::string, Creator<Kind>*>;

    template <class Kind>
    void add (std::string const& id, Kind* (*creator) (VtoInstrument*, std::string const&) )
    {
        std::get<Creators<Kind>> (creators).emplace (id, creator);
    }

    void registerAllPlugins(); // in engine/types/Types.cpp, above all types

    std::tuple<Creators<VtoOsc>, Creators<VtoEffect>, Creators<VtoModulator>, Creators<VtoUtility>,
               Creators<VtoMidiPlayer>>
        creators;
};

/** Whether the type table has every type of an object { id: lowest version }. */
bool supportsPluginVersions (picojson::value const& required);

} // namespace Vto
