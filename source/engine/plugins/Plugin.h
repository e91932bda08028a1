// The base of every engine plug-in, and of its voices.
//
// Operations belong to the UI thread unless they say otherwise; voices, ticks and MIDI belong to the rendering thread.
// Pointers upwards (instrument, layer, parent, hub) never own.
#pragma once

#include "engine/dsp/Frames.h"
#include "engine/dsp/Values.h"
#include "engine/framework/Guarded.h"
#include "engine/framework/Texts.h"
#include "engine/plugins/Bypass.h"
#include "engine/plugins/Instrument.h"
#include "engine/plugins/Parameters.h"
#include "engine/plugins/ScopedValue.h"
#include "engine/plugins/Settings.h"
#include "engine/plugins/TypeTable.h"

namespace Vto
{

class VtoLayer;

/** The target of links to parameters that are modulated once for the plug-in, not in each voice. */
class ModulationProcessor : public Ostrak::ModulationTarget
{
public:
    ModulationProcessor (VtoPlugin& plugin, size_t numParameters) : ModulationTarget (numParameters), plugin (plugin) {}

    /** Parameter 0 switches the bypass as well. */
    void setTargetValue (int index, float value) override;
    float getTargetBaseValue (int index) override;

private:
    VtoPlugin& plugin;
};

/** Whoever holds a plug-in creates it by its rack, then calls setProcessingLevel, setLayer or setInstrument, and
    rebuildVoices; after loading a state, finishLoading (0) on all members, then finishLoading (1).
    It ends by destroy(). */
class VtoPlugin : public Ostrak::InternalSynth, public picoevents::ScopedCallbacksHolder
{
public:
    class VtoVoice;

    enum
    {
        bypass,
        tempoSync,
        contextual,
        firstOwnParameter
    };

    VtoPlugin (VtoInstrument* instrument, std::string const& uid, VtoPluginInfo const& info);
    ~VtoPlugin() override;

    PluginEvents* hub() const { return static_cast<PluginEvents*> (events); }

    // What a type says of itself

    /** Rows are added in the order of their enumerators; one out of turn throws, since it would swap two knobs.
        The row stays where it is until the next one is added. */
    Parameter& addParameter (int index, std::string const& name, float defaultValue = 0,
                             std::function<std::string (float)> text = {});

    /** The object is a member of the type. It is saved under "pluginSettings", together with those of the bases. */
    void useSettings (Settings& own);
    Settings* getSettings() const { return settingsObject; } // null for a type without any

    std::vector<Parameter> parameters; // row i answers every question about parameter i

    VtoPluginInfo const& getPluginInfo() const { return info; }

    /** Mostly makeVoices<Voice> (this). Null: no voices. */
    virtual Ostrak::IVoiceManager* createVoiceManager() = 0;

    virtual bool canHostEffect();
    virtual bool processesWhenBypassed();
    virtual bool clearsOnTransportStart();
    virtual bool clearsOnTransportStop();
    virtual uint8_t getDefaultProcessingLevel();
    virtual void runDeferredTask() {}

    // Life

    void start() override;
    void stop() override;
    void dispose() override; // fires the hub's pluginDisposed
    void suspend() override;
    void resume() override;
    void transportStarted() override;
    void transportStopped() override;
    void setSampleRate (float rate) override;
    virtual void setLayer (VtoLayer* newLayer);                // sets the layer's instrument, too
    virtual void setInstrument (VtoInstrument* newInstrument); // fires the hub's pluginAdded, each time
    virtual void setProcessingLevel (uint8_t level);           // for the next rebuild
    virtual void setSealed (bool on);
    virtual void finishLoading (int pass);

    // Parameters

    int getControlRate() override { return project().controlRate > 0 ? project().controlRate : 128; }
    float getInverseControlRate() override { return 1.0f / (float) getControlRate(); }
    std::string getPath() override { return info.id; }
    std::string getName() override { return info.displayName; }
    int getNumParameters() override { return (int) parameters.size(); }
    void setNumParameters (int count) override;
    std::string getParameterName (int index) override;
    float getParameterDefault (int index) override;
    int getParameterNumSteps (int index) override;
    int getParameterKind (int index) override;
    std::pair<float, float> getParameterRange (int index) override;
    bool isParameterBipolar (int index) override;
    float getNormalizedParameterValue (int index, float displayValue) override;
    float getParameterValueFromText (int index, std::string const& text) override;
    std::string getParameterDisplay (int index, float value) override;
    float getParameter (int index) final { return InternalSynth::getParameter (index); }
    void setParameter (int index, float value) override; // any thread
    void quantizeParameter (int index, float& value) override;
    void parameterChanged (int index, float value) override;

