// The layer's parameters, members and state. What it does on the rendering thread is in LayerProcessing.cpp.

#include "engine/instrument/Layer.h"

#include "engine/instrument/Instrument.h"

#include <utility>

namespace Vto
{
namespace
{
using Ostrak::getMember;
using Ostrak::getMemberOr;

constexpr size_t numLayerParameters = Layer::exclusiveZone + 1;

int zoneAt (float v, LayerSettings const& settings)
{
    return choose (v, (int) std::clamp<int64_t> (settings.maxExclusiveZones, 0, 1 << 24));
}

/** Older patches keep a list for each processing level. */
void appendAtLevel (picojson::array& states, picojson::value const& list, int64_t level)
{
    auto const& elements = list.is<picojson::object>() ? getMember (list, "a") : list;

    for (auto const& element : Ostrak::getElements (elements))
        Ostrak::makeObject (states.emplace_back (element))["processingLevel"] = picojson::value (level);
}

picojson::value joinLists (picojson::value const& in, std::string const& perVoiceKey, std::string const& globalKey)
{
    picojson::array states;
    appendAtLevel (states, getMember (in, perVoiceKey), 0);
    appendAtLevel (states, getMember (in, globalKey), 1);
    return picojson::value (std::move (states));
}
} // namespace

template <>
Layer* Rack<Layer>::createPlugin (std::string const&, std::string const& uid)
{
    auto* layer = new Layer (instrument, uid);
    layer->start();
    layer->setInstrument (instrument);
    return layer;
}

Layer::Layer (VtoInstrument* instrument, std::string const& uid)
    : VtoLayer (instrument, uid), oscs (instrument), effects (instrument), modulators (instrument),
      midiPlayers (instrument), owner (dynamic_cast<Instrument*> (instrument))
{
    parameters[fadeIn].name = "Fadein";
    parameters[fadeIn].text = [] (float v) { return Ostrak::formatTime (fadeInSeconds (v)); };
    addParameter (level, "Level", 1);
    addParameter (pan, "Pan", 0.5f, Ostrak::formatBalance).bipolar = true;
    addParameter (solo, "Solo");
    addParameter (polyphony, "Unused", 0.5f); // the polyphony, where the settings say so

    while (parameters.size() < exclusiveZone)
        addParameter (getNumParameters(), "Unused");

    addParameter (exclusiveZone, "Exclusive Zone", 0,
                  [this] (float v)
                  { return zoneAt (v, settings) == 0 ? "None" : std::to_string (zoneAt (v, settings)); });

    processor.setNumValues (numLayerParameters); // all of them are modulated once for the layer
    createPitchControls ({});
}

void Layer::createPitchControls (picojson::value const& state)
{
    pitchControls = new PitchControls (*this);

    if (isStarted())
        pitchControls->start();

    if (state.is<picojson::object>())
        pitchControls->setState (state);

    pitchControls->setLayer (this);
}

// Members

VtoPlugin* Layer::addEffect (std::string const& type, std::string const& uid) { return addTo (effects, type, uid); }

void Layer::memberAdded (VtoPlugin& member)
{
    member.setLayer (this);
    member.rebuildVoices (true, true);
    forEachVoice ([] (VtoVoice& voice) { voice.prepare(); });

    if (auto* player = dynamic_cast<VtoMidiPlayer*> (&member))
        midiPlayers.memberJoined (*player);

    auto const all = modulators.members();

    if (std::find (all.begin(), all.end(), mainEnvelope.load()) == all.end()) // the new member may have replaced it
        mainEnvelope = nullptr;

    if (auto* modulator = dynamic_cast<VtoModulator*> (&member))
        if (mainEnvelope == nullptr && modulator->canBeMainEnvelope())
            setMainEnvelope (modulator);
}

void Layer::removeEffect (VtoPlugin* member)
{
    RenderHold const hold (instrument);

    if (member == mainEnvelope)
        mainEnvelope = nullptr;

    if (member == pitchControls)
        pitchControls = nullptr;
    else if (detachMember (member->getUid(), effects, modulators, midiPlayers, oscs) == nullptr)
        return;

    member->killAllVoices (false);
}

VtoPlugin* Layer::clonePlugin (VtoPlugin* member)
{
    RenderHold const hold (instrument);
    auto* copy = member != pitchControls ? addSibling (*this, member, oscs, effects, modulators, midiPlayers) : nullptr;

    if (copy != nullptr)
    {
        copy->setState (stateForCopy (*member, *copy));
        copy->setSealed (false);
        finishEdit (*copy);
    }

    return copy;
}

void Layer::removeAllPlugins()
{
    RenderHold const hold (instrument);
    announceRemovalOfMembers (*this);
    destroyMembers();
}

void Layer::destroyMembers()
{
    killNotes();
    mainEnvelope = nullptr;
    oscs.clear();
    effects.clear();
    modulators.clear();
    midiPlayers.clear();

    if (auto* controls = std::exchange (pitchControls, nullptr))
        controls->destroy();
}

// Life

void Layer::start()
{
    forgetKeys();
    notes = {};
    residual = {};
    VtoLayer::start();
    forEachPlugin ([] (VtoPlugin& member) { member.start(); });
    applySettings();
}

void Layer::stop()
{
    forEachPlugin ([] (VtoPlugin& member) { member.stop(); });
    VtoLayer::stop();
}

void Layer::suspend()
{
    declick = {}; // what comes next does not go on from the last sample
    VtoLayer::suspend();
    forEachPlugin ([] (VtoPlugin& member) { member.suspend(); });
}

void Layer::resume()
{
    VtoLayer::resume();
    forEachPlugin ([] (VtoPlugin& member) { member.resume(); });
}

void Layer::dispose()
{
    RenderHold const hold (instrument);
    destroyMembers();

    if (owner != nullptr)
        owner->layerSoloChanged (this, false);

    VtoLayer::dispose();
}

void Layer::setSampleRate (float rate)
{
    forgetKeys();
    residual = {};
    resetGains();
    VtoLayer::setSampleRate (rate);
}

void Layer::setSealed (bool on)
{
    VtoLayer::setSealed (on);
    auto seal = [on] (VtoPlugin& member) { member.setSealed (on); };
    forEachMember (seal, midiPlayers, oscs, effects);

    for (auto* modulator : modulators.members())
        modulator->setSealed (on && modulator->processingLevel != 0);
}

void Layer::finishLoading (int pass)
{
    VtoLayer::finishLoading (pass);
    auto finish = [pass] (VtoPlugin& member) { member.finishLoading (pass); };
    forEachMember (finish, midiPlayers, oscs, effects, modulators);

    if (pitchControls != nullptr && pass != 0) // its voices were built with the layer's
        pitchControls->finishLoading (pass);
}

Ostrak::IVoiceManager* Layer::createVoiceManager()
{
    auto* manager = new LayerVoiceManager (this, (size_t) std::max<int64_t> (getMaxVoices(), 0));
    applyVoiceMode (*manager);
    return manager;
}

void Layer::killAllVoices (bool markOnly)
{
    forEachPlugin ([markOnly] (VtoPlugin& member) { member.killAllVoices (markOnly); });
    VtoLayer::killAllVoices (markOnly);
}

void Layer::rebuildVoices (bool notify, bool startGlobal)
{
    VtoLayer::rebuildVoices (notify, startGlobal);

    if (pitchControls != nullptr)
        pitchControls->rebuildVoices (notify, startGlobal);
}

void Layer::voicesRebuilt()
{
    forEachPlugin ([] (VtoPlugin& member) { member.voicesRebuilt(); });
}

// Parameters and settings. Where a parameter stands in for a setting, the setting is left alone and the parameter is
// asked, so that the rendering thread never writes what the UI thread saves.

int64_t Layer::getVoiceLimit()
{
    return settings.useParametersForPolyAndTrueLegato ? choose (getParameter (polyphony), getPolyphony()) + 1
                                                      : settings.polyphony;
}

bool Layer::isTrueLegato()
{
    return settings.useParametersForPolyAndTrueLegato ? getParameter (trueLegato) > 0.5f : settings.trueLegato;
}

uint32_t Layer::getExclusiveZone()
{
    return (uint32_t) (settings.useParameterForExclusiveZone ? zoneAt (getParameter (exclusiveZone), settings)
                                                             : settings.exclusiveZone);
}

void Layer::applyVoiceMode (LayerVoiceManager& manager)
{
    auto const limit = getVoiceLimit();
    monophonic = limit == 1;
    manager.setMode ((size_t) limit, settings.monoBehavior, isTrueLegato());
}

void Layer::polyphonyChanged()
{
    withVoices ([this] (LayerVoiceManager& manager) { applyVoiceMode (manager); });

    if (monophonic)
        fadeOutAllVoices();
    callOnUiThread ([] (VtoPlugin& layer) { layer.hub()->layerPolyphonyChanged.fire (static_cast<Layer*> (&layer)); });
}

void Layer::setParameter (int index, float value)
{
    bool const wasSolo = isSolo();
    VtoLayer::setParameter (index, value);

    if (index == solo && isSolo() != wasSolo)
    {
        fullTickPending = true;

        if (owner != nullptr)
            owner->layerSoloChanged (this, ! wasSolo);
    }
}

void Layer::parameterChanged (int index, float value)
{
    VtoLayer::parameterChanged (index, value);

    if (settings.useParametersForPolyAndTrueLegato && index == polyphony)
        polyphonyChanged();
    else if (settings.useParametersForPolyAndTrueLegato && index == trueLegato)
        withVoices ([this] (LayerVoiceManager& manager) { applyVoiceMode (manager); });

    if (! processor.isModulated (index))
        processor.setTargetValue (index, value);
}

void Layer::applySettings()
{
    RenderHold const hold (instrument);
    meter.setRange (settings.dbMin, settings.dbMax);
    meter.setLogarithmic (settings.dbMode);

    if (settings.useParametersForPolyAndTrueLegato)
    {
        float const highest = (float) getPolyphony() - 1;
        parameterValues[polyphony] =
            highest > 0 ? std::clamp (((float) settings.polyphony - 1) / highest, 0.0f, 1.0f) : 0;
        parameterValues[trueLegato] = settings.trueLegato ? 1.0f : 0.0f;

        // This is applied here and now; heard again at the next tick it would cut the first note of a mono layer.
        changedParameters[0] &= ~(uint64_t (1) << polyphony);
    }

    polyphonyChanged();

    for (int i = 0; i < (int) numLayerParameters; ++i)
        if (! processor.isModulated (i))
            processor.setTargetValue (i, getParameter (i));

    resetGains();

    if (pitchControls != nullptr)
        pitchControls->takeRanges();
}

// State

void Layer::getProgramState (picojson::value& out, bool full)
{
    auto& state = Ostrak::makeObject (out);

    if (! clonedFrom.empty()) // a clone is made again from its source
    {
        state["clonedFrom"] = picojson::value (clonedFrom);
        state["cloneIndex"] = picojson::value (cloneIndex);
        return;
    }

    VtoLayer::getProgramState (out, full);

    auto& saved = Ostrak::makeObject (state["pluginSettings"]);
    saved["polyphony"] = picojson::value (getVoiceLimit());
    saved["trueLegato"] = picojson::value (isTrueLegato());
    saved["exclusiveZone"] = picojson::value ((int64_t) getExclusiveZone());

    if (settings.useParametersForPolyAndTrueLegato)
        saved["polyphonyLinux"] =
            picojson::value ((int64_t) choose (getParameter (polyphony), project().maxLinuxPolyphony) + 1);

    if (settings.numClones != 0) // the rack makes the clones again by it
        state["numClones"] = picojson::value (settings.numClones);

    oscs.getState (state["oscs"]);
    midiPlayers.getState (state["midiPlayers"]);
    effects.getState (state["fxs"]);
    modulators.getState (state["mods"]);
    state["mainEnv"] = picojson::value (mainEnvelope != nullptr ? mainEnvelope.load()->getUid() : std::string());
    state["isOff"] = picojson::value (isOff.load());

    if (pitchControls != nullptr)
        pitchControls->getState (state["oscGlobalParameters"] = picojson::value (picojson::object()));
}

bool Layer::setProgramState (picojson::value const& in, bool full)
{
    if (! in.is<picojson::object>())
        return false;

    if (in.contains ("clonedFrom"))
        return true;

    RenderHold const hold (instrument);
    forgetKeys();

    if (full)
        return readState (in, true);

    // Clones are made with the patch, not with a program, so the number that is saved stays that of the patch.
    auto program = in;
    updateUids (program);
    Ostrak::makeObject (program)["numClone"] = picojson::value (settings.numClones);

    bool const accepted = readState (program, false);
    finishEdit (*this);
    midiPlayers.repeatPedals (*this);
    return accepted;
}

bool Layer::readState (picojson::value const& in, bool full)
{
    if (! VtoLayer::setProgramState (in, full))
        return false;

    // A full state brings the same uids back, so what refers to them may stay.
    if (full)
        destroyMembers();
    else
        removeAllPlugins();

    clonedFrom = getMemberOr<std::string> (in, "clonedFrom_", {});
    cloneIndex = getMemberOr<int64_t> (in, "cloneIndex_", 0);
    settings.numClones =
        clonedFrom.empty() ? getMemberOr (in, "numClone", getMemberOr (in, "numClones", settings.numClones)) : 0;
    settings.exclusiveZone = (uint32_t) getMemberOr (in, "exclusiveZone", settings.exclusiveZone);
    isOff = getMemberOr (in, "isOff", false);

    readMembers (in);
    applySettings();
    return true;
}

void Layer::readMembers (picojson::value const& in)
{
    createPitchControls (getMember (in, "oscGlobalParameters"));
    midiPlayers.setState (getMember (in, "midiPlayers"));
    oscs.setState (getMember (in, "oscs"));
    effects.setState (in.contains ("filt") ? joinLists (in, "filt", "fxs") : getMember (in, "fxs"));
    modulators.setState (in.contains ("gmod") ? joinLists (in, "mods", "gmod") : getMember (in, "mods"));

    auto adopt = [this] (VtoPlugin& member) { member.setLayer (this); };
    forEachMember (adopt, midiPlayers, oscs, effects, modulators);

    for (auto* oscillator : oscs.members())
        oscillator->setProcessingLevel (0);

    auto const envelopeUid = getMemberOr<std::string> (in, "mainEnv", {});

    for (auto* modulator : modulators.members())
        if (modulator->processingLevel == 0 && modulator->getUid() == envelopeUid)
            mainEnvelope = modulator;
}
} // namespace Vto
