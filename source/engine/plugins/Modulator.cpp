// The modulator base: outputs, state and voice. Its links are in ModulatorLinks.cpp.
#include "engine/plugins/Modulator.h"

#include "engine/plugins/Layer.h"

namespace Vto
{

VtoModulator::VtoModulator (VtoInstrument* instrument, std::string const& uid, VtoPluginInfo const& info)
    : VtoPlugin (instrument, uid, info)
{
    addParameter (modAmount, "Mod amount", 1).bipolar = [this] { return bipolarMode != 0; };
    addParameter (freeze, "Freeze", 0, Ostrak::formatOnOff);
    addParameter (unused1, "unused");
    addParameter (unused2, "unused");
}

void VtoModulator::start()
{
    VtoPlugin::start();
    followHub (*hub());

    if (canBeMainEnvelope() && layer != nullptr && layer->mainEnvelope == nullptr)
        layer->setMainEnvelope (this);
}

int64_t VtoModulator::getMaxVoices() const
{
    auto const isLayer = [] (auto const& entry) { return dynamic_cast<VtoLayer*> (entry.second) != nullptr; };
    auto const& all = instrument->plugins.items;
    bool const isShared = layer == nullptr && parentPlugin == nullptr;
    auto const numLayers = isShared ? std::count_if (all.begin(), all.end(), isLayer) : 1;
    return VtoPlugin::getMaxVoices() * std::max<int64_t> (numLayers, 1);
}

void VtoModulator::voicesRebuilt() { hub()->modulatorVoicesRebuilt.fire (this); }

// Outputs

void VtoModulator::startGlobalVoice()
{
    RenderHold const hold (instrument);
    VtoPlugin::startGlobalVoice();
    showOutputs();
}

void VtoModulator::processControlTick()
{
    VtoPlugin::processControlTick();
    showOutputs();
}

// Displays read a copy: the voices belong to the rendering thread.
void VtoModulator::showOutputs()
{
    auto manager = voices.read();
    auto* voice = manager ? static_cast<ModulatorVoice*> (manager->getActiveVoice (0)) : nullptr;
    int const count = voice != nullptr ? std::min (getNumModulationOutputs(), (int) shownOutputs.size()) : 0;

    for (int output = 0; output < count; ++output)
        shownOutputs[(size_t) output].store (voice->getShownValue (output), std::memory_order_relaxed);

    numShownOutputs.store (count, std::memory_order_release);
}

float VtoModulator::getOutputValue (int output)
{
    return output >= 0 && output < numShownOutputs ? shownOutputs[(size_t) output].load (std::memory_order_relaxed) : 0;
}

std::string VtoModulator::getNameAt (int index) const
{
    return index >= 0 && (size_t) index < customOutputs.size() ? customOutputs[(size_t) index] : std::string();
}

// State

void VtoModulator::getState (picojson::value& out)
{
    VtoPlugin::getState (out);

    auto& members = Ostrak::makeObject (out);
    links.getState (members["links"]);
    members["o"] = picojson::value ((int64_t) o);
    members["bp"] = picojson::value ((int64_t) bipolarMode);

    if (! customOutputs.empty())
        members["customOutputs"] = picojson::value (picojson::array (customOutputs.begin(), customOutputs.end()));
}

bool VtoModulator::setState (picojson::value const& in)
{
    RenderHold const hold (instrument);

    if (! VtoPlugin::setState (in))
        return false;

    removeAllLinks();
    pendingLinks = Ostrak::getElements (Ostrak::getMember (in, "links"));
    instrument->numReservedLinks += (int64_t) pendingLinks.size();

    o = (int32_t) Ostrak::getMemberOr<int64_t> (in, "o", o);
    bipolarMode = (uint32_t) Ostrak::getMemberOr<int64_t> (in, "bp", Ostrak::getMemberOr (in, "bp", false) ? 1 : 0);
    customOutputs.clear();

    for (auto const& name : Ostrak::getElements (Ostrak::getMember (in, "customOutputs")))
        customOutputs.push_back (name.is<std::string>() ? name.get<std::string>() : std::string());

    return true;
}

void VtoModulator::finishLoading (int pass)
{
    VtoPlugin::finishLoading (pass);

    if (pass != 1)
        return;

    // By now every target exists and has its new voices.
    if (pendingLinks.empty())
        return reconnectAll();

    Ostrak::ModulationLinksModel loaded;
    loaded.setState (picojson::value (std::exchange (pendingLinks, {})));
    recreateLinks (loaded);
}

VtoPlugin* VtoModulator::clone()
{
    auto* copy = VtoPlugin::clone();

    if (auto* modulator = dynamic_cast<VtoModulator*> (copy))
        modulator->recreateLinks (links);

    return copy;
}

// The voice

VtoModulator::ModulatorVoice::ModulatorVoice (VtoModulator* modulator)
    : VtoVoice (modulator), ModulationSource (&modulator->instrument->linkPool)
{
}

void VtoModulator::ModulatorVoice::start()
{
    sourceEnabled = ! getPlugin()->bypassed;
    VtoVoice::start();
}

void VtoModulator::ModulatorVoice::detachFromParent()
{
    unlinkAll();
    VtoVoice::detachFromParent();
}

void VtoModulator::ModulatorVoice::bypassChanged (bool complete)
{
    VtoVoice::bypassChanged (complete);
    sourceEnabled = ! complete;
}

float VtoModulator::ModulatorVoice::getModulationAmount()
{
    return static_cast<VtoModulator*> (plugin)->getEffectiveAmount (values[modAmount]);
}

uint32_t VtoModulator::ModulatorVoice::getBipolarMode() { return static_cast<VtoModulator*> (plugin)->bipolarMode; }

} // namespace Vto
