// "@PeakLimiter": delays the sound by the attack time, so that the gain is down before a peak comes out.
#include "engine/dsp/DelayLine.h"
#include "engine/dsp/Dynamics.h"
#include "engine/dsp/Transitions.h"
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

/** Of the last values. They lie in two runs of that length: one that ends now and one that is cut off at its start. */
class SlidingMaximum
{
public:
    /** In prepare() only. */
    void resize (int longest) { sinceThen.resize ((size_t) std::max (longest, 1)); }

    int getLength() const { return length; }

    /** As if these had been the last values: valueAt (i) from the oldest, 0, to the newest. */
    template <class F>
    void restart (int newLength, F valueAt)
    {
        length = std::clamp (newLength, 1, (int) sinceThen.size());

        for (int i = 0; i < length; ++i)
            sinceThen[(size_t) i] = valueAt (i);

        beginRun();
    }

    float next (float x)
    {
        largest = std::max (largest, x);
        sinceThen[(size_t) position] = x;

        if (++position == length)
            beginRun();

        return std::max (largest, sinceThen[(size_t) position]);
    }

private:
    void beginRun()
    {
        for (int i = length - 1; i > 0; --i)
            sinceThen[(size_t) i - 1] = std::max (sinceThen[(size_t) i], sinceThen[(size_t) i - 1]);

        position = 0;
        largest = 0;
    }

    // The present run; from the position on, the largest from there to the end of the run before.
    ZeroedArray<float> sinceThen;
    int length = 1, position = 0;
    float largest = 0; // of the present run
};

float magnitudeOf (Stereo x, float least) { return std::max ({ least, std::abs (x[0]), std::abs (x[1]) }); }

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

    struct Voice : DryWetRampVoice
    {
        explicit Voice (PeakLimiterEffect* e) : DryWetRampVoice (e), effect (*e) {}

        void prepare() override
        {
            int const longest = std::max (effect.lookAheadAt (0), effect.lookAheadAt (1));
            line.resize (longest);
            peaks.resize (longest);
        }

        void handleParameterChange (int index, float) override
        {
            if (index == attack)
                lookAhead.set (std::max (effect.lookAheadAt (paramValue (attack)), 1));

            if (index >= attack)
                update();
        }

        void update()
        {
            // Four time constants fit into each time, so an attack is 98 % done when its peak leaves the line.
            auto const decayIn = [this] (float ms)
            {
                float const once = decayPerSample (ms, effect.getSampleRate());
                return once * once * once * once;
            };

            attackDecay = decayIn (effect.attackAt (paramValue (attack)));
            releaseDecay = decayIn (effect.releaseAt (paramValue (release)));
            ceilingGlide.set (decibelsToRatio (effect.thresholdAt (paramValue (threshold))));
        }

        void clearState() override
        {
            update();
            lookAhead.set (std::max (effect.lookAheadAt (paramValue (attack)), 1));
            lookAhead.settle (effect.getSampleRate());
            ceilingGlide.settle();
            line.clear();
            clearEnvelope();
        }

        void clearEnvelope()
        {
            level = 1;
            peaks.restart (lookAhead.present(), [] (int) { return 1.0f; });
        }

        [[gnu::flatten]] bool process (float** in, float** out, int offset, int frames) override
        {
            ceilingGlide.duringPiece (offset, frames,
                                      [&] (float now, int from, int count)
                                      {
                                          ceiling = now;
                                          lookAhead.duringPiece ([&] (auto& delayed)
                                                                 { render (in, out, from, count, delayed); });
                                      });

            if (! std::isfinite (level))
                clearEnvelope();

            return true;
        }

        template <class Delayed>
        void render (float** in, float** out, int offset, int frames, Delayed& delayed)
        {
            // The envelope lags behind a ceiling that was raised, which must not make the sound louder.
            float const highestGain = std::max (ceiling, 1.0f);

            // A peak is held until it comes out.
            if (int const length = lookAhead.present(); length != peaks.getLength())
                peaks.restart (length, [&] (int i) { return magnitudeOf (line.at (length - 1 - i), ceiling); });

            // Copies, which the output cannot touch.
            float const top = ceiling, rise = attackDecay, fall = releaseDecay;
            float now = level;

            mixFrames (in, out, offset, frames, wet(),
                       [&] (Stereo x)
                       {
                           float const peak = peaks.next (magnitudeOf (x, top));
                           float const before = std::exchange (now, peak + (now - peak) * (peak > now ? rise : fall));

                           delayed.nextFrame();
                           Stereo const late = delayed ([&] (int delay) { return line.within (delay - 1); });
                           line.write (x);
                           return late * std::min (highestGain, top / std::max (now, before));
                       });

            level = now;
        }

        PeakLimiterEffect& effect;
        DelayLineOf<Stereo> line;
        Crossfade<int> lookAhead; // frames
        Gliding<float> ceilingGlide;
        SlidingMaximum peaks;
        float attackDecay = 0, releaseDecay = 0, level = 1, ceiling = 1;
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
