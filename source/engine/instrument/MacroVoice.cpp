#include "engine/instrument/MacroVoice.h"

#include "engine/instrument/Instrument.h"

#include <algorithm>

namespace Vto
{
namespace
{
Ostrak::IVoice* runningVoiceOf (VtoPlugin& plugin)
{
    auto manager = plugin.voices.read();
    return manager ? manager->getLastActiveVoice() : nullptr;
}

bool isConnected (Ostrak::ModulationSource& source, Ostrak::ModulationTarget& target, uint64_t serial)
{
    for (auto* link = target.firstIncoming; link != nullptr; link = link->nextOfTarget)
        if (link->source == &source && link->serial == serial)
            return true;

    return false;
}

template <class Kind>
size_t sizeOf (Rack<Kind>* rack)
{
    return rack != nullptr ? rack->members().size() : 0;
}

template <class Voice>
void forget (std::vector<Voice*>& children, Ostrak::IVoice* child)
{
    children.erase (std::remove (children.begin(), children.end(), child), children.end());
}
} // namespace

MacroVoice::MacroVoice (VtoPlugin* owner, Rack<VtoOsc>* oscillators, Rack<VtoEffect>* effects,
                        Rack<VtoModulator>* modulators)
    : VtoVoice (owner), oscillators (oscillators), effects (effects), modulators (modulators)
{
    if (auto* instrument = dynamic_cast<Instrument*> (owner->instrument))
        instrumentModulators = &instrument->modulators;
}

void MacroVoice::prepare()
{
    oscillatorVoices.reserve (sizeOf (oscillators));
    effectVoices.reserve (sizeOf (effects));
    modulatorVoices.reserve (sizeOf (modulators) + sizeOf (instrumentModulators));
    startingModulators.reserve (modulatorVoices.capacity());
}

Layer* MacroVoice::getLayer() { return dynamic_cast<Layer*> (getPlugin()->layer); }

void MacroVoice::noteOn (uint8_t channel, uint8_t key, uint8_t velocity)
{
    VtoVoice::noteOn (channel, key, velocity);
    startChildren();
    connectModulators();
}

void MacroVoice::restartChildren()
{
    releaseChildren();
    startChildren();

    // The new ones may be moved from anywhere in the note.
    for (Ostrak::IVoice* voice = this; voice != nullptr; voice = voice->parent)
        if (auto* macroVoice = dynamic_cast<MacroVoice*> (voice))
            macroVoice->connectModulators();

    finishStart();
}

void MacroVoice::startChildren()
{
    modulatorVoices.clear();
    oscillatorVoices.clear();
    effectVoices.clear();

    if (getLayer() == plugin) // a note, which owns what stands around the layer for each note, too
        startChildren (instrumentModulators, modulatorVoices);

    startChildren (modulators, modulatorVoices);
    startChildren (oscillators, oscillatorVoices);
    startChildren (effects, effectVoices);
}

void MacroVoice::connectModulators()
{
    for (auto* source : modulatorVoices)
        connectLinks (*source);

    if (auto* layer = getLayer(); layer != nullptr && &layer->modulators != modulators)
        connectGlobalModulators (&layer->modulators);

    connectGlobalModulators (modulators);
    connectGlobalModulators (instrumentModulators);
}

template <class Kind, class Voice>
void MacroVoice::startChildren (Rack<Kind>* rack, std::vector<Voice*>& children)
{
    if (rack == nullptr)
        return;

    bool const ownerIsGlobal = getPlugin()->processingLevel != 0;

    for (auto* member : rack->members())
    {
        bool const isGlobal = member->processingLevel != 0;

        // A group keeps a voice of a bypassed member, since it may be switched on while the group's voice runs.
        if ((isGlobal && ! ownerIsGlobal) || (member->bypassed && member->parentPlugin == nullptr))
            continue;

        auto* child = member->startVoice (key, velocity, channel, this);

        if (child == nullptr && isGlobal)
            child = runningVoiceOf (*member);

        if (child != nullptr)
        {
            child->parent = this;
            children.push_back (static_cast<Voice*> (child));
        }
    }
}

void MacroVoice::connectGlobalModulators (Rack<VtoModulator>* rack)
{
    if (rack == nullptr)
        return;

    for (auto* modulator : rack->members())
        if (auto* voice = runningVoiceOf (*modulator))
            if (modulator->processingLevel != 0 || (rack == instrumentModulators && isOfSameNote (*voice)))
                connectLinks (*static_cast<VtoModulator::ModulatorVoice*> (voice));
}

// A group in a note is moved by what the note has started before it.
bool MacroVoice::isOfSameNote (Ostrak::IVoice const& voice) const
{
    Ostrak::IVoice const* note = this;

    while (note->parent != nullptr)
        note = note->parent;

    return voice.parent == note;
}

void MacroVoice::connectLinks (VtoModulator::ModulatorVoice& source)
{
    auto const& links = static_cast<VtoModulator*> (source.getPlugin())->links;

    for (size_t i = 0; i < links.size(); ++i)
    {
        auto const link = links.getLink (i);
        auto* voice = findVoiceOfPlugin (link->runtimeValue);

        if (voice == nullptr && linksToOwner && link->runtimeValue == plugin->serialNumber)
            voice = this;

        if (voice == nullptr)
            continue;

        auto* processor = voice->getPlugin()->getModulationProcessor ((int) link->parameter);
        auto& target = processor != nullptr ? *processor : *voice;

        // A processor outlives the note, and a voice inside a group is found by every macro voice above it.
        if (! isConnected (source, target, link->serial))
            if (auto* connection = source.pool->acquire())
                Ostrak::ModulationLink::connect (connection, &source, &target, links, i);
    }
}

void MacroVoice::noteOff (uint8_t channel, uint8_t key, uint8_t velocity)
{
    VtoVoice::noteOff (channel, key, velocity);

    // Effects have no release: they end with this voice.
    for (auto* child : oscillatorVoices)
        child->noteOff (channel, key, velocity);

    for (auto* child : modulatorVoices)
        child->noteOff (channel, key, velocity);

    if (pitchVoice != nullptr)
        pitchVoice->noteOff (channel, key, velocity);
}

void MacroVoice::setNote (uint8_t key, uint8_t velocity, bool restored)
{
    VtoVoice::setNote (key, velocity, restored);
    forEachChild ([=] (VtoVoice& child) { child.setNote (key, velocity, restored); });
}

void MacroVoice::setChannel (uint8_t newChannel)
{
    VtoVoice::setChannel (newChannel);
    forEachChild ([=] (VtoVoice& child) { child.setChannel (newChannel); });
}

void MacroVoice::sustainedNoteOff (uint8_t releaseVelocity)
{
    VtoVoice::sustainedNoteOff (releaseVelocity);
    forEachChild ([=] (VtoVoice& child) { child.sustainedNoteOff (releaseVelocity); });
}

void MacroVoice::pitchBend (uint8_t channel, float value)
{
    for (auto* child : oscillatorVoices)
        child->pitchBend (channel, value);
}

void MacroVoice::pitchBendChanged (float semitones)
{
    for (auto* child : oscillatorVoices)
        child->pitchBendChanged (semitones);
}

void MacroVoice::detachFromParent()
{
    VtoVoice::detachFromParent();
    releaseChildren();
}

void MacroVoice::releaseChildren()
{
    forEachChild (
        [] (VtoVoice& child)
        {
            child.parent = nullptr; // or it would take itself out of the list that is being walked
            child.removeFromManager();
        });

    modulatorVoices.clear();
    oscillatorVoices.clear();
    effectVoices.clear();
    pitchVoice = nullptr;
}

void MacroVoice::childDetached (Ostrak::IVoice* child)
{
    VtoVoice::childDetached (child);
    forget (modulatorVoices, child);
    forget (oscillatorVoices, child);
    forget (effectVoices, child);

    if (child == pitchVoice)
        pitchVoice = nullptr;
}

void MacroVoice::resetFade()
{
    forEachChild ([] (VtoVoice& child) { child.resetFade(); });
    VtoVoice::resetFade();
}

void MacroVoice::finishStart()
{
    startingModulators = modulatorVoices;
    finishStarts (startingModulators);
    VtoVoice::finishStart();

    for (auto* child : oscillatorVoices)
        child->finishStart();

    for (auto* child : effectVoices)
        child->finishStart();

    if (pitchVoice != nullptr)
        pitchVoice->finishStart();
}

void MacroVoice::finishStarts (std::vector<VtoModulator::ModulatorVoice*>& starting)
{
    auto const isStarting = [&] (Ostrak::ModulationSource* source)
    { return std::find (starting.begin(), starting.end(), source) != starting.end(); };

    auto const isMoved = [&] (VtoModulator::ModulatorVoice* voice)
    {
        auto* link = voice->firstIncoming;

        while (link != nullptr && ! isStarting (link->source))
            link = link->nextOfTarget;

        return link != nullptr;
    };

    while (! starting.empty())
    {
        auto next = std::find_if_not (starting.begin(), starting.end(), isMoved);

        if (next == starting.end()) // they move each other in a circle
            next = starting.begin();

        auto* const voice = *next;
        starting.erase (next);
        voice->finishStart();
    }
}

void MacroVoice::clearState()
{
    forEachChild ([] (VtoVoice& child) { child.clearState(); });
}

// What moves the effects goes on.
void MacroVoice::forgetSound()
{
    for (auto* child : effectVoices)
        child->forgetSound();
}

void MacroVoice::controlTick()
{
    // Children are ticked by their plug-ins. Only those that came before some of the modulators need a second look.
    VtoVoice::applyModulation();

    for (auto* child : modulatorVoices)
        child->applyModulation();

    if (pitchVoice != nullptr)
        pitchVoice->applyModulation();

    if (feedbackVoice != nullptr)
        feedbackVoice->controlTick();
}

void MacroVoice::removeAllLinks()
{
    VtoVoice::removeAllLinks();
    forEachChild ([] (VtoVoice& child) { child.removeAllLinks(); });
}

void MacroVoice::applyModulation()
{
    VtoVoice::applyModulation();
    forEachChild ([] (VtoVoice& child) { child.applyModulation(); });
}

void MacroVoice::renderBypassed (float** in, int offset, int frames)
{
    for (auto* child : effectVoices)
        if (child->getPlugin()->processesWhenBypassed())
            child->renderBypassed (in, offset, frames);
}

VtoPlugin::VtoVoice* MacroVoice::findVoiceOfPlugin (uint64_t serial)
{
    VtoVoice* found = nullptr;
    forEachChild ([&] (VtoVoice& child) { found = found != nullptr ? found : child.findVoiceOfPlugin (serial); });
    return found;
}
} // namespace Vto
