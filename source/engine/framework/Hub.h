// The events, the timer and the queues that all plug-ins of one engine share.

#pragma once

#include "engine/framework/Events.h"
#include "engine/framework/Modulation.h"
#include "engine/framework/RunQueues.h"

#include <cstdint>
#include <string>
#include <vector>

namespace Vto
{
class VtoInstrument;
class VtoProject;
class VtoExpansion;
class VtoPlugin;
class VtoModulator;
class VtoEffect;
class VtoLayer;
} // namespace Vto

namespace Ostrak
{
class VstPlugin;
class LocalEvents
{
public:
    LocalEvents();
    virtual ~LocalEvents() = default;
    picoevents::Event<uint8_t, uint8_t, uint8_t, bool> note; // note, velocity, channel, automate
    picoevents::Event<bool> busy;                // true before an instrument save or full load, false after it
    picoevents::Event<std::string&> folderQuery; // the shell assigns its application support folder
    picoevents::Event<> editorTick;
    picoevents::Event<std::string const&, std::string const&> programNameChanged; // uid, name

    VstPlugin* shell = nullptr; // set by the shell's constructor
    GlobalEventsQueue* getUiQueue() { return &uiQueue; }
    MainTimer* getMainTimer() { return &timer; }
    UiThreadRunnableChecker* getUiThreadChecker() { return &checker; }
    void callOnUiThread (CallRing::Function function, void* first, void* second);
    void runPendingCalls();

private:
    UiThreadRunnableChecker checker;
    MainTimer timer;
    GlobalEventsQueue uiQueue { checker, timer };
    CallRing uiCalls;
    MainTimer::CallID uiCallsCall;
};
} // namespace Ostrak

namespace Vto
{
using Uid = std::string const&;
class PluginEvents : public Ostrak::LocalEvents
{
public:
    picoevents::Event<> patchMuted; // muted during a full patch load
    picoevents::Event<VtoInstrument*> instrumentChanged;
    picoevents::Event<VtoProject*&> projectQuery;
    picoevents::Event<VtoInstrument*> becamePrimary;
    picoevents::Event<VtoInstrument*&> primaryQuery;
    picoevents::Event<Uid, int, float> setParameterRequested; // uid, parameter, value
    picoevents::Event<Uid, Uid> pluginUidChanged;             // old, new
    picoevents::Event<VtoExpansion const*, std::string const&> expansionPresetRequested;
    picoevents::Event<> presetLoading;
    picoevents::Event<> stateApplied;
    picoevents::Event<int> patchUpgraded;         // format version
    picoevents::Event<Uid> removePluginRequested; // remove and destroy
    picoevents::Event<Uid> pluginRemoved;
    picoevents::Event<VtoModulator*, VtoPlugin*, int, int> newModulationLinkRequested; // target, parameter, output
    picoevents::Event<Ostrak::ModulationLinkModel*> addModulationLinkRequested;        // from a description
    picoevents::Event<VtoModulator*, uint64_t> removeModulationLinkRequested;          // link index
    picoevents::Event<VtoModulator*, uint64_t> modulationLinkRemoved;                  // before it leaves the model
    picoevents::Event<VtoModulator*, uint64_t> modulatorNotice;
    picoevents::Event<VtoEffect*> effectVoicesRebuilt;
    picoevents::Event<VtoModulator*> modulatorVoicesRebuilt;
    picoevents::Event<Uid, int, std::vector<Ostrak::ModulationLinkModel>*> linkQuery; // parameter, -1 any
    picoevents::Event<VtoLayer*, VtoModulator*> mainEnvelopeChanged;
    picoevents::Event<std::string const&> savePresetRequested;
    picoevents::Event<std::string const&> presetRequested; // internal preset by name
    picoevents::Event<VtoInstrument*> tuningChanged;
    picoevents::Event<std::string const&> panelUpdateRequired; // display name of the type
    picoevents::Event<VtoLayer*> layerPolyphonyChanged;
    picoevents::Event<std::string const&> padLearned;                         // a pad's instance name
    picoevents::Event<char, std::string&> padQuery;                           // note, name to fill
    picoevents::Event<std::string const&> filterMinLearned, filterMaxLearned; // a note filter's instance name
    picoevents::Event<VtoPlugin*> pluginAdded,
        pluginDisposed; // every plug-in, wired to its instrument; about to be deleted
};
} // namespace Vto
