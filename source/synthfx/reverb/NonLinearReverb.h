#pragma once

#include "synthfx/dsp/CrossfadeDelay.h"
#include "synthfx/dsp/Followers.h"
#include "synthfx/reverb/Reverb.h"
#include "synthfx/reverb/SegmentedLine.h"
#include "synthfx/reverb/Switching.h"

namespace Belvik::Qz4M
{
/** Reverbs that do not decay: one holds its level and stops dead, the other swells. */
class NonLinearReverb final : public SendReverb
{
public:
    NonLinearReverb (qvDSP_Parent*, HostContext*);

private:
    enum Slot
    {
        dryDelaySlot,
        preDelaySlot,
        timeSlot,
        diffusionSlot,
        lowCutSlot,
        highCutSlot,
        widthSlot,
        shapeSlot,
        mixSlot
    };

    void reset() override;
    void apply (int slot, float v) override;
    void settle() override;
    void render (Block) override;
    bool isBusy() const override { return ! fade.isSettled(); }

    void rebuild();
    void layOutGate();
    void layOutReverse();
    void beginSoftly();
    void updateWidth();
    template <size_t count>
    float diffuse (size_t firstSection, const float (&gains)[count], float x);
    Stereo renderGated (float x);
    Stereo renderReverse (float x);

    CrossfadeDelay<Stereo> input; ///< as long as the dry delay
    OnePole<float> firstHighCut;
    BandLimiter<float> band;
    SegmentedLine<float> chain;
    std::array<int, 18> borders {};
    int preDelay = 0;
    int framesToFlush = 0;     ///< the gate's loops never lose what they hold, so a new layout starts by emptying them
    LinearRamp onset { 1.0f }; ///< of what then enters: the loops would repeat a click
    float diffusion = 1.0f;
    bool isReverse = false;
    MoveDetector preDelayKnob, timeKnob, shapeKnob;
    SwitchFade fade;
    Glide dry, wet, width;
};
} // namespace Belvik::Qz4M
