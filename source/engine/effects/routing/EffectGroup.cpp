// The group's members and state. Its sound is in EffectGroupVoice.cpp.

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
    : EffectContainer (instrument, uid, info, numBuffers)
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

VtoPlugin* ParallelEffectChain::clonePlugin (VtoPlugin* member)
{
    RenderHold const hold (instrument);
    auto* copy = addSibling (*this, member, modulators, effects);

    if (copy != nullptr)
    {
        copy->setState (stateForCopy (*member, *copy));
        finishNewMembers();
    }

    return copy;
}

bool ParallelEffectChain::processesWhenBypassed()
{
    auto const all = effects.members();
    return EffectContainer::processesWhenBypassed()
           && std::any_of (all.begin(), all.end(), [] (VtoEffect* effect) { return effect->processesWhenBypassed(); });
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

void ParallelEffectChain::suspend()
{
    EffectContainer::suspend();
    forEachPlugin ([] (VtoPlugin& member) { member.suspend(); });
}

void ParallelEffectChain::resume()
{
    EffectContainer::resume();
    forEachPlugin ([] (VtoPlugin& member) { member.resume(); });
}

// State

void ParallelEffectChain::getProgramState (picojson::value& out, bool full)
{
    EffectContainer::getProgramState (out, full);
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

    finishNewMembers();
    return accepted;
}

bool ParallelEffectChain::readState (picojson::value const& in, bool full)
{
    destroyMembers();

    bool const hasEffects = effects.setState (Ostrak::getMember (in, "fxs"));
    bool const hasModulators = modulators.setState (Ostrak::getMember (in, "mods"));
    forEachPlugin ([this] (VtoPlugin& member) { adopt (member); });

    return EffectContainer::setProgramState (in, full) && hasEffects && hasModulators;
}

// Voices

Ostrak::IVoiceManager* ParallelEffectChain::createVoiceManager() { return makeVoices<Voice> (this); }

void ParallelEffectChain::rebuildVoices (bool notify, bool startGlobal)
{
    RenderHold const hold (instrument);
    EffectContainer::rebuildVoices (notify, startGlobal);

    for (auto* effect : effects.members())
    {
        wantsMidi |= effect->wantsMidi;
        wantsTransport |= effect->wantsTransport;
    }
}

VtoEffect* newEffectGroup (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new ParallelEffectChain (instrument, name, info);
}
} // namespace Vto
