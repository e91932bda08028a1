#pragma once

#include "synthfx/core/StereoEffect.h"
#include "synthfx/dsp/Followers.h"
#include "synthfx/dsp/Generators.h"

namespace Belvik::Qz4M
{
/** Moves every frequency by the same number of hertz: up, down, both ways, or one way on each side. */
class FrequencyShifter final : public StereoEffect
{
public:
    FrequencyShifter (qvDSP_Parent*, HostContext*);

private:
    enum Slot
    {
        modeSlot,
        frequencySlot,
        feedbackSlot,
        mixSlot
    };
    enum Mode
    {
        up,
        down,
        upAndDown,
        stereo
    };

    void reset() override;
    void apply (int slot, float v) override;
    void render (Block) override;

    Stereo closeLoop (Stereo shifted);
    Stereo shift (Stereo x, Stereo directions);

    HilbertTransformer splitters[2];
    QuadratureOscillator oscillator;
    OnePole<Stereo> dcBlocker;
    Stereo fedBack {};
    Glide mix, feedback;
};
} // namespace Belvik::Qz4M
