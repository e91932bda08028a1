#pragma once

#include "engine/instrument/MacroVoice.h"
#include "engine/instrument/Members.h"

namespace Vto
{
/** An effect that holds other plug-ins and passes on to them whatever reaches it. Its voice is a MacroVoice. */
class EffectContainer : public VtoEffect
{
public:
    EffectContainer (VtoInstrument* instrument, std::string const& uid, VtoPluginInfo const& info, int numBuffers);

    Rack<VtoEffect> effects;
    Rack<VtoModulator> modulators;
    Ostrak::IBlockSizeBuffers buffers; // a control period long; free for the voice that renders

    template <class F>
    void forEachPlugin (F call)
    {
        forEachMember (call, modulators, effects);
    }

    /** Announces them first, so that links to them are dropped. */
    void destroyMembers();

    void start() override;
    void stop() override;
    void dispose() override;
    void setLayer (VtoLayer* newLayer) override;
    void setInstrument (VtoInstrument* newInstrument) override;
    void setProcessingLevel (uint8_t level) override;
    void setSealed (bool on) override;
    void finishLoading (int pass) override;
    void removeEffect (VtoPlugin* member) override;
    void killAllVoices (bool markOnly) override;
    void rebuildVoices (bool notify, bool startGlobal) override;
    void voicesRebuilt() override;
    void takeNews() override;
    void startGlobalVoice() override;
    void processControlTick() override;
    void processMidiEvent (uint8_t* bytes) override;

protected:
    void adopt (VtoPlugin& member);
    void memberAdded (VtoPlugin& member);

    /** Builds voices and links after a preset or a copy has brought new members. */
    void finishNewMembers();

private:
    VtoPlugin& topmost();
    void rebuildMembers();
    void startGlobalMembers();
};
} // namespace Vto