    /** Any thread. */
    void setBypassed (bool on) { bypassed = on; }

    /** The value with modulation, as the newest voice has it. Any thread. */
    float getDisplayedParameterValue (int index) const;
    void setDisplayedParameterValue (int index, float value);

    /** Null: the parameter is modulated in each voice. */
    Ostrak::ModulationTarget* getModulationProcessor (int index);

    // State and presets

    using InternalPlugin::getState;
    using InternalPlugin::setState;
    void getState (picojson::value& out) override;
    bool setState (picojson::value const& in) override;
    void getProgramState (picojson::value& out, bool full) override;
    bool setProgramState (picojson::value const& in, bool full) override;
    void setParameterValues (picojson::array const& values, picojson::value const& state) override;
    virtual bool needsParameterMigration (picojson::value const& state);
    virtual void migrateParameters (picojson::array& values, picojson::value const& state);
    virtual void programStateApplied();

    virtual int getNumFactoryPresets() { return 0; }
    virtual std::string getFactoryPresetName (int /*index*/) { return {}; }
    virtual std::string getFactoryPresetState (int /*index*/) { return {}; }
    void loadFactoryPreset (int index);

    virtual std::string getPresetsFolder() { return {}; }
    virtual void setPresetsFolder (std::string const& /*folder*/) {}
    std::vector<std::string> getPanelPresetsFromFilesystem (std::string const& folder, FileSystem const* files);
    void loadPanelPreset (std::string const& name, FileSystem const* files);

    // Identity and the hosted effect

    virtual VtoPlugin* clone();
    virtual VtoPlugin* clonePlugin (VtoPlugin* /*member*/) { return nullptr; } // for containers
    virtual VtoPlugin* addEffect (std::string const& type, std::string const& uid);
    virtual void removeEffect (VtoPlugin* member); // takes it out, does not destroy it
    void setFeedbackPlugin (VtoPlugin* effect);    // owns it, destroys the one before

    /** Makes a copied state this plug-in's own, and gives the plug-ins inside it uids apart from their originals. */
    void updateUids (picojson::value& state, std::string const& prefix = {});

    /** False when the uid is taken. */
    bool changeUid (std::string const& newUid);

    // Voices

    Ostrak::IVoice* startVoice (uint8_t key, int8_t velocity, uint8_t channel, Ostrak::IVoice* parent) override;
    void enterVoices() override { voices.enter(); }
    void leaveVoices() override { voices.leave(); }
    void noteOn (uint8_t channel, uint8_t key, uint8_t velocity) override;
    void noteOff (uint8_t channel, uint8_t key, uint8_t velocity) override;
    void allNotesOff (int channel) override;
    void pitchBend (uint8_t channel, float value) override;
    void sustainPedal (uint8_t channel, bool down) override;
    virtual void killAllVoices (bool markOnly);
    virtual void rebuildVoices (bool notify, bool startGlobal);
    virtual void voicesRebuilt() {}
    virtual void startGlobalVoice();
    void recreateVoiceManager();
    void rebuildRootVoices();
    void clearAllVoices();
    int getPolyphony() const { return project().maxPolyphony; }
    int64_t getMaxVoices() const { return (int64_t) project().maxPolyphony * project().voiceManagerPolyphonyScaling; }

    /** call (VtoVoice&) for every voice, playing or not. Off the rendering thread only under a RenderHold. */
    template <class F>
    void forEachVoice (F call);

    /** The same for the playing ones, oldest first. */
    template <class F>
    void forEachActiveVoice (F call);

    // Rendering

    bool processRange (float** in, float** out, int offset, int frames) override;
    bool processReplacingRange (float** in, float** out, int offset, int frames) override;
    void processControlTick() override;
    virtual void prepareBus (int /*frames*/) {}

    /** The frame that a voice renders next, counted since the instrument was made. Rendering thread. */
    int64_t getFrame() const;

    /** The host's time at that frame. What getHostTime answers is as old as the host's block. */
    std::optional<VstTimeInfo> getPresentHostTime() const;

    /** Whole control ticks, truncated. */
    int ticksIn (float seconds);
    float cyclesPerTick (float hz);

    /** From any thread, without allocating. The call is dropped when the plug-in is gone by then. */
    void callOnUiThread (void (*call) (VtoPlugin& plugin));

    // Laws

    VtoProject const& project() const { return instrument->project; }

    /** The layer's; outside a layer the instrument's. */
    NoteCounts const& getNoteCounts() const;

    TempoSyncDivisionsManager const& getTempoDivisions() const;

