#pragma once

#include "synthfx/core/StereoEffect.h"
#include "synthfx/dsp/Filters.h"
#include "synthfx/dsp/LongRing.h"

namespace Belvik::Qz4M
{
/** Plays the input slowed down, and catches up with it at the end of every loop on the host's grid. */
class HalfSpeed final : public StereoEffect
{
public:
    using qvParameterTypeFilterHP_withOff = qvParameterTypeExpWithWord;
    using qvParameterTypeFilterLP_withOff = qvParameterTypeExpWithWord;

    HalfSpeed (qvDSP_Parent*, HostContext*);

    void contextChanged (int32_t flags, double value = 0.0) override;

private:
    enum Slot
    {
        onSlot,
        loopSlot,
        modeSlot,
        fadeInSlot,
        fadeOutSlot,
        loopFadeSlot,
        highPassSlot,
        lowPassSlot,
        bandSlot,
        mixSlot
    };

    void reset() override;
    void apply (int slot, float v) override;
    void render (Block) override;
    void settle() override { level = levelStep > 0.0f ? 1.0f : 0.0f; }

    void updateTimes();
    void updateBands();
    int findFramesToRestart (int frame);
    void planRestart (int frames);
    Stereo nextSlowed();
    void countDown (int frame);

    LongRing<Stereo> line;
    BiquadUnit bandHighPass, bandLowPass, belowBand, aboveBand;
    Glide dry, wet, belowGain, aboveGain;
    double loopBeats = 1.0, loopFrames = 1.0;
    float lagPerFrame = 0.5f, lag = 0.0f, previousLag = 0.0f;
    float crossfade = 1.0f, crossfadeStep = 1.0f, level = 1.0f, levelStep = 0.0f;
    int framesToRestart = 0;
    bool hasJustRestarted = false, transportJumped = false;
};
} // namespace Belvik::Qz4M
