#include "engine/instrument/PitchControls.h"

#include "engine/dsp/WholeNumbers.h"
#include "engine/instrument/MacroVoice.h"

namespace Vto
{
namespace
{
VtoPluginInfo const pitchControlsInfo { "@LayerGlobalOscParameters", "GlobalOsc", "", 10 };

std::string uidUnder (std::string const& layerUid) { return layerUid + ".oscGlobalParameters"; }

float semitonesAt (float v, int64_t range, bool whole)
{
    float const semitones = (2 * v - 1) * (float) range;
    return whole ? std::floor (semitones + 0.5f) : semitones;
}

struct PitchVoice : VtoOsc::OscVoice
{
    explicit PitchVoice (PitchControls* controls) : OscVoice (controls), settings (controls->getLayerSettings()) {}

    bool process (float**, float**, int, int) override { return held || sustainRelease != 0; }
    void noteOn (uint8_t channel, uint8_t key, uint8_t velocity) override { VtoVoice::noteOn (channel, key, velocity); }
    void setNote (uint8_t key, uint8_t velocity, bool restored) override
    {
        VtoVoice::setNote (key, velocity, restored);
    }
    void resetFade() override { VtoVoice::resetFade(); }
    void updateFrequency (float) override {}

    void updateOffsets()
    {
        float const transpose = paramValue (VtoOsc::pitch), shift = paramValue (VtoOsc::pitchShift);

        PitchOffsets offsets;
        offsets.transpose = semitonesAt (transpose, settings.globalTransposeRange, settings.quantizeGlobalTranspose);
        offsets.fineTune = (paramValue (VtoOsc::tune) - 0.5f) * (settings.fineTuneRange50 ? 1.0f : 2.0f);
        offsets.shift = semitonesAt (shift, settings.globalPitchShiftRange, settings.quantizeGlobalPitch);

        if (parent != nullptr)
            static_cast<VtoVoice*> (parent)->setPitchOffsets (offsets);
    }

    // The shift bends notes that sound; transpose and fine tune wait for the next one.
    void handleParameterChange (int index, float) override
    {
        updateOffsets();

        if (index == VtoOsc::pitchShift && parent != nullptr)
            for (auto* oscillator : static_cast<MacroVoice*> (parent)->oscillatorVoices)
                oscillator->updateShiftRatio();
    }

    LayerSettings const& settings;
};
} // namespace

PitchControls::PitchControls (VtoLayer& layer)
    : VtoOsc (layer.instrument, uidUnder (layer.getUid()), pitchControlsInfo), owner (layer)
{
    processingLevel = 0;
    takeRanges();

    parameters[tune].text = [this] (float v)
    { return std::to_string (wholeNumber ((2 * v - 1) * (owner.settings.fineTuneRange50 ? 50.0f : 100.0f))); };
}

void PitchControls::takeRanges()
{
    oscSettings.transposeMax = std::clamp (owner.settings.globalTransposeRange, -widestInterval, widestInterval);
    oscSettings.transposeMin = -oscSettings.transposeMax;
    oscSettings.pitchMax = std::clamp (owner.settings.globalPitchShiftRange, -widestInterval, widestInterval);
    oscSettings.pitchMin = -oscSettings.pitchMax;
    forEachVoice ([] (VtoVoice& voice) { static_cast<PitchVoice&> (voice).updateOffsets(); });
}

void PitchControls::start()
{
    VtoOsc::start();
    add (hub()->pluginUidChanged,
         [this] (Uid, Uid newUid)
         {
             if (newUid == owner.getUid())
                 changeUid (uidUnder (newUid));
         });
}

// They don't glide, so links are all that moves them.
void PitchControls::tickVoices()
{
    if (voicesWereLinked)
        VtoOsc::tickVoices();
}

Ostrak::IVoiceManager* PitchControls::createVoiceManager() { return makeVoices<PitchVoice> (this); }
} // namespace Vto
