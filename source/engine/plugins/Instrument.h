// What plug-ins ask of the instrument that they belong to. The playing instrument derives from it.
#pragma once

#include "engine/content/Project.h"
#include "engine/framework/Hub.h"
#include "engine/framework/Plugin.h"
#include "engine/framework/Tuning.h"
#include "engine/plugins/RenderHold.h"

namespace Vto
{

struct NoteCounts
{
    uint32_t held = 0, started = 0;
};

/** Complete in itself: tests of types construct it bare. */
class VtoInstrument
{
public:
    explicit VtoInstrument (VtoProject const& project = defaultProject());
    virtual ~VtoInstrument() = default;

    virtual VtoPlugin* clonePlugin (VtoPlugin* /*source*/) { return nullptr; }

    /** Takes the plug-in out of its parent and layer, fires pluginRemoved (racks let go by it) and destroys it. */
    virtual void deletePlugin (std::string const& uid);

    /** Null when the uid names nothing, or the instrument itself. */
    VtoPlugin* findPlugin (std::string const& uid) const;

    /** Fires instrumentChanged on the UI thread; when forced, never before the caller has returned to the timer. */
    void notifyChanged (bool force);

    /** Grows the link pool to what the reserved links need at full polyphony, so that no note makes it allocate. */
    void growLinkPool();

    VtoProject const& project;
    PluginEvents* const events;
    Ostrak::InternalPlugin::UidRegistry plugins; // all, by uid; a taken uid gets "_" appended
    RenderGate gate;
    Ostrak::ModulationLinkPool linkPool;
    Ostrak::TuningScale tuning;
    Ostrak::IBlockSizeBuffers scratch { 4, 0 }; // a control period long; free for the voice that renders
    std::vector<float> noteGains;               // the same; see NoteGains
    float** outputs = nullptr;                  // the instrument's channels for the piece being rendered
    int64_t frame = 0;                          // at which that piece begins
    int64_t hostFrame = 0;                      // to which the host's time belongs
    int64_t nextTick = 0;                       // the frame at which the control tick after that piece comes
    NoteCounts notes;
    float transpose = 0, masterFineTune = 0; // semitones
    std::atomic<int> bendUp { 3 }, bendDown { 3 }, bendSteps { 64 };
    std::atomic<bool> applyingState { false };  // set by StateLoad; plug-ins then act at once instead of deferring
    std::atomic<bool> rendersOffline { false }; // the host bounces, so a block may take its time
    VtoExpansion const* expansion = nullptr;    // that the patch came from
    int64_t cloneCounter = 0, numReservedLinks = 0;
};

/** For the length of a load, whoever begins it. Its end is announced once: a load inside another one is a part of it.
 */
class StateLoad
{
public:
    explicit StateLoad (VtoInstrument& instrument)
        : instrument (instrument), isOutermost (! instrument.applyingState.exchange (true))
    {
    }

    StateLoad (StateLoad const&) = delete;

    ~StateLoad()
    {
        if (! isOutermost)
            return;

        instrument.applyingState = false;
        instrument.events->stateApplied.fire();
    }

private:
    VtoInstrument& instrument;
    bool const isOutermost;
};

} // namespace Vto
