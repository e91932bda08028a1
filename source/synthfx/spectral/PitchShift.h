#pragma once

#include "synthfx/core/StereoEffect.h"
#include "synthfx/dsp/Spectral.h"

#include <vector>

namespace Belvik::Qz4M
{
/** A mono phase vocoder of an octave up and down, one frame late. */
class PitchShift final : public StereoEffect, private OverlapFFT
{
public:
    PitchShift (qvDSP_Parent*, HostContext*);

    using StereoEffect::process;

private:
    static constexpr int frameSize = 2048, overlaps = 4; // at 44.1 and 48 kHz; a frame lasts as long beyond these

    /** Of the input. Phases count in turns, frequencies in bins. */
    struct Bin
    {
        float level, frequency, phase;
        bool jumps;
    };

    /** Of the output: the sum of all bins that land there, led by the strongest. */
    struct Target
    {
        const Bin* leader;
        float level, phase;
    };

    void reset() override;
    void apply (int slot, float v) override;
    void render (Block) override;
    void settle() override { ratio = wantedRatio; }
    void processFrame (float* spectrum, int32_t n) override;

    void analyse (const float* spectrum);
    void moveBins();
    void synthesise (float* spectrum);

    std::vector<Bin> bins;
    std::vector<Target> targets;
    float ratio = 1.0f, wantedRatio = 1.0f;
    bool isFirstFrame = true;
};
} // namespace Belvik::Qz4M
