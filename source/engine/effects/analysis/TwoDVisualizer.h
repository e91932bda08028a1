// "@2dvs": keeps the latest frames for a display that gives each side an axis.
#pragma once

#include "engine/effects/analysis/SampleRing.h"
#include "engine/plugins/Effect.h"

namespace Vto
{

class TwoDVisualizerEffect : public VtoEffect
{
public:
    TwoDVisualizerEffect (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info);

    Ostrak::IVoiceManager* createVoiceManager() override { return nullptr; }
    bool processRange (float** in, float** out, int offset, int frames) override;

    /** From the start of the ring to where the next frame goes. */
    std::pair<int, int> getCaptureRange() const { return { 0, ring.getWritePosition() }; }

    SampleRing<16384> ring; // left at even positions, right at odd ones
};

} // namespace Vto
