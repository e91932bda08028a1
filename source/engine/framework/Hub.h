// The events, the timer and the queues that all plug-ins of one engine share.

#pragma once

#include "engine/framework/Events.h"
#include "engine/framework/HostTime.h"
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

/** The thread that constructs the hub is its UI thread, until another one ticks the timer. */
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
    HostTime hostTime;          // set by the shell before each block
    GlobalEventsQueue* getUiQueue() { return &uiQueue; }
    MainTimer* getMainTimer() { return &timer; }
    UiThreadRunnableChecker* getUiThreadChecker() { return &checker; }

    /** At once on the UI thread; from any other with the next tick, and without allocating. */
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

/** All on the UI thread; other threads go through fireAsync. */
class PluginEvents : public Ostrak::LocalEvents
{
public:
    // Questions, answered in the last argument
    picoevents::Event<VtoProject*&> projectQuery;
    picoevents::Event<VtoInstrument*&> primaryQuery;
    picoevents::Event<Uid, int, std::vector<Ostrak::ModulationLinkModel>*> linkQuery; // parameter, -1 for any
    picoevents::Event<char, std::string&> padQuery;                                   // note, name to fill

    // Requests to the shell and the primary instrument
    picoevents::Event<std::string const&> presetRequested, savePresetRequested; // an internal preset, by name
    picoevents::Event<VtoExpansion const*, std::string const&> expansionPresetRequested;
    picoevents::Event<Uid, int, float> setParameterRequested;                          // parameter, value
    picoevents::Event<Uid> removePluginRequested;                                      // remove and destroy
    picoevents::Event<VtoModulator*, VtoPlugin*, int, int> newModulationLinkRequested; // target, parameter, output
    picoevents::Event<Ostrak::ModulationLinkModel*> addModulationLinkRequested;        // from a description
    picoevents::Event<VtoModulator*, uint64_t> removeModulationLinkRequested;          // link index

    // The instrument and its patches
    picoevents::Event<VtoInstrument*> instrumentChanged, becamePrimary, tuningChanged;
    picoevents::Event<> presetLoading;
    picoevents::Event<> stateApplied;                          // once for each load, at its end
    picoevents::Event<int> patchUpgraded;                      // format version
    picoevents::Event<std::string const&> panelUpdateRequired; // display name of the type

    // Plug-ins. Whoever keeps a pointer to one lets go of it at pluginDisposed.
    picoevents::Event<VtoPlugin*> pluginAdded;    // wired to its instrument
    picoevents::Event<VtoPlugin*> pluginDisposed; // about to be deleted
    picoevents::Event<Uid> pluginRemoved;
    picoevents::Event<Uid, Uid> pluginUidChanged; // old, new
    picoevents::Event<VtoEffect*> effectVoicesRebuilt;
    picoevents::Event<VtoModulator*> modulatorVoicesRebuilt;
    picoevents::Event<VtoPlugin*> looseVoicesRebuilt;                 // of a plug-in that stands in no rack
    picoevents::Event<VtoModulator*, uint64_t> modulationLinkRemoved; // before it leaves the model
    picoevents::Event<VtoLayer*, VtoModulator*> mainEnvelopeChanged;
    picoevents::Event<VtoLayer*> layerPolyphonyChanged;

    // MIDI learning, by instance name
    picoevents::Event<std::string const&> padLearned, filterMinLearned, filterMaxLearned;
};
} // namespace Vto
