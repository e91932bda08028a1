// "@Chorus": one triangle sweeps two delays in opposite directions, and each side gets some of the other, inverted.
// That cross-feed runs through the hosted effect and a notch.
#include "engine/dsp/DelayLine.h"
#include "engine/dsp/Transitions.h"
#include "engine/dsp/Waves.h"
#include "engine/plugins/Effect.h"

namespace Vto
{
namespace
{

struct ChorusSettings : Settings
{
    float minDelayTime = 1, maxDelayTime = 60;  // ms
    float minLfoSpeed = 0.1f, maxLfoSpeed = 20; // Hz
    float minCutoff = 1000, maxCutoff = 11000;  // Hz
    float dryWetDezipperTime = 50;              // ms

    ChorusSettings()
    {
        add ("minDelayTime", minDelayTime);
        add ("maxDelayTime", maxDelayTime);
        add ("minLfoSpeed", minLfoSpeed);
        add ("maxLfoSpeed", maxLfoSpeed);
        add ("minCutoff", minCutoff);
        add ("maxCutoff", maxCutoff);
        add ("dryWetDezipperTime", dryWetDezipperTime);
    }

    void afterReading (picojson::value const&) override
    {
        constexpr float longestDelay = 2000;

        for (auto* ms : { &minDelayTime, &maxDelayTime })
            *ms = std::clamp (*ms, 0.0f, longestDelay);
    }
};

/** Two zeros and no poles; with coefficients of 0 it passes everything. */
struct Notch
{
    Stereo last, beforeLast;

    Stereo process (Stereo x, float b1, float b2)
    {
        Stereo const y = x + last * b1 + beforeLast * b2;
        beforeLast = std::exchange (last, x);
        return y;
    }
};

class VtoChorus : public VtoEffect
{
public:
    enum
    {
        speed = firstOwnParameter,
        intensity,
        depth,
        tone,
        crossMix,
        toneQ
    };

    VtoChorus (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
        : VtoEffect (instrument, name, info)
    {
        useSettings (settings);

        addParameter (speed, "Speed", 0.5f,
                      [this] (float v) { return Ostrak::formatTwoDecimals (speedAt (v)) + " Hz"; });
        addParameter (intensity, "Intensity", 0.5f);
        addParameter (depth, "Depth", 0.5f);
        addParameter (tone, "Tone", 0.5f, [this] (float v) { return Ostrak::formatFrequency (toneAt (v)); });
        addParameter (crossMix, "Cross-mix", 0.5f);
        addParameter (toneQ, "Tone Q");
    }

    /** Ends at a sixteenth of the settings' range. */
    float speedAt (float v) const { return PowerLaw { settings.minLfoSpeed, settings.maxLfoSpeed, 4 }.at (v / 2); }

    float toneAt (float v)
    {
        return std::min (std::max (mix (settings.minCutoff, settings.maxCutoff, v), 1.0f), getSampleRate() / 2);
    }

    int framesAt (float v)
    {
        return (int) (mix (settings.minDelayTime, settings.maxDelayTime, v) * (getSampleRate() * 0.001f));
    }

    struct Voice : DryWetVoice
    {
        explicit Voice (VtoChorus* e) : DryWetVoice (e, e->settings.dryWetDezipperTime), effect (*e) {}

        void prepare() override
        {
            for (auto* line : { &left, &right })
                line->resize (std::max (effect.framesAt (0), effect.framesAt (1)));
        }

        void handleParameterChange (int index, float) override
        {
            if (index >= speed)
                update();
        }

        void noteOff (uint8_t, uint8_t, uint8_t) override {}

        void update()
        {
            float const perFrame = effect.getInverseSampleRate();

            lfo.increment = 2 * std::clamp (effect.speedAt (paramValue (speed)) * perFrame, 0.0f, 0.5f);
            halfRange.setTarget ((float) (effect.framesAt (paramValue (intensity)) - 1) / 2 - 1);

            float const cycles = effect.toneAt (paramValue (tone)) * perFrame, radius = paramValue (toneQ);
            crossFeed.set ({ 0.75f * paramValue (crossMix), -2 * cosineOfCycles (cycles) * radius, radius * radius });
        }

        void clearState() override
        {
            constexpr float glideMs = 200;

            DryWetVoice::clearState();
            left.clear();
            right.clear();
            notch = {};
            update();
            depthGlide.setTime (glideMs, effect.getSampleRate(), 3);
            depthGlide.snap (0);
            halfRange.setTime (glideMs, effect.getSampleRate(), 3);
            halfRange.snap();
            crossFeed.settle();
        }

        bool process (float** in, float** out, int offset, int frames) override
        {
            int position = 0;

            depthGlide.setTarget (paramValue (depth) / 2);

            Smoother::Block range (halfRange);

            crossFeed.duringPiece (
                offset, frames,
                [&] (auto next, int from, int count)
                {
                    mixFrames (in, out, from, count, wet(),
                               [&] (Stereo x)
                               {
                                   float const reach = depthGlide.next() * range.next(), sweep = lfo.tick();
                                   left.write (x[0]);
                                   right.write (x[1]);

                                   Stereo const delayed (left.read (1 + (1 + sweep) * reach),
                                                         right.read (1 + (1 - sweep) * reach));
                                   Stereo const fed = feedbackVoice != nullptr ? hosted (delayed, position++) : delayed;
                                   auto const [gain, b1, b2] = next().lane;
                                   Stereo const cross = notch.process (fed, b1, b2);
                                   return delayed - Stereo (cross[1], cross[0]) * gain;
                               });
                });
            return true;
        }

        Stereo hosted (Stereo frame, int position)
        {
            processFeedback (frame, position);
            return frame;
        }

        VtoChorus& effect;
        DelayLine left, right;
        SimpleLfo lfo { 0, 0, 1, LfoShape::triangle }; // runs on from note to note
        Notch notch;
        Smoother depthGlide, halfRange;     // the latter in frames
        Gliding<VSimd<float, 3>> crossFeed; // its gain, and the notch's coefficients
    };

    Ostrak::IVoiceManager* createVoiceManager() override { return makeVoices<Voice> (this); }

    ChorusSettings settings;
};

} // namespace

VtoEffect* newChorus (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new VtoChorus (instrument, name, info);
}

} // namespace Vto
