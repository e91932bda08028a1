/*
 * Lets an effect hold two racks of plug-ins, effects and modulators, and passes its own life,
 * voice, tick and MIDI calls on to them. New members come in through memberAdded, or through
 * finishNewMembers after a state has been read. Both then choose by how the container runs: per
 * voice, only the members are rebuilt; otherwise the work starts at the topmost plug-in of the
 * nest. Members must be adopted before that, since the way up follows parentPlugin.
 */
#include "engine/effects/routing/EffectContainer.h"

namespace Vto
{
// The buffers have no frames until start() sets their block size.
EffectContainer::EffectContainer (VtoInstrument* instrument, std::string const& uid, VtoPluginInfo const& info,
                                  int numBuffers)
    : VtoEffect (instrument, uid, info), effects (instrument), modulators (instrument), buffers (numBuffers, 0)
{
}

// Members

// Voices of nested plug-ins start from the top down, so that is where they are rebuilt.
VtoPlugin& EffectContainer::topmost()
{
    VtoPlugin* top = this;

    while (top->parentPlugin != nullptr)
        top = top->parentPlugin;

    return *top;
}

void EffectContainer::adopt (VtoPlugin& member)
{
    // A nested container hands the layer and the instrument on, so its own members are reached
    // too.
    member.parentPlugin = this;
    member.setLayer (layer);
    member.setInstrument (instrument);
}

void EffectContainer::memberAdded (VtoPlugin& member)
{
    member.setProcessingLevel (processingLevel);
    adopt (member);

    if (runsPerVoice (*this))
        rebuildMembers();
    else
        topmost().rebuildVoices (true, true);
}

void EffectContainer::finishNewMembers()
{
    setProcessingLevel (processingLevel); // they may come from a container that ran at another level

    if (runsPerVoice (*this))
        rebuildMembers();
    else
        finishEdit (topmost());
}

// The container's own voices stay, since each belongs to a note that may be sounding.
void EffectContainer::rebuildMembers()
{
    RenderHold const hold (instrument);
    // All members finish pass 0 and have their global voices started before pass 1, in which links
    // such as a bus send's are looked up. The container's active voices restart their children
    // last, when the members are ready.
    forEachPlugin ([] (VtoPlugin& member) { member.finishLoading (0); });
    startGlobalMembers();
    forEachPlugin ([] (VtoPlugin& member) { member.finishLoading (1); });
    voicesRebuilt();
    forEachVoice ([] (VtoVoice& voice) { voice.prepare(); });
    // The cast needs every voice of a container to be a MacroVoice.
    forEachActiveVoice ([] (VtoVoice& voice) { static_cast<MacroVoice&> (voice).restartChildren(); });
}

void EffectContainer::removeEffect (VtoPlugin* member)
{
    RenderHold const hold (instrument);

    // Null means that neither rack held the member, so the base deals with it.
    if (detachMember (member->getUid(), effects, modulators) == nullptr)
        return VtoEffect::removeEffect (member);

    // Once detached, the member is out of forEachPlugin's reach, so its voices are ended directly.
    member->killAllVoices (false);

    if (runsOnce (*this)) // notes simply go on without it
        topmost().rebuildVoices (true, true);
}

void EffectContainer::destroyMembers()
{
    RenderHold const hold (instrument);
    // Announced while the members still exist; after the racks are cleared there would be nothing
    // left to name.
    announceRemovalOfMembers (*this);
    effects.clear();
    modulators.clear();
}

// Life

void EffectContainer::start()
{
    VtoEffect::start();
    buffers.setBlockSize (getControlRate());
    forEachPlugin ([] (VtoPlugin& member) { member.start(); });
}

void EffectContainer::stop()
{
    VtoEffect::stop();
    forEachPlugin ([] (VtoPlugin& member) { member.stop(); });
}

void EffectContainer::dispose()
{
    // Members go first, while the container they point to as their parent is still whole.
    destroyMembers();
    VtoEffect::dispose();
}

void EffectContainer::setLayer (VtoLayer* newLayer)
{
    VtoEffect::setLayer (newLayer);
    forEachPlugin ([=] (VtoPlugin& member) { member.setLayer (newLayer); });
}

void EffectContainer::setInstrument (VtoInstrument* newInstrument)
{
    forEachPlugin ([=] (VtoPlugin& member) { member.setInstrument (newInstrument); });
    VtoEffect::setInstrument (newInstrument);
}

void EffectContainer::setProcessingLevel (uint8_t level)
{
    // Effects follow every level, modulators only a level other than 0. Going from 1 back to 0
    // therefore leaves the modulators at 1.
    for (auto* effect : effects.members())
        effect->setProcessingLevel (level);

    // In a container that runs per voice, each modulator keeps its own choice.
    if (level != 0)
        for (auto* modulator : modulators.members())
            modulator->setProcessingLevel (1);

    VtoEffect::setProcessingLevel (level);
}

void EffectContainer::setSealed (bool on)
{
    VtoEffect::setSealed (on);
    forEachPlugin ([=] (VtoPlugin& member) { member.setSealed (on); });
}

void EffectContainer::finishLoading (int pass)
{
    forEachPlugin ([=] (VtoPlugin& member) { member.finishLoading (pass); });
    VtoEffect::finishLoading (pass);
}

// Voices

void EffectContainer::killAllVoices (bool markOnly)
{
    VtoEffect::killAllVoices (markOnly);
    forEachPlugin ([=] (VtoPlugin& member) { member.killAllVoices (markOnly); });
}

void EffectContainer::rebuildVoices (bool notify, bool startGlobal)
{
    RenderHold const hold (instrument);
    // Neither this call nor those to the members start or notify anything. Both happen below,
    // once, when the whole nest has been rebuilt.
    VtoEffect::rebuildVoices (false, false);
    forEachPlugin ([] (VtoPlugin& member) { member.rebuildVoices (false, false); });

    // The voice of a hosted container is started by its host's.
    if (startGlobal && parentPlugin == nullptr)
        startGlobalVoice();
    else if (startGlobal)
        startGlobalMembers();

    // Only now, or modulators would find no running voice to link to.
    if (notify)
        voicesRebuilt();
}

void EffectContainer::voicesRebuilt()
{
    forEachPlugin ([] (VtoPlugin& member) { member.voicesRebuilt(); });
    VtoEffect::voicesRebuilt();
}

void EffectContainer::startGlobalMembers()
{
    forEachPlugin ([] (VtoPlugin& member) { member.startGlobalVoice(); });
}

void EffectContainer::startGlobalVoice()
{
    // Members first, so that the container's voice starts after those it contains.
    startGlobalMembers();
    VtoEffect::startGlobalVoice();
}

void EffectContainer::takeNews()
{
    VtoEffect::takeNews();

    for (auto* effect : effects.members())
        effect->takeNews();
}

void EffectContainer::processControlTick()
{
    // Modulators tick before effects, so an effect's turn comes when they have already moved on.
    // The container itself ticks last.
    tickMembers (modulators, runsPerVoice);
    tickMembers (modulators, runsOnce);
    tickMembers (effects, runsAnywhere);
    VtoEffect::processControlTick();
}

void EffectContainer::processMidiEvent (uint8_t* bytes)
{
    forEachPlugin (
        [=] (VtoPlugin& member)
        {
            // Members get the same bytes, not a copy, and get them before the container does.
            if (member.wantsMidi)
                member.processMidiEvent (bytes);
        });

    VtoEffect::processMidiEvent (bytes);
}
} // namespace Vto
