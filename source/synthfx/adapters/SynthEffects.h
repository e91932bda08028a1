// The modules of the synth-effect library as types of the engine.
#pragma once

#include "engine/plugins/Effect.h"
#include "synthfx/Catalogue.h"

namespace Vto
{

/** Runs one module as an engine effect: parameter i is the module's slot i - 5, internal slots included. The modules
    have mixes of their own, so "Dry/Wet" does nothing. All voices drive the same module. */
class VtoQz4Effect : public Belvik::Qz4M::qvDSP_Parent, public VtoEffect
{
public:
    VtoQz4Effect (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info,
                  Belvik::Qz4M::CatalogueEntry const& entry);

    void setSampleRate (float rate) override;
    void processControlTick() override;
    Ostrak::IVoiceManager* createVoiceManager() override;

private:
    struct Voice;

    struct VtoQz4Settings : Settings
    {
        VtoQz4Settings() { addTransportClearing(); }
    };

    void addSlot (int slot);
    void followHostPosition();

    /** Asked each time: a time slot changes its type with its sync switch. */
    Belvik::Qz4M::qvParameterType const& typeOf (int slot) const { return *module->getDescriptor (slot)->type; }

    Belvik::Qz4M::HostContext context;
    std::unique_ptr<Belvik::Qz4M::qvDSP> const module;
    VtoQz4Settings settings;
    double lastHostPosition = NAN; // none while the host stands
};

} // namespace Vto
