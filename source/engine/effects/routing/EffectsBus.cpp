#include "engine/effects/routing/EffectGroup.h"
#include "engine/instrument/StereoBuffers.h"

namespace Vto
{
namespace
{
struct BusVoice : ParallelEffectChain::Voice
{
    explicit BusVoice (EffectsBus* owner) : Voice (owner), bus (*owner) {}

    void handleParameterChange (int index, float value) override
    {
        Voice::handleParameterChange (index, value);
        arrangement = serial;
    }

    bool process (float** in, float** out, int offset, int frames) override
    {
        copyStereo (StereoAt (in, offset), StereoAt (out, offset), frames);

        StereoAt sent (bus.inputs.channels.data(), pieceFrame);
        frames = std::min (frames, bus.inputs.size - pieceFrame);

        if (! bus.bypassed.isOver())
            forEachFrame (sent, sent, 0, frames,
                          [&, frame = bus.getFrame()] (Stereo x) mutable
                          { return x * bus.bypassed.inputGainAt (frame++); });

        Voice::process (sent, sent, 0, frames);
        addStereo (sent, StereoAt (out, offset), frames);
        return true;
    }

    EffectsBus& bus;
};
} // namespace

EffectsBus::EffectsBus (VtoInstrument* instrument, std::string const& uid, VtoPluginInfo const& info)
    : ParallelEffectChain (instrument, uid, info)
{
}

void EffectsBus::start()
{
    ParallelEffectChain::start();
    inputs.setBlockSize (getControlRate());
}

// There is one pair of inputs, so there is one voice.
void EffectsBus::setProcessingLevel (uint8_t level)
{
    ParallelEffectChain::setProcessingLevel (std::max<uint8_t> (level, 1));
}

Ostrak::IVoiceManager* EffectsBus::createVoiceManager() { return makeVoices<BusVoice> (this); }

void EffectsBus::prepareBus (int frames) { clearStereo (inputs.channels.data(), std::min (frames, inputs.size)); }

VtoEffect* newEffectsBus (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new EffectsBus (instrument, name, info);
}
} // namespace Vto
