// "@Bitcrush": truncates the signal to a grid of 2 to 2^24 steps for each unit.
#include "engine/dsp/HalfBand.h"
#include "engine/plugins/Effect.h"

namespace Vto
{
namespace
{

struct BitCrushSettings : Settings
{
    bool lowresScaling = false; // more of the travel of "Bits" falls on the coarse grids
    float maxGain = 18;         // dB
    bool oversample = false;
    float dryWetDezipperTime = 50; // ms

    BitCrushSettings()
    {
        add ("lowresScaling", lowresScaling);
        add ("maxGain", maxGain);
        add ("oversample", oversample);
        add ("dryWetDezipperTime", dryWetDezipperTime);
    }

    void afterReading (picojson::value const&) override
    {
        maxGain = std::clamp (maxGain, -loudestSettingDb, loudestSettingDb);
    }
};

/** Towards zero, without a library call. From 2^23 on every float is whole. */
float truncated (float x) { return std::abs (x) < 1 << 23 ? (float) (int) x : x; }

class BitCrushEffect : public VtoEffect
{
public:
    enum
    {
        bits = firstOwnParameter,
        gain
    };

    BitCrushEffect (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
        : VtoEffect (instrument, name, info)
    {
        useSettings (settings);

        addParameter (bits, "Bits", 0.5f, [this] (float v) { return Ostrak::formatTwoDecimals (bitsAt (v)); });
        addParameter (gain, "Gain", 0, [this] (float v) { return gainToDecibelText (gainAt (v)); });
    }

    float bitsAt (float v) const { return std::pow (24.0f, settings.lowresScaling ? v * v : v); }
    float gainAt (float v) const { return decibelsToRatio (v * settings.maxGain); }

    struct Voice : DryWetVoice
    {
        explicit Voice (BitCrushEffect* e) : DryWetVoice (e, e->settings.dryWetDezipperTime), effect (*e) {}

        void handleParameterChange (int index, float) override
        {
            if (index >= bits)
                update();
        }

        void update()
        {
            steps = std::exp2 (effect.bitsAt (paramValue (bits)));
            drive = effect.gainAt (paramValue (gain));
        }

        void clearState() override
        {
            DryWetVoice::clearState();
            update();
            oversampler = {};
        }

        bool process (float** in, float** out, int offset, int frames) override
        {
            float const step = 1 / steps, undrive = 1 / drive;
            auto const quantise = [&] (Stereo x) { return each (x * steps, truncated) * step; };

            // Only the plain path takes the drive out again.
            if (effect.settings.oversample)
                mixFrames (in, out, offset, frames, wet(),
                           [&] (Stereo x) { return oversampler.process (x * drive, quantise); });
            else
                mixFrames (in, out, offset, frames, wet(), [&] (Stereo x) { return quantise (x * drive) * undrive; });

            return true;
        }

        BitCrushEffect& effect;
        Oversampler<Stereo, 3> oversampler;
        float steps = 2, drive = 1;
    };

    Ostrak::IVoiceManager* createVoiceManager() override { return makeVoices<Voice> (this); }

    BitCrushSettings settings;
};

} // namespace

VtoEffect* newBitCrush (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new BitCrushEffect (instrument, name, info);
}

} // namespace Vto
