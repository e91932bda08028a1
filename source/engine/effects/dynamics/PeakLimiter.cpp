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

    /** As if these had been the last values: valueAt (i) from the oldest, 0, to the newest. Answers the largest. */
    template <class F>
    float restart (int newLength, F valueAt)
    {
        length = std::clamp (newLength, 1, (int) sinceThen.size());

        for (int i = 0; i < length; ++i)
            sinceThen[(size_t) i] = valueAt (i);

        beginRun();
        return sinceThen[0];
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

            for (auto& window : windows)
                window.resize (longest);
        }

        void handleParameterChange (int index, float) override
        {
            if (index >= release)
                update();
        }

        void update()
        {
            releaseDecay = decayIn (effect.releaseAt (paramValue (release)));
            ceilingGlide.set (decibelsToRatio (effect.thresholdAt (paramValue (threshold))));
        }

        // Four time constants fit into each time, so an attack is 98 % done when its peak leaves the line.
        float decayIn (float ms) const
        {
            float const once = decayPerSample (ms, effect.getSampleRate());
            return once * once * once * once;
        }

        void clearState() override
        {
            update();
            ceilingGlide.settle();
            line.clear();
            clearEnvelope();
        }

        void clearEnvelope()
        {
            lookAhead.set (begin (windows[0], [] (int) { return 1.0f; }));
            lookAhead.settle (effect.getSampleRate());
        }

        /** The peaks since the sound that comes out, and the envelope that makes its gain. */
        struct LookAhead
        {
            SlidingMaximum* peaks = nullptr;
            int delay = 0; // frames
            float decay = 0, level = 1;
        };

        int wantedDelay() { return std::max (effect.lookAheadAt (paramValue (attack)), 1); }

        /** With the gain down already for all that is going to come out. */
        template <class F>
        LookAhead begin (SlidingMaximum& window, F peakAt)
        {
            float const largest = window.restart (wantedDelay(), peakAt);
            return { &window, wantedDelay(), decayIn (effect.attackAt (paramValue (attack))), largest };
        }

        /** While the old and the new are both heard, each needs the gain for its own sound. */
        void followAttack()
        {
            int const delay = wantedDelay();

            if (delay != lookAhead.present().delay && lookAhead.isSettled())
                lookAhead.set (begin (windows[lookAhead.present().peaks == &windows[0] ? 1 : 0],
                                      [&] (int i) { return magnitudeOf (line.at (delay - 1 - i), ceiling); }));
        }

        [[gnu::flatten]] bool process (float** in, float** out, int offset, int frames) override
        {
            followAttack();
            ceilingGlide.duringPiece (offset, frames,
                                      [&] (auto now, int from, int count)
                                      {
                                          ceiling = now;
                                          lookAhead.duringPiece ([&] (auto& heard)
                                                                 { render (in, out, from, count, now, heard); });
                                      });

            if (! std::isfinite (lookAhead.present().level))
                clearEnvelope();

            return true;
        }

        template <class Ceiling, class Heard>
        void render (float** in, float** out, int offset, int frames, Ceiling& nextCeiling, Heard& heard)
        {
            // The envelope lags behind a ceiling that was raised, which must not make the sound louder.
            float const highestGain = std::max (ceiling, 1.0f);

            float const fall = releaseDecay; // a copy, which the output cannot touch

            mixFrames (in, out, offset, frames, wet(),
                       [&] (Stereo x)
                       {
                           float const top = nextCeiling(), magnitude = magnitudeOf (x, top);
                           heard.nextFrame();

                           Stereo const limited = heard (
                               [&] (LookAhead& ahead)
                               {
                                   float const peak = ahead.peaks->next (magnitude), before = ahead.level;
                                   ahead.level = peak + (before - peak) * (peak > before ? ahead.decay : fall);
                                   return line.within (ahead.delay - 1)
                                          * std::min (highestGain, top / std::max (ahead.level, before));
                               });

                           line.write (x);
                           return limited;
                       });
        }

        PeakLimiterEffect& effect;
        DelayLineOf<Stereo> line;
        SlidingMaximum windows[2]; // the second serves while a new look-ahead fades in
        Crossfade<LookAhead> lookAhead;
        Gliding<float> ceilingGlide;
        float releaseDecay = 0, ceiling = 1;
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
