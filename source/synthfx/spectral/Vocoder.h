#pragma once

#include "synthfx/core/StereoEffect.h"
#include "synthfx/dsp/Filters.h"
#include "synthfx/dsp/Generators.h"
#include "synthfx/spectral/VocoderEngines.h"

namespace Belvik::Qz4M
{
/** One input speaks through the other. Above the bands, the speaker's treble gates that of the carrier.

    The output grows with the product of both levels and is not limited: hot inputs need lower vocoder mixes.
*/
class Vocoder final : public StereoEffect
{
public:
    Vocoder (qvDSP_Parent*, HostContext*);

private:
    enum Slot
    {
        modulatorSlot,
        modeSlot,
        bandsSlot,
        lowBandSlot,
        highBandSlot,
        spacingSlot,
        resonanceSlot,
        attackSlot,
        releaseSlot,
        formantSlot,
        modulatorMixSlot,
        modulatorHighSlot,
        vocoderMixSlot,
        vocoderHighSlot,
        carrierMixSlot
    };

    void reset() override;
    void apply (int slot, float v) override;
    void render (Block) override;

    void configure();
    void step (Stereo lowBands);

    BandVocoder analog;
    PredictiveVocoder digital;
    AllpassCrossover carrierSplit, modulatorSplit, outputFilter;
    OnePole<float> preEmphasis;
    Follower trebleEnvelope;
    Glide modulatorMix, modulatorHigh, vocoderHigh, carrierMix;
    ControlClock decimator;
    Stereo previousLowBands {};
    float held = 0.0f, bandGain = 0.0f;
    bool isDigital = false, isStale = true;
};
} // namespace Belvik::Qz4M
