#pragma once

#include "engine/instrument/HostParameters.h"
#include "engine/instrument/Layer.h"
#include "engine/instrument/MissedMidi.h"
#include "engine/instrument/OutputStage.h"

#include <atomic>
#include <string>
#include <vector>

namespace Vto
{
/** The root of the engine: five racks, the block that runs through them, and the patch that describes them.

    Whatever renders gets channel pointers that stand at the piece and an offset of 0, so buses, sends, tap points
    and scratch buffers share one index. Members are added and destroyed under a RenderHold only.
*/
class Instrument : public VtoInstrument, public Ostrak::InternalPlugin, public picoevents::ScopedCallbacksHolder
{
public:
    enum
    {
        level,
        pan,
        transposition,
        wet = 6
    };

    explicit Instrument (VtoProject const& project = defaultProject(), HostParameters* parameters = nullptr);
    ~Instrument() override;

    using VtoInstrument::events;

    Rack<VtoModulator> modulators { this };
    MidiPlayerRack midiPlayers { this };
    Rack<VtoUtility> utilities { this };
    Rack<Layer> layers { this };
    Rack<VtoEffect> effects { this };

    // Members
    Layer* addLayer();

    template <class Kind>
    Kind* addTo (Rack<Kind>& rack, std::string const& type, std::string const& uid = {})
    {
        RenderHold hold (this);
        Kind* member = rack.addPlugin (type, uid);

        if (member != nullptr)
            memberAdded (*member);

        return member;
    }

    VtoPlugin* clonePlugin (VtoPlugin* source) override;
    void deletePlugin (std::string const& uid) override;
    /** Takes the member out of its rack and silences it; does not destroy it. */
    void removePlugin (std::string const& uid);
    void clear (bool notify);
    void killAllVoices();

    template <class F>
    void forEachPlugin (F call)
    {
        forEachMember (call, modulators, midiPlayers, utilities, layers, effects);
    }

    /** Any thread. */
    void layerSoloChanged (Layer* layer, bool soloed);
    /** Fades out the other layers of this layer's exclusive zone. Rendering thread. */
    void releaseZoneLayers (Layer* layer);

    /** The primary instrument plays new notes and answers the requests of the hub; one that steps back fades out. */
    void makePrimary (bool on);

    // Settings of the installation
    void readPitchAndTuningSettings();
    void setBendUp (int semitones);
    void setBendDown (int semitones);
    void setBendLocked (bool locked);

    // Patches
    /** Asks the shell for the initial preset. */
    void notifyExpansionLoaded();
    /** Without an expansion the name is that of an internal preset. */
    bool loadPreset (std::string const& name, VtoExpansion const* from);
    bool loadPresetFromPath (std::string const& path);
    bool isStateLoaded() const { return stateLoaded; }

    using InternalPlugin::getState;
    using InternalPlugin::setState;
    void getState (picojson::value& out) override;
    bool setState (picojson::value const& in) override;

    std::string getPath() override { return "@VtoInstrument"; }
    std::string getName() override { return ".VtoInstrument"; }
    int getNumOutputs() override { return 2; }
    int getNumParameters() override { return 7; }
    std::string getParameterName (int index) override;
    float getParameterDefault (int index) override;
    bool isParameterBipolar (int index) override;
    std::string getParameterDisplay (int index, float value) override;
    float getNormalizedParameterValue (int index, float shown) override;
    void parameterChanged (int index, float value) override;
    int getControlRate() override { return project.controlRate > 0 ? project.controlRate : 128; }
    float getInverseControlRate() override { return 1.0f / (float) getControlRate(); }

    void start() override;
    void stop() override;
    void suspend() override;
    void resume() override;
    void dispose() override;
    void transportStarted() override;
    void transportStopped() override;
    void setSampleRate (float rate) override;

