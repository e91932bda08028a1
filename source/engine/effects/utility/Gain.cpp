// "@Gain": one factor on both channels, over a range of two segments that meet at a centre gain.
#include "engine/plugins/Effect.h"

namespace Vto
{
namespace
{

struct GainSettings : Settings
{
    float minGain = -1000, centerGain = 0, maxGain = 6; // dB with "Gain" at 0, 0.5 and 1
    bool linear = true;                                 // interpolate gains, not decibels
    bool invert = false;
    float dryWetDezipperTime = 50; // ms

    GainSettings()
    {
        add ("minGain", minGain);
        add ("maxGain", maxGain);
        add ("centerGain", centerGain);
        add ("linear", linear);
        add ("invert", invert);
        add ("dryWetDezipperTime", dryWetDezipperTime);
    }

    void afterReading (picojson::value const& json) override
    {
        for (auto* decibels : { &minGain, &centerGain, &maxGain })
            *decibels = std::min (*decibels, loudestSettingDb);

        if (! json.contains ("centerGain")) // older states have one straight range
            centerGain = middleOfRange();
    }

    float middleOfRange() const
    {
        if (! linear)
            return minGain / 2 + maxGain / 2;

        float const middle = (decibelsToGain (minGain) + decibelsToGain (maxGain)) / 2;
        return middle > 0 ? gainToDecibels (middle) : -96;
    }
};

class GainEffect : public VtoEffect
{
public:
    enum
    {
        gain = firstOwnParameter
    };

    GainEffect (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
        : VtoEffect (instrument, name, info)
    {
        useSettings (settings);

        addParameter (gain, "Gain", 0.5f, [this] (float v) { return gainToDecibelText (gainAt (v)); });
        parameters[gain].bipolar = [this] { return settings.minGain + settings.maxGain == 0; };
    }

    float gainAt (float v) const
    {
        return v > 0.5f ? gainBetween (settings.centerGain, settings.maxGain, 2 * v - 1)
                        : gainBetween (settings.minGain, settings.centerGain, 2 * v);
    }

    float gainBetween (float lowDb, float highDb, float position) const
    {
        return settings.linear ? mix (decibelsToGain (lowDb), decibelsToGain (highDb), position)
                               : decibelsToGain (mix (lowDb, highDb, position));
    }

    struct Voice : VtoVoice
    {
        explicit Voice (GainEffect* e) : VtoVoice (e), effect (*e) {}

        void handleParameterChange (int index, float) override
        {
            if (index != gain && index != dryWet)
                return;

            float const wet = effect.gainAt (paramValue (gain)) * (effect.settings.invert ? -1.0f : 1.0f);
            factor.setTarget (mix (1, wet, paramValue (dryWet)));
        }

        void clearState() override
        {
            factor.setTime (effect.settings.dryWetDezipperTime, effect.getSampleRate());
            factor.snap();
        }

        bool process (float** in, float** out, int offset, int frames) override
        {
            Smoother::Block now (factor);
            forEachFrame (in, out, offset, frames, [&] (Stereo x) { return x * now.next(); });
            return true;
        }

        GainEffect& effect;
        Smoother factor; // gain and "Dry/Wet" in one
    };

    Ostrak::IVoiceManager* createVoiceManager() override { return makeVoices<Voice> (this); }

    GainSettings settings;
};

} // namespace

VtoEffect* newGain (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new GainEffect (instrument, name, info);
}

} // namespace Vto
