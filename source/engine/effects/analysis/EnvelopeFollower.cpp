// "@ENVFL": publishes the peak level of its input, followed with an attack and a release time.
#include "engine/dsp/Dynamics.h"
#include "engine/effects/analysis/Listening.h"
#include "engine/framework/Finite.h"
#include "engine/plugins/Links.h"

namespace Vto
{
namespace
{

struct EnvelopeFollowerSettings : SourceSettings
{
    PowerLaw attackMs { 0, 150 }, releaseMs { 10, 300 };
    float maxGain = 24; // dB

    EnvelopeFollowerSettings()
    {
        add ("minAttack", attackMs.min);
        add ("maxAttack", attackMs.max);
        add ("minRelease", releaseMs.min);
        add ("maxRelease", releaseMs.max);
        add ("maxGain", maxGain);
    }

    // Caps the gain from above only; a smaller or even negative value stays as it was read.
    void afterReading (picojson::value const&) override { maxGain = std::min (maxGain, loudestSettingDb); }
};

class EnvelopeFollowerEffect : public VtoEffect, public VtoQmodSource
{
public:
    enum
    {
        attack = firstOwnParameter,
        release,
        preGain
    };

    EnvelopeFollowerEffect (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
        : VtoEffect (instrument, name, info)
    {
        useSettings (settings);
        addQmodValue ("Env");
        addTime (attack, "Attack", settings.attackMs);
        addTime (release, "Release", settings.releaseMs);

        // Text and range ask for maxGain when they are called, so they follow a value that is read
        // after this constructor. At 24 dB a parameter of 0.5 shows 12.
        addParameter (preGain, "Pre-Gain", 0,
                      [this] (float v) { return Ostrak::formatTwoDecimals (settings.maxGain * v) + " dB"; })
            .range = [this] { return std::pair (0.0f, settings.maxGain); };
    }

    struct Voice : ListeningVoice
    {
        static constexpr float silence = 1e-25f; // keeps the level clear of denormal numbers

        explicit Voice (EnvelopeFollowerEffect* e) : ListeningVoice (e), effect (*e), settings (e->settings) {}

        void handleParameterChange (int index, float value) override
        {
            if (index == attack)
                rising = decayPerSample (settings.attackMs.at (value), effect.getSampleRate());
            else if (index == release)
                falling = decayPerSample (settings.releaseMs.at (value), effect.getSampleRate());
            else if (index == preGain)
                gain = decibelsToRatio (settings.maxGain * value);
        }

        void clearState() override { effect.values[0] = level = 0; }

        void listen (float** in, int frames) override
        {
            // pairOf would take an unknown number for both sides, so that case has to leave first.
            if (! settings.hasSource())
                return clearState();

            auto const [a, b] = settings.pairOf (in);
            float now = level;

            for (int i = 0; i < frames; ++i)
            {
                // The mean size of the two sides, after the gain: 0.8 and -0.2 give 0.5 at a gain
                // of 1, and a single side, heard twice, keeps its own size.
                float const x = (std::abs (a[i]) + std::abs (b[i])) * (gain * 0.5f) + silence;
                // Keeps a share of the distance to x: from 0.2 towards 1, with rising at 0.9, the
                // level reaches 0.28.
                now = (now - x) * (now < x ? rising : falling) + x;
            }

            // Each sample builds on the one before, so a NaN or an infinity would otherwise stay
            // in the level from block to block.
            level = Ostrak::finiteOrZero (now);
            // Only the published value is held to 1. A level of 2.5 has to fall below 1 before a
            // modulator sees it move.
            effect.values[0] = std::clamp (level - silence, 0.0f, 1.0f);
        }

        EnvelopeFollowerEffect& effect;
        EnvelopeFollowerSettings const& settings;
        // While rising and falling are still 0, the level jumps straight to each sample.
        float rising = 0, falling = 0, gain = 1, level = 0;
    };

    Ostrak::IVoiceManager* createVoiceManager() override { return makeVoices<Voice> (this); }

private:
    // The lambdas hold ms by reference, so it must be a member of settings and not a temporary.
    // The factor turns milliseconds into seconds.
    void addTime (int index, std::string const& name, PowerLaw const& ms)
    {
        addParameter (index, name, 0, [&ms] (float v) { return Ostrak::formatTime (ms.at (v) * 0.001f); }).range = [&ms]
        { return std::pair (ms.min, ms.max); };
    }

    EnvelopeFollowerSettings settings;
};

} // namespace

VtoEffect* newEnvelopeFollower (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new EnvelopeFollowerEffect (instrument, name, info);
}

} // namespace Vto
