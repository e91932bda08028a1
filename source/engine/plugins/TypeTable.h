// The records of all plug-in types. Their rows stand in engine/types/Types.cpp.
#pragma once

#include <cstdint>
#include <string>
#include <variant>
#include <vector>

namespace Vto
{

class VtoInstrument;
class VtoOsc;
class VtoEffect;
class VtoModulator;
class VtoUtility;
class VtoMidiPlayer;
struct VtoPluginInfo;

namespace TypeFlag
{
enum : int32_t
{
    inLayer = 1 << 1,      // may stand in a layer. For callers of the engine, as are the next and inPlace
    inInstrument = 1 << 2, // may stand in the instrument's own racks
    perVoice = 1 << 3,     // may run once for each note
    global = 1 << 4,       // may run once for the whole signal, and then does so by default
    inPlace = 1 << 5,      // changes or measures what passes, and adds no echo of its own
    midi = 1 << 6,         // gets every MIDI event
    bus = 1 << 7,          // is fed by sends
    hostsEffect = 1 << 8,  // may hold an effect in its feedback path
    analysisOnly = 1 << 9, // in a chain, the next effect gets this one's input
    processesWhenBypassed = 1 << 10,
    deferredTask = 1 << 11, // has work to do at every editor tick
    transport = 1 << 12     // hears the host start and stop
};
}

/** The signature of the one function by which a type's file is known. The record goes to the base. */
template <class Kind>
using Creator = Kind*(VtoInstrument* instrument, std::string const& uid, VtoPluginInfo const& info);

struct VtoPluginInfo
{
    std::string id, displayName, category;
    int32_t flags = 0;
    int64_t version = 0;
    std::variant<std::monostate, Creator<VtoOsc>*, Creator<VtoEffect>*, Creator<VtoModulator>*, Creator<VtoUtility>*,
                 Creator<VtoMidiPlayer>*>
        creator {};

    bool has (int32_t flag) const { return (flags & flag) != 0; }
};

std::vector<VtoPluginInfo> const& allTypes();

/** An unknown id gives an empty record. */
VtoPluginInfo const& typeInfo (std::string const& id);

} // namespace Vto
