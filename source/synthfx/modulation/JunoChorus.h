#pragma once

#include "synthfx/core/StereoEffect.h"
#include "synthfx/dsp/Followers.h"
#include "synthfx/dsp/Ring.h"
#include "synthfx/modulation/Sweep.h"

namespace Belvik::Qz4M
{
/** A bucket-brigade chorus with two switches, which choose among three fixed sweeps, and the hiss of its line. */
class JunoChorus final : public StereoEffect
{
public:
    JunoChorus (qvDSP_Parent*, HostContext*);

private:
    enum Slot
    {
        firstSwitchSlot,
        secondSwitchSlot,
        noiseSlot,
        mixSlot
    };

    void reset() override;
    void apply (int slot, float v) override;
    void render (Block) override;
    void settle() override;

    void record (float x);
    Stereo playBack();

    Ring<float> line;
    SweepLfo lfo;
    OnePole<float> inputFilters[2], depth, wet;
    OnePole<Stereo> outputFilters[2];
    OnePole<Stereo> range; ///< the shortest and the longest delay
    RandomNoise random;
    Stereo wantedRange {};
    float wantedDepth = 1.0f, wantedWet = 0.0f, noiseLevel = 0.0f;
    bool isEngaged = false, isAtRest = false;
};
} // namespace Belvik::Qz4M
