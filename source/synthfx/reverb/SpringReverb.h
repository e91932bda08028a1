#pragma once

#include "synthfx/dsp/Filters.h"
#include "synthfx/dsp/Generators.h"
#include "synthfx/reverb/HouseholderLines.h"
#include "synthfx/reverb/Reverb.h"
#include "synthfx/reverb/Switching.h"

namespace Belvik::Qz4M
{
/** One pass through a spring, in which high frequencies arrive later: a convolution at a third of the rate. */
class SpringChirp
{
public:
    void prepare (float rate);
    float process (float x);

private:
    static constexpr size_t mostTaps = 272; // whole pairs of registers

    void buildResponse (int taps);
    float convolve (float x);

    AllpassCrossover before, after;
    ControlClock clock;
    std::array<float, mostTaps> response {};
    std::array<float, 2 * mostTaps> history {}; ///< twice over, so that it can be read in one piece
    size_t newest = 0;
    float held = 0.0f;
};

/** A spring tank: the chirp, heard directly and through a small network. */
class SpringReverb final : public SendReverb
{
public:
    SpringReverb (qvDSP_Parent*, HostContext*);

private:
    enum Slot
    {
        preDelaySlot,
        timeSlot,
        lowCutSlot,
        diffusionSlot,
        widthSlot,
        mixSlot
    };

    void reset() override;
    void apply (int slot, float v) override;
    void settle() override;
    void render (Block) override;
    bool isBusy() const override { return ! fade.isSettled(); }
    float excite (float x);
    Stereo ring (float x);

    SegmentedLine<float> line; ///< the pre-delay, then four allpass sections
    std::array<int, 5> borders {};
    SpringChirp chirp;
    OnePole<float> bass;
    HouseholderLines lines;
    Quad damping {};
    int preDelay = 0, bounceDelay = 0, outputTap = 0;
    MoveDetector preDelayKnob;
    SwitchFade fade;
    Glide dry, wet, narrowing, feedback, firstDiffusion, secondDiffusion, bassCutoff, bassAmount;
};
} // namespace Belvik::Qz4M
