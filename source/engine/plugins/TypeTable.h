// The records of all plug-in types: the only place for a type's display name, category, flags, version and cost.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

namespace Vto
{

class VtoInstrument;

/** The bits of a record's flags that the engine reads. */
namespace TypeFlag
{
enum : int32_t
{
    perVoice = 1 << 3,     // may run once for each note
    global = 1 << 4,       // may run once for the whole signal, and then does so by default
    midi = 1 << 6,         // gets every MIDI event
    bus = 1 << 7,          // is fed by sends
    hostsEffect = 1 << 8,  // may hold an effect in its feedback path
    analysisOnly = 1 << 9, // in a chain, the next effect gets this one's input
    processesWhenBypassed = 1 << 10,
    deferredTask = 1 << 11, // has work to do at every editor tick
    transport = 1 << 12     // hears the host start and stop
};
}

struct VtoPluginInfo
{
    std::string id, displayName, category;
    int32_t flags = 0, reserved = 0;
    int64_t version = 0;
    float costWeight = 0.1f;

    bool has (int32_t flag) const { return (flags & flag) != 0; }
};

std::vector<VtoPluginInfo> const& allTypes();

/** An unknown id gives an empty record. */
VtoPluginInfo const& typeInfo (std::string const& id);

/** The signature of the one function by which a type's file is known. */
template <class Kind>
using Creator = Kind*(VtoInstrument* instrument, std::string const& name);

} // namespace Vto
