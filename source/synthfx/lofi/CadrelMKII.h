#pragma once

#include "synthfx/lofi/DigitalDistortion.h"
#include "synthfx/lofi/DoubleVibrato.h"
#include "synthfx/lofi/ProfiledDistortion.h"
#include "synthfx/lofi/ProfiledEQ.h"
#include "synthfx/lofi/VinylNoise.h"
#include "synthfx/lofi/VolumeMods.h"

namespace Belvik::Qz4M
{
/** The six lo-fi effects in one chain, under one intensity. Their parameters follow its own in one row of slots. */
class CadrelMKII final : public StereoEffect
{
public:
    CadrelMKII (qvDSP_Parent*, HostContext*);

    const void* getData (uint32_t code, int64_t* size) override;
    int64_t getCount (uint32_t) override { return slotCount; }
    void setParameter (int64_t slot, float v) override;
    float getParameter (int64_t slot) override;
    ParameterDescriptor* getDescriptor (int64_t slot) override;
    /** Of the six effects; its own slots stay. */
    void resetToDefaults() override;

private:
    static constexpr int linkCount = 6;

    enum Slot
    {
        firstSwitchSlot,
        intensitySlot = linkCount,
        gainSlot,
        highPassSlot,
        lowPassSlot,
        widthSlot,
        ownSlotCount
    };

    struct ModuleSlot
    {
        qvDSP& module;
        const int depthOffsetSlot;
        bool isOn = false, isRunning = false;
        float mix = 0.0f;
    };

    /** The module that a slot beyond the own ones belongs to, or null, and its number there. */
    std::pair<qvDSP*, int64_t> locate (int64_t slot);

    void reset() override;
    void apply (int slot, float v) override;
    void render (Block) override;
    void settle() override;

    void runLink (ModuleSlot&, Block);
    Stereo runHighPass (Stereo x);
    Stereo runLowPass (Stereo x);

    DoubleVibrato vibrato;
    ProfiledDistortion distortion;
    DigitalDistortion digital;
    VinylNoise noise;
    VolumeMods volume;
    ProfiledEQ timbre;
    ModuleSlot chain[linkCount] {
        { vibrato, DoubleVibrato::depthOffsetSlot },     { distortion, ProfiledDistortion::depthOffsetSlot },
        { digital, DigitalDistortion::depthOffsetSlot }, { noise, VinylNoise::depthOffsetSlot },
        { volume, VolumeMods::depthOffsetSlot },         { timbre, ProfiledEQ::depthOffsetSlot }
    };
    std::vector<float> scratch[2];

    SmoothedBiquad oldHighPass, highPass, lowPass;
    ControlClock lowPassClock;
    Glide gain, width, highPassMix, lowPassMix;
    float highPassHertz = 0.0f, wantedHighPassHertz = 0.0f, highPassCrossfade = 1.0f;
    float lowPassHertz = 0.0f, wantedLowPassHertz = 0.0f;
    PeakMeter inputMeters[2], outputMeters[2];
};
} // namespace Belvik::Qz4M
