#pragma once

#include "synthfx/core/StereoEffect.h"
#include "synthfx/dsp/Followers.h"
#include "synthfx/dsp/Ring.h"
#include "synthfx/dsp/TwoPole.h"
#include "synthfx/modulation/Sweep.h"

#include <array>

namespace Belvik::Qz4M
{
/** Three, four or six voices above a low cut; what lies below it passes dry. */
class MultiChorus final : public StereoEffect
{
public:
    MultiChorus (qvDSP_Parent*, HostContext*);

private:
    enum Slot
    {
        rateSlot,
        depthSlot,
        delaySlot,
        widthSlot,
        lowCutSlot,
        voicesSlot,
        waveSlot,
        mixSlot
    };
    enum Voices
    {
        three,
        four,
        six
    };

    using Delays = std::array<Stereo, 3>;

    void reset() override;
    void apply (int slot, float v) override;
    void render (Block) override;
    void settle() override;

    /** Six triangle voices run in two stages: one pair feeds the other two. */
    bool isCascade() const { return voices == six && ! isRounded; }
    void glide (float amount);
    Delays getSideBySideDelays (float phase) const;
    Delays getCascadeDelays (float phase) const;
    void steerVoices();
    Stereo readPair (size_t pair, const Ring<float>& left, const Ring<float>& right);
    Stereo runSideBySide (Stereo x);
    Stereo runCascade (Stereo x);

    Ring<float> lines[2];
    std::array<GlidingTap, 6> taps;
    SweepLfo lfo;
    ControlClock clock;
    TwoPole<Stereo> splitter;
    OnePole<Stereo> trebleLift; ///< makes up for the loss of the interpolation
    Glide fade, narrowing, dry, wet;
    float depth = 0.0f, delay = 0.0f, lowCut = 0.0f, wantedLowCut = 0.0f;
    int voices = four;
    bool isRounded = true;
};
} // namespace Belvik::Qz4M