    /** Starts as a copy of the project's list; the edit runs only when it is made. */
    TempoSyncDivisionsManager* useOwnTempoDivisions (std::function<void (TempoSyncDivisionsManager&)> const& edit = {});

    float getTempoSyncedHz (float v);
    float getTempoSyncedSeconds (float v);
    float getTempoSyncedBeats (float v);
    std::string getTempoDivisionText (float v);
    float tempoDivisionTextToValue (std::string const& text);
    void computePanGains (float& left, float& right, float pan) const;
    void computeLinearPanGains (float& left, float& right, float pan) const;
    std::string getNoteName (uint8_t key) const;

    Guarded<Ostrak::IVoiceManager> voices; // none before the first rebuild
    ModulationProcessor processor { *this, 1 };
    Bypass bypassed;
    std::atomic<bool> voicesWereLinked { false }; // until a link has ended at one, ticks need not look for any
    std::atomic<uint8_t> processingLevel { 255 }; // 0: a voice for each note, else one global voice
    bool tempoSyncOn = false, wantsMidi = false, wantsTransport = false, sealed = false;
    VtoInstrument* instrument;
    VtoLayer* layer = nullptr;
    VtoPlugin *parentPlugin = nullptr, *feedbackPlugin = nullptr;

protected:
    /** Takes over what is wanted of the bypass; runs around every tick, and before an effect is heard. Under a
       RenderHold it may do so at once, without a fade. */
    void followBypass (bool atOnce = false);

    /** The voices have stopped running, or start again. */
    virtual void bypassChanged (bool complete);

    /** The frames that a bypass takes to come into force. */
    virtual int getBypassFade() { return 0; }

    /** Hands what was set since the last control tick to the voices. */
    void dispatchParameterChanges();

    /** Ends that, if there was anything. */
    virtual void parametersTaken() {}

    /** The voices' part of the control tick. */
    virtual void tickVoices();

    /** Lines up a list that was saved with `had` common parameters from `first` on with the `has` of today. */
    static void insertDefaults (picojson::array& values, int64_t first, int64_t had, int64_t has);

    VtoPluginInfo const& info;
    Settings* settingsObject = nullptr;
    std::unique_ptr<TempoSyncDivisionsManager> ownTempoDivisions;
    std::array<std::atomic<float>, 128> displayValues {};
    std::string stash;
    int currentPreset = -1;

private:
    friend class ModulationProcessor;

    Parameter const* findRow (int index) const;
    void redrawCurve();
    void deriveUidFromOwner();
    void showUnmodulatedValues();
    void readSettings (picojson::value const& stored);
    void readFeedbackPlugin (picojson::value const& state);
    void restartFeedbackVoices();
    std::unique_ptr<Ostrak::IVoiceManager> createPreparedVoices();
};

/** The state of one note in one plug-in, or of the whole signal in a global one.

    It has its own copy of the parameters: paramValue (i) includes modulation, the plug-in's getParameter (i) does not.
    It has a value for every row that the plug-in had when it was made, so a base may read its own from values.
    Starting it announces every parameter to handleParameterChange, in order, then those that are modulated once more,
    and ends in clearState.
*/
class VtoPlugin::VtoVoice : public Ostrak::IVoiceWithFadeout, public Ostrak::ModulationTarget
{
public:
    /** In semitones. */
    struct PitchOffsets
    {
        float transpose = 0, fineTune = 0, shift = 0;
    };

    explicit VtoVoice (VtoPlugin* plugin);

    VtoPlugin* getPlugin() const { return static_cast<VtoPlugin*> (plugin); }
    int getNumOutputChannels() override { return plugin->getNumOutputs(); }
    void controlTick() override; // an override calls it at every tick: the links have been gathered for it
    void applyModulation() override { modulate (*this); }
    void start() override;
    void suspend() override { clear(); }
    void detachFromParent() override;
    void childDestroyed (IVoice* child) override { childDetached (child); }
    void childDetached (IVoice* child) override;
    void addLink (Ostrak::ModulationLink* link) override;
    void setTargetValue (int index, float value) final;
    float getTargetBaseValue (int index) final { return getPlugin()->getParameter (index); }

    /** Makes the buffers for the present sample rate and settings: the only place where a voice allocates. Never runs
        on the rendering thread. */
    virtual void prepare() {}

    /** Takes times from settings and rate, settles what glides, silences the rest. The last step of every start, rate
        change, program and suspension. */
    virtual void clearState() {}

    /** The same, and from now on nothing has been heard of it. */
    void clear();
    bool hasSounded() const { return firstFrame != getPlugin()->getFrame(); }

    /** While that is so, what has been set holds at once: there is neither a value to glide from nor a sound to cut. */
    void takeNews();
    virtual void settle() { clearState(); }