    /** Adds to two cleared output channels. A block that meets a hold falls silent and loses its new notes; keys that
        go up, pedals and wheels wait for the next open block. */
    void process (VstEvents const* midi, float** in, float** out, int frames) override;
    void processReplacing (VstEvents const* midi, float** in, float** out, int frames) override;
    bool processRange (float** in, float** out, int offset, int frames) override;
    void processControlTick() override;
    void processMidiEvent (uint8_t* bytes) override;
    void noteOn (uint8_t channel, uint8_t key, uint8_t velocity) override;
    void noteOff (uint8_t channel, uint8_t key, uint8_t velocity) override;
    void allNotesOff (int channel) override;

private:
    /** What the product's description says about rendering. */
    struct Options
    {
        explicit Options (Ostrak::PluginDescription const& description);

        bool isSynth, copyInputsFirst, exclusiveSolo;
        bool tickBypassedLayers, tickIdleLayers, renderBypassedLayers, renderIdleLayers;
    };

    template <class F>
    void forEachRegisteredPlugin (F call)
    {
        for (auto const& entry : plugins.items)
            if (auto* plugin = dynamic_cast<VtoPlugin*> (entry.second))
                call (*plugin);
    }

    /** What a layer does for the time being. Only one that plays starts notes; all hear everything else, so that they
        come back with the keys, pedals and wheels of the player. */
    enum class LayerRole
    {
        off,     // neither rendered nor ticked
        resting, // so far as the product says
        playing
    };

    // Instrument.cpp
    void memberAdded (VtoPlugin& member);
    void listBus (VtoPlugin* plugin, bool present);
    void countSoloedLayers();
    void letGoOfNotes();
    void answerRequests();
    void storeSetting (std::string const& key, int value);

    // InstrumentPatches.cpp
    void runWaitingCalls();
    void writePatch (picojson::value& out, bool asParameters);
    void writeParameters (picojson::object& patch);
    bool loadFullPatch (picojson::value const& in);
    bool readPatch (picojson::value const& in);
    void readRacks (picojson::value const& in);
    void readPitchSettings (picojson::value const& in);
    void applyParameterPatch (picojson::value const& in);
    void finishPatch();
    void saveInternalPreset (std::string const& name);

    // InstrumentProcessing.cpp
    using Layers = Rack<Layer>::Members;
    void renderBlock (VstEvents const* midi, float** in, float** out, int frames);
    void keepMissed (VstEvents const* midi);
    void restartControlTicks();
    void takeParameterChanges();
    void tickLayers (bool everyLayer);
    LayerRole roleOf (Layer& layer) const;
    bool isRendered (Layer& layer) const;
    int playDueNotesOfZones (Layers const& playing, int frames);
    int renderPiece (float** in, float** out, int frames); // answers how many of them
    bool renderLayers (Layers const& playing, float** in, float** out, int frames);
    void dispatchMidiEvent (uint8_t const* bytes);

    HostParameters* const parameters;
    Options const options;
    OutputStage output;
    Ostrak::IBlockSizeBuffers layerOutput { 2, 0 };
    std::vector<VtoPlugin*> busPlugins;             // changed under a RenderHold
    picoevents::ScopedCallbacksHolder busCallbacks; // these stay when the instrument stops being primary

    std::atomic<Layer*> soloedLayer { nullptr };
    std::atomic<int> numSoloed { 0 };
    std::atomic<bool> primary { false }, stateLoaded { false }, forceLayerTicks { false };
    std::atomic<uint64_t> presetSerial { 0 };

    // Rendering thread
    bool noLayerTicked = true, someLayerActive = false, notesToKill = false, wasHeld = false;
    uint64_t presetSeen = 0;
    uint32_t holdsSeen = 0, hostTimesSeen = 0;
    int64_t silenceLeft = 0;
    MissedMidi missed;
    NoteReleases keysDown; // what their ends will need

    float sampleRate = 0;
    bool bendLocked = false, tuningLocked = false;
    bool followingReference = false, reloadingTemplate = false; // a patch may lead to another one only once
    std::string templateVersion, stash, comments;
    std::vector<std::string> tags;
};
} // namespace Vto
