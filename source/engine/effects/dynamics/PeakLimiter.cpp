// "@PeakLimiter": delays the sound by the attack time, so that the gain is down before a peak comes out.
#include "engine/dsp/DelayLine.h"
#include "engine/dsp/Dynamics.h"
#include "engine/plugins/Effect.h"

namespace Vto
{
namespace
{

struct PeakLimiterSettings : Settings
{
    float minAttack = 1, maxAttack = 150, minRelease = 10, maxRelease = 300; // ms
    float minThreshold = -36;                                                // dB with "Threshold" at 1

    PeakLimiterSettings()
    {
        add ("minAttack", minAttack);
        add ("maxAttack", maxAttack);
        add ("minRelease", minRelease);
        add ("maxRelease", maxRelease);
        add ("minThreshold", minThreshold);
    }

    void afterReading (picojson::value const&) override
    {
        constexpr float longestAttack = 2000;

        for (auto* ms : { &minAttack, &maxAttack })
            *ms = std::clamp (*ms, 0.0f, longestAttack);

        minThreshold = std::clamp (minThreshold, -loudestSettingDb, loudestSettingDb);
    }
};

/** Follows a peak that is held for the length of the look-ahead. */
struct PeakEnvelope
{
    float attack = 0, release = 0, peak = 1, level = 1;
    int holdFrames = 0, framesHeld = 0;

    float follow (float magnitude)
    {
        if (++framesHeld >= holdFrames || magnitude > peak)
        {
            framesHeld = 0;
            peak = magnitude;
        }
        return level = peak + (level - peak) * (peak > level ? attack : release);
    }

    void clear()
    {
        framesHeld = 0;
        peak = level = 1;
    }
};

class PeakLimiterEffect : public VtoEffect
{
public:
    enum
    {
        attack = firstOwnParameter,
        release,
        threshold
    };

    PeakLimiterEffect (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
        : VtoEffect (instrument, name, info)
    {
        useSettings (settings);

        addParameter (attack, "Attack", 0, [this] (float v) { return Ostrak::formatTime (attackAt (v) * 0.001f); });
        addParameter (release, "Release", 0.5f,
                      [this] (float v) { return Ostrak::formatTime (releaseAt (v) * 0.001f); });
        addParameter (threshold, "Threshold", 0.5f,
                      [this] (float v) { return Ostrak::formatDecibels (thresholdAt (v)); });
    }

    float attackAt (float v) const { return mix (settings.minAttack, settings.maxAttack, v); }
    float releaseAt (float v) const { return mix (settings.minRelease, settings.maxRelease, v); }
    float thresholdAt (float v) const { return mix (0, settings.minThreshold, v); }
    int lookAheadAt (float v) { return (int) (attackAt (v) * getSampleRate() * 0.001f); }

    struct Voice : VtoVoice
    {
        explicit Voice (PeakLimiterEffect* e) : VtoVoice (e), effect (*e) {}

        void prepare() override
        {
            for (auto* line : { &left, &right })
                line->resize (std::max (effect.lookAheadAt (0), effect.lookAheadAt (1)));
        }

        void handleParameterChange (int index, float) override
        {
            if (index >= attack)
                update();
        }

        void update()
        {
            // Four time constants fit into each time, so an attack is 98 % done when its peak leaves the lines.
            auto const decayIn = [this] (float ms)
            {
                float const once = decayPerSample (ms, effect.getSampleRate());
                return once * once * once * once;
            };

            envelope.holdFrames = effect.lookAheadAt (paramValue (attack));
            envelope.attack = decayIn (effect.attackAt (paramValue (attack)));
            envelope.release = decayIn (effect.releaseAt (paramValue (release)));
            ceiling = decibelsToRatio (effect.thresholdAt (paramValue (threshold)));
        }

        void clearState() override
        {
            update();
            envelope.clear();
            left.clear();
            right.clear();
        }

        bool process (float** in, float** out, int offset, int frames) override
        {
            // The envelope lags behind a ceiling that was raised, which must not make the sound louder.
            float const highestGain = std::max (ceiling, 1.0f);

            mixFrames (
                in, out, offset, frames, paramValue (dryWet),
                [&] (Stereo x)
                {
                    float const level = envelope.follow (std::max ({ ceiling, std::abs (x[0]), std::abs (x[1]) }));
                    Stereo const delayed (left.at (envelope.holdFrames - 1), right.at (envelope.holdFrames - 1));
                    left.write (x[0]);
                    right.write (x[1]);
                    return delayed * std::min (highestGain, ceiling / level);
                });

            if (! std::isfinite (envelope.level))
                envelope.clear();

            return true;
        }

        PeakLimiterEffect& effect;
        PeakEnvelope envelope;
        DelayLine left, right;
        float ceiling = 1;
    };

    Ostrak::IVoiceManager* createVoiceManager() override { return makeVoices<Voice> (this); }

    PeakLimiterSettings settings;
};

} // namespace

VtoEffect* newPeakLimiter (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new PeakLimiterEffect (instrument, name, info);
}

} // namespace Vto