    virtual void settingsApplied() {}
    virtual void programStateApplied() { clear(); }
    virtual void setSampleRate (float rate);

    /** The last step of every start, once the links are tied. What the start has settled on the bare knobs settles
        where their modulation stands, so a type needs no more than its clearState. */
    virtual void finishStart();

    virtual void bypassChanged (bool complete);
    virtual void tempoChanged (float /*bpm*/) {} // at every tick while synced, changed or not
    virtual void tempoSyncChanged (bool /*on*/) {}
    virtual void pitchBendChanged (float /*semitones*/) {}
    virtual void renderBypassed (float** /*in*/, int /*offset*/, int /*frames*/) {}

    /** After an effect's bypass has faded it out, so that it does not come back with old sound. */
    virtual void forgetSound();
    virtual VtoVoice* findVoiceOfPlugin (uint64_t serial);

    /** What a parent voice adds to the oscillators under it. */
    PitchOffsets getPitchOffsets() const { return pitchOffsets; }
    void setPitchOffsets (PitchOffsets const& offsets) { pitchOffsets = offsets; }

    Ostrak::TuningScale const& getTuningScale() const
    {
        auto const* instrument = getPlugin()->instrument;
        return instrument->tuning;
    }

    /** An effect's process, as far as its bypass lets it be heard. It takes the place of that share of its input which
        would pass otherwise. False: it is off and has written nothing. */
    bool play (float** in, float** out, int frames, float passing = 1);

    /** Lets go of the old one first. */
    void startFeedbackVoice();

    /** Sends one frame through the hosted effect, if there is one and it is not bypassed. */
    void processFeedback (Stereo& frame, int position);

    VtoVoice* feedbackVoice = nullptr;
    inline static thread_local int pieceFrame = 0; // where in the piece a call for a single frame stands

private:
    void announceParameters (bool starts);
    bool crossfade (float** in, float** out, int frames, float passing);
    void releaseFeedbackVoice();
    bool isNewest() const;

    PitchOffsets pitchOffsets;
    int64_t firstFrame = 0;
    bool hasNews = false; // since then
};

// The ticks of the voices' bases stand in their headers: VoiceManager compiles them into its loop.

inline void VtoPlugin::VtoVoice::controlTick()
{
    VtoVoice::applyModulation();

    if (feedbackVoice != nullptr)
        feedbackVoice->controlTick();
}

inline void VtoPlugin::VtoVoice::setTargetValue (int index, float value)
{
    if ((size_t) index >= values.size() || values[(size_t) index] == value)
        return;

    values[(size_t) index] = value;
    hasNews = true;
    handleParameterChange (index, value);

    if (__builtin_expect (isNewest(), false))
        getPlugin()->setDisplayedParameterValue (index, value);
}

inline bool VtoPlugin::VtoVoice::play (float** in, float** out, int frames, float passing)
{
    auto& effect = *getPlugin();

    if (! effect.bypassed.isAsWanted())
        return crossfade (in, out, frames, passing);

    if (effect.bypassed.isOver())
        process (in, out, 0, frames);
    else if (effect.processesWhenBypassed())
        renderBypassed (in, 0, frames);

    return effect.bypassed.isOver();
}

inline bool VtoPlugin::VtoVoice::isNewest() const
{
    auto const* newest = manager != nullptr ? manager->getLastActiveVoice() : nullptr;
    return newest == this || newest == nullptr;
}

template <class F>
void VtoPlugin::forEachVoice (F call)
{
    if (auto manager = voices.read())
        manager->forEachVoice ([&] (Ostrak::IVoice* voice) { call (*static_cast<VtoVoice*> (voice)); });
}

template <class F>
void VtoPlugin::forEachActiveVoice (F call)
{
    if (auto manager = voices.read())
        for (size_t i = 0; auto* voice = manager->getActiveVoice (i); ++i)
            call (*static_cast<VtoVoice*> (voice));
}

struct PluginDestroyer
{
    void operator() (VtoPlugin* plugin) const { plugin->destroy(); }
};

/** A plug-in that stands in no rack. */
template <class Kind>
using OwnedPlugin = std::unique_ptr<Kind, PluginDestroyer>;

/** All the voices that the plug-in will ever play at its present processing level. */
template <class Voice, class Plugin>
Ostrak::IVoiceManager* makeVoices (Plugin* plugin)
{
    auto const count = plugin->processingLevel == 0 ? std::max<int64_t> (plugin->getMaxVoices(), 0) : 1;
    return new Ostrak::VoiceManager<Voice> (plugin->getNumOutputs(), (size_t) count, plugin);
}

} // namespace Vto
