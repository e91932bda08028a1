#pragma once

#include "synthfx/dsp/Followers.h"
#include "synthfx/reverb/HouseholderLines.h"
#include "synthfx/reverb/Reverb.h"
#include "synthfx/reverb/Switching.h"

namespace Belvik::Qz4M
{
/** The cheapest reverb: one mono diffuser in front of four lines. */
class EconomyReverb final : public StereoEffect
{
public:
    EconomyReverb (qvDSP_Parent*, HostContext*);

private:
    enum Slot
    {
        preDelaySlot,
        timeSlot,
        lowCutSlot,
        highCutSlot,
        dampingSlot,
        sizeSlot,
        widthSlot,
        mixSlot
    };

    static constexpr size_t sections = 6;

    void reset() override;
    void apply (int slot, float v) override;
    void settle() override;
    void render (Block) override;
    bool isBusy() const override { return ! fade.isSettled(); }
    void placeTaps();
    float diffuse (float x);

    BandLimiter<float> band;
    SegmentedLine<float> diffuser; ///< the sections, then the pre-delay
    std::array<int, sections + 2> borders {};
    HouseholderLines lines;
    int leftTap = 0, rightTap = 0;
    float damping = 1.0f;
    MoveDetector preDelayKnob, sizeKnob;
    SwitchFade fade;
    Glide feedback, density, dry, wet, narrowing;
};
} // namespace Belvik::Qz4M
