// The group as a container: it passes on to its members whatever reaches it. Its sound is in EffectGroupVoice.cpp.

#include "engine/effects/routing/EffectGroup.h"

namespace Vto
{
ParallelEffectChain::GroupSettings::GroupSettings()
{
    add ("presetsFolder", presetsFolder);
    add ("preserveDryWetStatus", preserveDryWetStatus);
    add ("silentMutesOutput", silentMutesOutput);
    add ("dryWetDezipperTime", dryWetDezipperTime);
}

ParallelEffectChain::ParallelEffectChain (VtoInstrument* instrument, std::string const& uid, VtoPluginInfo const& info)
    : VtoEffect (instrument, uid, info), effects (instrument), modulators (instrument)
{
    useSettings (groupSettings);
    addParameter (mode, "Mode", 0, choiceText ({ "Parallel", "Feedback (//)", "Feedback (==)", "Serial" }));
    addParameter (feedback1, "Feedback1").bipolar = true;
    addParameter (feedback1Mix, "Feedback1 Mix").bipolar = true;
    addParameter (feedback2, "Feedback2").bipolar = true;
    addParameter (feedback2Mix, "Feedback2 Mix", 1).bipolar = true;
    addParameter (fxMix, "FX Mix", 0.5f).bipolar = true;
    addParameter (silentOut, "Silent Out");
}

// Members

// Voices of nested plug-ins start from the top down, so that is where they are rebuilt.
VtoPlugin& ParallelEffectChain::topmost()
{
    VtoPlugin* top = this;

    while (top->parentPlugin != nullptr)
        top = top->parentPlugin;

    return *top;
}

void ParallelEffectChain::adopt (VtoPlugin& member)
{
    member.parentPlugin = this;
    member.setLayer (layer);
    member.setInstrument (instrument);
}

void ParallelEffectChain::memberAdded (VtoPlugin& member)
{
    member.setProcessingLevel (processingLevel);
    adopt (member);
    topmost().rebuildVoices (true, true);
}

void ParallelEffectChain::removeEffect (VtoPlugin* member)
{
    RenderHold const hold (instrument);

    if (detachMember (member->getUid(), effects, modulators) == nullptr)
        return VtoEffect::removeEffect (member);

    member->killAllVoices (false);
    topmost().rebuildVoices (true, true);
}

VtoPlugin* ParallelEffectChain::clonePlugin (VtoPlugin* member)
{
    RenderHold const hold (instrument);
    auto* copy = addSibling (*this, member, modulators, effects);

    if (copy != nullptr)
    {
        copy->setState (stateForCopy (*member, *copy));
        finishEdit (topmost());
    }

    return copy;
}

void ParallelEffectChain::destroyMembers()
{
    RenderHold const hold (instrument);
    announceRemovalOfMembers (*this);
    effects.clear();
    modulators.clear();
}

void ParallelEffectChain::listenForMembers()
{
    for (auto* effect : effects.members())
    {
        wantsMidi |= effect->wantsMidi;
        wantsTransport |= effect->wantsTransport;
    }
}

bool ParallelEffectChain::clearsOnTransportStart()
{
    auto const all = effects.members();
    return std::any_of (all.begin(), all.end(), [] (VtoEffect* effect) { return effect->clearsOnTransportStart(); });
}

bool ParallelEffectChain::clearsOnTransportStop()
{
    auto const all = effects.members();
    return std::any_of (all.begin(), all.end(), [] (VtoEffect* effect) { return effect->clearsOnTransportStop(); });
}

// Life

void ParallelEffectChain::start()
{
    VtoEffect::start();
    buffers.setBlockSize (getControlRate());
    forEachPlugin ([] (VtoPlugin& member) { member.start(); });
}

void ParallelEffectChain::stop()
{
    VtoEffect::stop();
    forEachPlugin ([] (VtoPlugin& member) { member.stop(); });
}

void ParallelEffectChain::suspend()
{
    VtoEffect::suspend();
    forEachPlugin ([] (VtoPlugin& member) { member.suspend(); });
}

void ParallelEffectChain::resume()
{
    VtoEffect::resume();
    forEachPlugin ([] (VtoPlugin& member) { member.resume(); });
}

void ParallelEffectChain::dispose()
{
    destroyMembers();
    VtoEffect::dispose();
}

void ParallelEffectChain::setLayer (VtoLayer* newLayer)
{
    VtoEffect::setLayer (newLayer);
    forEachPlugin ([=] (VtoPlugin& member) { member.setLayer (newLayer); });
}

void ParallelEffectChain::setInstrument (VtoInstrument* newInstrument)
{
    forEachPlugin ([=] (VtoPlugin& member) { member.setInstrument (newInstrument); });
    VtoEffect::setInstrument (newInstrument);
}

void ParallelEffectChain::setProcessingLevel (uint8_t level)
{
    for (auto* effect : effects.members())
        effect->setProcessingLevel (level);

    // In a group that runs per voice, each modulator keeps its own choice.
    if (level != 0)
        for (auto* modulator : modulators.members())
            modulator->setProcessingLevel (1);

    VtoEffect::setProcessingLevel (level);
}

void ParallelEffectChain::setSealed (bool on)
{
    VtoEffect::setSealed (on);
    forEachPlugin ([=] (VtoPlugin& member) { member.setSealed (on); });
}

// State

void ParallelEffectChain::finishLoading (int pass)
{
    forEachPlugin ([=] (VtoPlugin& member) { member.finishLoading (pass); });
    VtoEffect::finishLoading (pass);
}

void ParallelEffectChain::getProgramState (picojson::value& out, bool full)
{
    VtoEffect::getProgramState (out, full);
    effects.getState (Ostrak::makeObject (out)["fxs"]);
    modulators.getState (Ostrak::makeObject (out)["mods"]);
}

bool ParallelEffectChain::setProgramState (picojson::value const& in, bool full)
{
    if (! in.is<picojson::object>())
        return false;

    RenderHold const hold (instrument);

    if (full)
        return readState (in, true);

    bool const preserve = groupSettings.preserveDryWetStatus;
    float const dryWetBefore = getParameter (dryWet);

    auto program = in;
    updateUids (program, getUid() + "_");
    bool const accepted = readState (program, false);

    if (preserve)
    {
        setParameter (dryWet, dryWetBefore);
        groupSettings.preserveDryWetStatus = true;
    }

    setProcessingLevel (processingLevel); // the preset may come from a group that ran at another level
    finishEdit (topmost());
    return accepted;
}

bool ParallelEffectChain::readState (picojson::value const& in, bool full)
{
    ScopedValue const applying (applyingState, true);
    destroyMembers();

    bool const hasEffects = effects.setState (Ostrak::getMember (in, "fxs"));
    bool const hasModulators = modulators.setState (Ostrak::getMember (in, "mods"));
    forEachPlugin ([this] (VtoPlugin& member) { adopt (member); });

    return VtoEffect::setProgramState (in, full) && hasEffects && hasModulators;
}

// Voices

Ostrak::IVoiceManager* ParallelEffectChain::createVoiceManager() { return makeVoices<Voice> (this); }

void ParallelEffectChain::killAllVoices (bool markOnly)
{
    VtoEffect::killAllVoices (markOnly);
    forEachPlugin ([=] (VtoPlugin& member) { member.killAllVoices (markOnly); });
}

void ParallelEffectChain::rebuildVoices (bool notify, bool startGlobal)
{
    RenderHold const hold (instrument);
    VtoEffect::rebuildVoices (false, false);
    forEachPlugin ([] (VtoPlugin& member) { member.rebuildVoices (false, false); });
    listenForMembers();

    // The voice of a hosted group is started by its host's.
    if (startGlobal && parentPlugin == nullptr)
        startGlobalVoice();
    else if (startGlobal)
        startGlobalMembers();

    // Only now, or modulators would find no running voice to link to.
    if (notify)
        voicesRebuilt();
}

void ParallelEffectChain::voicesRebuilt()
{
    forEachPlugin ([] (VtoPlugin& member) { member.voicesRebuilt(); });
    VtoEffect::voicesRebuilt();
}

void ParallelEffectChain::startGlobalMembers()
{
    forEachPlugin ([] (VtoPlugin& member) { member.startGlobalVoice(); });
}

void ParallelEffectChain::startGlobalVoice()
{
    startGlobalMembers();
    VtoEffect::startGlobalVoice();
}

void ParallelEffectChain::processControlTick()
{
    tickMembers (modulators, runsPerVoice);
    tickMembers (modulators, runsOnce);
    tickMembers (effects, runsAnywhere);
    VtoEffect::processControlTick();
}

void ParallelEffectChain::processMidiEvent (uint8_t* bytes)
{
    forEachPlugin (
        [=] (VtoPlugin& member)
        {
            if (member.wantsMidi)
                member.processMidiEvent (bytes);
        });

    VtoEffect::processMidiEvent (bytes);
}

VtoEffect* newEffectGroup (VtoInstrument* instrument, std::string const& name)
{
    return new ParallelEffectChain (instrument, name);
}
} // namespace Vto
