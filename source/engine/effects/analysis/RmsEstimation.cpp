// "@RMSEST": publishes the RMS level of its input, scaled so that a full-scale sine reads 1.
#include "engine/dsp/Dynamics.h"
#include "engine/effects/analysis/Listening.h"
#include "engine/plugins/Links.h"

namespace Vto
{
namespace
{

struct RmsEstimationSettings : SourceSettings
{
    PowerLaw windowMs { 1, 10 };

    RmsEstimationSettings()
    {
        add ("minWindow", windowMs.min);
        add ("maxWindow", windowMs.max);
    }
};

class RmsEstimationEffect : public VtoEffect, public VtoQmodSource
{
public:
    enum
    {
        window = firstOwnParameter
    };

    RmsEstimationEffect (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
        : VtoEffect (instrument, name, info)
    {
        useSettings (settings);
        addQmodValue ("RMS");
        addParameter (window, "Window", 0,
                      [this] (float v) { return Ostrak::formatTime (settings.windowMs.at (v) * 0.001f); });
    }

    struct Voice : ListeningVoice
    {
        static constexpr float silence = 1e-25f; // keeps the mean clear of denormal numbers

        explicit Voice (RmsEstimationEffect* e) : ListeningVoice (e), effect (*e), settings (e->settings) {}

        void handleParameterChange (int index, float value) override
        {
            // The share of the old mean that is left after one sample; a longer window brings it
            // nearer to 1.
            if (index == window)
                keep = decayPerSample (settings.windowMs.at (value), effect.getSampleRate());
        }

        void clearState() override
        {
            // Restarts at the floor and not at 0, as listen also does after a mean that is not
            // finite.
            meanSquare = silence;
            effect.values[0] = 0;
        }

        void listen (float** in, int frames) override
        {
            // pairOf would read an unknown number as both sides.
            if (! settings.hasSource())
                return clearState();

            auto const [a, b] = settings.pairOf (in);
            float mean = meanSquare;

            for (int i = 0; i < frames; ++i)
            {
                // The squares are added and not halved, which gives the scale: a full-scale sine
                // has a mean square of 0.5 on each side, so the sum is 1 and so is its root. A
                // single side counts twice and reads the same.
                float const power = a[i] * a[i] + b[i] * b[i] + silence;
                mean = (mean - power) * keep + power;
            }

            meanSquare = std::isfinite (mean) ? mean : silence;
            // A steady input of 1 on both sides has a mean of 2 and a root of 1.41, so the
            // published value needs the cap; the mean itself keeps its full size.
            effect.values[0] = std::min (std::sqrt (meanSquare), 1.0f);
        }

        RmsEstimationEffect& effect;
        RmsEstimationSettings const& settings;
        // With keep at 0 the mean is just the power of the last sample, until the window parameter
        // arrives.
        float keep = 0, meanSquare = silence;
    };

    Ostrak::IVoiceManager* createVoiceManager() override { return makeVoices<Voice> (this); }

private:
    RmsEstimationSettings settings;
};

} // namespace

VtoEffect* newRmsEstimation (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new RmsEstimationEffect (instrument, name, info);
}

} // namespace Vto
