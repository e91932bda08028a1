// "@Decimator": lowers the sample rate by holding each value for some frames.
#include "engine/dsp/HalfBand.h"
#include "engine/plugins/Effect.h"

#include <fmt/format.h>

namespace Vto
{
namespace
{

struct DecimatorSettings : Settings
{
    float maxDownsamplingAmount = 32;
    bool oversample = false; // the hold then counts eighths of a frame

    DecimatorSettings()
    {
        add ("maxDownsamplingAmount", maxDownsamplingAmount);
        add ("oversample", oversample);
    }

    void afterReading (picojson::value const&) override
    {
        maxDownsamplingAmount = std::clamp (maxDownsamplingAmount, 0.0f, 1e6f); // a float still counts that far
    }
};

/** The amount's fraction moves where between two samples a value is taken, not how long it is held. */
struct Hold
{
    float counter = 0;
    Stereo held, previous;

    Stereo process (Stereo x, float amount)
    {
        if (++counter >= 0)
        {
            held = x * counter + previous * (1 - counter);
            counter = 1 - amount;
        }

        previous = x;
        return held;
    }
};

class DecimatorEffect : public VtoEffect
{
public:
    enum
    {
        amount = firstOwnParameter,
        spare
    };

    DecimatorEffect (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
        : VtoEffect (instrument, name, info)
    {
        useSettings (settings);

        addParameter (amount, "Amount", 0, [this] (float v) { return fmt::format ("{:2f}", amountAt (v)); });
        addParameter (spare, "Unused");
    }

    float amountAt (float v) const { return mix (1, settings.maxDownsamplingAmount, v); }

    struct Voice : DryWetRampVoice
    {
        explicit Voice (DecimatorEffect* e) : DryWetRampVoice (e), effect (*e) {}

        void clearState() override
        {
            hold = {};
            oversampler = {};
        }

        bool process (float** in, float** out, int offset, int frames) override
        {
            float const length = effect.amountAt (paramValue (amount));
            auto const decimate = [&] (Stereo x) { return hold.process (x, length); };

            mixFrames (in, out, offset, frames, wet(),
                       [&] (Stereo x)
                       { return effect.settings.oversample ? oversampler.process (x, decimate) : decimate (x); });
            return true;
        }

        DecimatorEffect& effect;
        Hold hold;
        Oversampler<Stereo, 3> oversampler;
    };

    Ostrak::IVoiceManager* createVoiceManager() override { return makeVoices<Voice> (this); }

    DecimatorSettings settings;
};

} // namespace

VtoEffect* newDecimator (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new DecimatorEffect (instrument, name, info);
}

} // namespace Vto
