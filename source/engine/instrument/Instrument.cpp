// The instrument's members, life, parameters and settings, and its answers to the hub.

#include "engine/instrument/Instrument.h"

#include "engine/framework/Alerts.h"

#include <chrono>

namespace Vto
{
namespace
{
struct OwnParameter
{
    char const* name;
    float defaultValue;
};

constexpr OwnParameter ownParameters[] { { "Level", 0.5f }, { "Pan", 0.5f }, { "Transpose", 0.5f }, { "Unused", 0 },
                                         { "Unused", 0 },   { "Unused", 0 }, { "Wet", 1 } };

bool isOwnParameter (int index) { return index >= 0 && index < (int) std::size (ownParameters); }

int transpositionAt (float v) { return choose (v, 25) - 12; }

/** A patch may hold many plug-ins that are too new, so the alerts keep their distance. */
void warnOfNewerPanel (std::string const& typeName)
{
    using Clock = std::chrono::steady_clock;
    static std::atomic<Clock::time_point> last { Clock::now() };

    if (Clock::now() - last.load() <= std::chrono::seconds (2))
        return;

    last = Clock::now();
    Ostrak::showAlert ("Warning", "This preset requires an update to the " + typeName + " panel", 1);
}
} // namespace

Instrument::Options::Options (Ostrak::PluginDescription const& description)
    : isSynth (description.isSynth()),
      copyInputsFirst (description.getBool ("copyInputsToOutputsBeforeProcessing", false)),
      exclusiveSolo (description.getBool ("exclusiveLayerSolo", true)),
      tickBypassedLayers (! description.getBool ("dontProcessModsOnBypassedLayers", false)),
      tickIdleLayers (! description.getBool ("dontProcessModsOnIdleLayers", false)),
      renderBypassedLayers (! description.getBool ("dontRenderBypassedLayers", true)),
      renderIdleLayers (! description.getBool ("dontRenderIdleLayers", true))
{
}

Instrument::Instrument (VtoProject const& project, HostParameters* parameters)
    : VtoInstrument (project), InternalPlugin (project.events, &plugins, "@VtInstrument"), parameters (parameters),
      options (project.description)
{
    output.wetIsAdded = project.description.getBool ("dryWetIsMixLevel", false);

    busCallbacks.add (events->pluginAdded, [this] (VtoPlugin* plugin) { listBus (plugin, true); });
    busCallbacks.add (events->pluginDisposed, [this] (VtoPlugin* plugin) { listBus (plugin, false); });
}

Instrument::~Instrument() { clear (false); }

// Members

Layer* Instrument::addLayer()
{
    auto* layer = layers.createPlugin ({}, {});
    layer->rebuildVoices (false, false);
    layers.addPlugin (layer);

    for (auto* modulator : modulators.members())
        if (runsPerVoice (*modulator)) // and needs voices for the notes of one more layer
            modulator->recreateVoiceManager();

    return layer;
}

void Instrument::memberAdded (VtoPlugin& member)
{
    member.setProcessingLevel (1);
    member.setInstrument (this);
    member.rebuildVoices (true, true);

    if (auto* player = dynamic_cast<VtoMidiPlayer*> (&member))
        midiPlayers.memberJoined (*player);

    for (auto* layer : layers.members())
        layer->forEachVoice ([] (VtoPlugin::VtoVoice& voice) { voice.prepare(); });

    notifyChanged (false);
}

VtoPlugin* Instrument::clonePlugin (VtoPlugin* source)
{
    RenderHold const hold (this);
    bool const isLayer = dynamic_cast<Layer*> (source) != nullptr;
    auto* copy = isLayer ? addLayer() : addSibling (*this, source, effects, modulators, midiPlayers, utilities);

    if (copy == nullptr)
        return nullptr;

    // A modulator's polarity, output names and source are part of its state, not of its program.
    if (auto const state = stateForCopy (*source, *copy); dynamic_cast<VtoModulator*> (copy) != nullptr)
        copy->setState (state);
    else
        copy->setProgramState (state, false);

    copy->setSealed (false);

    if (isLayer) // which has seen to its voices itself
        static_cast<Layer*> (source)->midiPlayers.repeatPedals (*copy);
    else
        finishEdit (*copy);

    notifyChanged (true);
    return copy;
}

void Instrument::deletePlugin (std::string const& uid)
{
    RenderHold const hold (this);
    removePlugin (uid); // only the primary instrument would hear of it through the hub
    VtoInstrument::deletePlugin (uid);
}

void Instrument::removePlugin (std::string const& uid)
{
    auto* member = findPlugin (uid);

    if (member == nullptr || member->layer != nullptr || member->parentPlugin != nullptr)
        return;

    RenderHold const hold (this);

    if (auto* layer = layers.detachPlugin (uid))
    {
        layerSoloChanged (layer, false);
        layer->removeAllPlugins();
    }
    else if (detachMember (uid, effects, modulators, midiPlayers, utilities) == nullptr)
    {
        return;
    }

    member->killAllVoices (false);
    notifyChanged (false);
}

void Instrument::clear (bool notify)
{
    {
        RenderHold const hold (this);
        killAllVoices();
        utilities.clear();
        modulators.clear();
        layers.clear();
        effects.clear();
        midiPlayers.clear();
    }

    if (notify)
        notifyChanged (false);
}

void Instrument::killAllVoices()
{
    RenderHold const hold (this);
    forEachPlugin ([] (VtoPlugin& member) { member.killAllVoices (false); });

    if (auto* keyboard = dynamic_cast<Ostrak::KeyboardStateManager*> (this))
        keyboard->clearKeys();
}

void Instrument::listBus (VtoPlugin* plugin, bool present)
{
    if (plugin->instrument != this || ! plugin->getPluginInfo().has (TypeFlag::bus))
        return;

    RenderHold const hold (this);
    busPlugins.erase (std::remove (busPlugins.begin(), busPlugins.end(), plugin), busPlugins.end());

    if (present)
        busPlugins.push_back (plugin);
}

void Instrument::layerSoloChanged (Layer* layer, bool soloed)
{
    if (! soloed)
        soloedLayer.compare_exchange_strong (layer, nullptr);
    else if (options.exclusiveSolo)
        if (auto* before = soloedLayer.exchange (layer); before != nullptr && before != layer)
            before->setParameter (Layer::solo, 0);

    countSoloedLayers();
}

void Instrument::countSoloedLayers()
{
    auto const all = layers.members();
    numSoloed = (int) std::count_if (all.begin(), all.end(), [] (Layer* layer) { return layer->isSolo(); });
}

void Instrument::releaseZoneLayers (Layer* layer)
{
    for (auto* other : layers.members())
        if (other != layer && other->getExclusiveZone() == layer->getExclusiveZone())
            other->fadeOutAllVoices();
}

// Life

void Instrument::start()
{
    RenderHold const hold (this);
    expansion = project.getMainExpansion();
    InternalPlugin::start();
    forEachPlugin ([] (VtoPlugin& member) { member.start(); });
    scratch.setBlockSize (getControlRate());
    noteGains.resize ((size_t) getControlRate());
    layerOutput.setBlockSize (getControlRate());
    output.start (getSampleRate());
}

void Instrument::stop()
{
    if (! isStarted())
        return;

    RenderHold const hold (this);
    InternalPlugin::stop();
    forEachPlugin ([] (VtoPlugin& member) { member.stop(); });
}

void Instrument::suspend()
{
    RenderHold const hold (this);
    letGoOfNotes();
    output.start (getSampleRate()); // what comes next does not go on from the last sample
    forEachPlugin ([] (VtoPlugin& member) { member.suspend(); });
}

// Keys and pedals may go up while nothing is heard of them.
void Instrument::letGoOfNotes()
{
    constexpr uint8_t pedal = 64, allNotesOff = 123;

    for (VstMidiEvent release; keysDown.take (release);)
        processMidiEvent (release.midiData);

    for (uint8_t channel = 0; channel < 16; ++channel)
    {
        for (uint8_t const controller : { pedal, allNotesOff })
        {
            uint8_t bytes[] { (uint8_t) (0xb0 | channel), controller, 0 };
            processMidiEvent (bytes);
        }
    }

    for (auto* layer : layers.members())
        layer->skip();
}

void Instrument::resume()
{
    RenderHold const hold (this);
    restartControlTicks();
    forEachPlugin ([] (VtoPlugin& member) { member.resume(); });
}

void Instrument::dispose()
{
    clear (false);
    InternalPlugin::dispose();
}

void Instrument::setSampleRate (float rate)
{
    if (rate == sampleRate)
        return;

    RenderHold const hold (this);
    sampleRate = rate;
    output.settle (rate);
    forEachRegisteredPlugin ([rate] (VtoPlugin& plugin) { plugin.setSampleRate (rate); });
}

// Parameters

std::string Instrument::getParameterName (int index)
{
    if (index == wet && options.isSynth)
        return "Unused";

    return isOwnParameter (index) ? ownParameters[index].name : "";
}

float Instrument::getParameterDefault (int index)
{
    return isOwnParameter (index) ? ownParameters[index].defaultValue : 0;
}

bool Instrument::isParameterBipolar (int index) { return index == pan || index == transposition; }

std::string Instrument::getParameterDisplay (int index, float value)
{
    switch (index)
    {
        case level: return gainToDecibelText (value * project.instrumentOutputGain);
        case pan: return Ostrak::formatBalance (value);
        case transposition: return std::to_string (transpositionAt (value));
        default: return InternalPlugin::getParameterDisplay (index, value);
    }
}

float Instrument::getNormalizedParameterValue (int index, float shown)
{
    if (index != level)
        return InternalPlugin::getNormalizedParameterValue (index, shown);

    return PowerLaw { 0, project.instrumentOutputGain }.valueOf (decibelsToRatio (shown));
}

void Instrument::parameterChanged (int index, float value)
{
    if (index == level)
        output.level = value * project.instrumentOutputGain;
    else if (index == pan)
        output.setPan (value);
    else if (index == transposition)
        transpose = (float) transpositionAt (value);
    else if (index == wet && ! options.isSynth)
        output.wet.setTarget (value);
}

// Settings of the installation

void Instrument::readPitchAndTuningSettings()
{
    const Ostrak::JsonObject none;
    Ostrak::JsonObject const* stored = project.getConfiguration();
    auto const& settings = stored != nullptr ? *stored : none;

    Ostrak::TuningScale scale;

    if (auto const path = settings.getString ("tuningScale"); ! path.empty())
        scale.loadScalaFile (path);

    scale.setBaseNote (settings.getInt ("tuningBaseNote", 69));
    scale.setBaseFrequency (settings.getFloat ("tuningBaseFrequency", 440));

    RenderHold const hold (this);
    tuning = std::move (scale);
    tuningLocked = settings.getBool ("tuningLocked", false);
    masterFineTune = settings.getFloat ("masterFineTune", 0);
    bendLocked = settings.getBool ("bendLocked", false);
    bendUp = settings.getInt ("bendUp", 3);
    bendDown = settings.getInt ("bendDown", 3);
    bendSteps = std::max (settings.getInt ("bendSteps", 64), 0);
}

void Instrument::storeSetting (std::string const& key, int value)
{
    if (auto* configuration = project.getConfiguration())
        configuration->setInt (key, value);
}

void Instrument::setBendUp (int semitones) { storeSetting ("bendUp", bendUp = semitones); }

void Instrument::setBendDown (int semitones) { storeSetting ("bendDown", bendDown = semitones); }

void Instrument::setBendLocked (bool locked)
{
    bendLocked = locked;

    if (auto* configuration = project.getConfiguration())
        configuration->setBool ("bendLocked", locked);
}

// The primary instrument

void Instrument::makePrimary (bool on)
{
    clearCallbacks();

    if (on)
    {
        answerRequests();
        primary = true;
        events->becamePrimary.fire (this);
    }
    else
    {
        RenderHold const hold (this);
        output.startFadeOut ((int) getSampleRate()); // a second
        primary = false;
    }
}

void Instrument::answerRequests()
{
    add (events->primaryQuery, [this] (VtoInstrument*& answer) { answer = this; });
    add (events->panelUpdateRequired, warnOfNewerPanel);
    add (events->removePluginRequested, [this] (Uid uid) { deletePlugin (uid); });
    add (events->pluginRemoved, [this] (Uid uid) { removePlugin (uid); });
    add (events->savePresetRequested, [this] (std::string const& name) { saveInternalPreset (name); });

    add (events->setParameterRequested,
         [this] (Uid uid, int index, float value)
         {
             if (auto* plugin = findPlugin (uid))
                 plugin->setParameter (index, value);
         });

    add (events->newModulationLinkRequested,
         [] (VtoModulator* modulator, VtoPlugin* target, int parameter, int modulatorOutput)
         {
             if (modulator != nullptr)
                 modulator->addModulationLink (target, parameter, modulatorOutput);
         });

    add (events->addModulationLinkRequested,
         [this] (Ostrak::ModulationLinkModel* link)
         {
             if (auto* modulator = dynamic_cast<VtoModulator*> (findPlugin (link->sourceUid)))
                 modulator->addModulationLink (*link);
         });

    add (events->removeModulationLinkRequested,
         [] (VtoModulator* modulator, uint64_t index)
         {
             if (modulator != nullptr)
                 modulator->removeModulationLink (index);
         });
}
} // namespace Vto
