// "@Phaser": six swept allpasses with feedback, added to the signal. The two sides sweep half a period apart.
#include "engine/dsp/Rotators.h"
#include "engine/dsp/Shapers.h"
#include "engine/dsp/Transitions.h"
#include "engine/plugins/Effect.h"
#include "engine/plugins/Tempo.h"

namespace Vto
{
namespace
{

struct PhaserSettings : Settings
{
    float feedbackDezipperTime = 20, dryWetDezipperTime = 50; // ms
    float minLfoFrequency = 0.01f, maxLfoFrequency = 10;      // Hz

    PhaserSettings()
    {
        add ("feedbackDezipperTime", feedbackDezipperTime);
        add ("minLfoFrequency", minLfoFrequency);
        add ("maxLfoFrequency", maxLfoFrequency);
        add ("dryWetDezipperTime", dryWetDezipperTime);
    }

    void afterReading (picojson::value const&) override
    {
        constexpr float fastest = 1000; // the oscillator loses its circle towards half the sample rate

        for (auto* hz : { &minLfoFrequency, &maxLfoFrequency })
            *hz = std::clamp (*hz, 0.0f, fastest);
    }

    PowerLaw speedLaw() const { return { minLfoFrequency, maxLfoFrequency, 4 }; }
};

/** First-order sections in series: the last output of one is the last input of the next. */
struct AllpassChain
{
    static constexpr int numSections = 6;

    Stereo last[numSections + 1];

    Stereo output() const { return last[numSections]; }

    Stereo process (Stereo x, Stereo coefficient)
    {
        for (int i = 0; i < numSections; ++i)
            x = coefficient * (x - last[i + 1]) + std::exchange (last[i], x);

        return last[numSections] = x;
    }
};

class VtoPhaser : public VtoEffect
{
public:
    enum
    {
        speed = firstOwnParameter,
        depth,
        feedback,
        dirt
    };

    VtoPhaser (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
        : VtoEffect (instrument, name, info)
    {
        useSettings (settings);

        auto& row =
            addParameter (speed, "Speed", 0.5f, [this] (float v) { return hzText (*this, v, settings.speedLaw()); });
        row.range = [this] { return std::pair (settings.minLfoFrequency, settings.maxLfoFrequency); };
        row.fromDisplay = [this] (float hz) { return std::min (settings.speedLaw().valueOf (hz), 1.0f); };

        addParameter (depth, "Depth", 0.5f);
        addParameter (feedback, "Feedback", 0.5f);
        addParameter (dirt, "Dirt");
    }

    struct Voice : DryWetVoice
    {
        explicit Voice (VtoPhaser* e) : DryWetVoice (e, e->settings.dryWetDezipperTime), effect (*e) {}

        void handleParameterChange (int index, float value) override
        {
            if (index == speed)
                updateSpeed();
            else if (index == feedback)
                loopGain.setTarget (PowerLaw { 0.98f, 0, 3 }.at (1 - value));
            else if (index == depth)
                amount.set (value);
            else if (index == dirt)
                dirtiness.set (value);
        }

        void tempoChanged (float) override { updateSpeed(); }
        void tempoSyncChanged (bool) override { updateSpeed(); }
        void noteOff (uint8_t, uint8_t, uint8_t) override {}

        // The sweep follows the oscillator's magnitude, so that turns at half the speed.
        void updateSpeed()
        {
            float const hz = hzAt (effect, paramValue (speed), effect.settings.speedLaw());
            lfo.coefficient = 2 * std::sin (pi * hz / 2 * effect.getInverseSampleRate());
        }

        void clearState() override
        {
            DryWetVoice::clearState();
            chain = {};
            lfo = {};
            updateSpeed();
            loopGain.setTime (effect.settings.feedbackDezipperTime, effect.getSampleRate());
            loopGain.snap();
            amount.settle();
            dirtiness.settle();
        }

        [[gnu::flatten]] bool process (float** in, float** out, int offset, int frames) override
        {
            Smoother::Block gain (loopGain);

            amount.duringPiece (offset, frames,
                                [&] (auto added, int start, int length)
                                {
                                    dirtiness.duringPiece (start, length,
                                                           [&] (auto dirty, int from, int count)
                                                           { render (in, out, from, count, gain, added, dirty); });
                                });

            if (! std::isfinite (chain.output()[0] + chain.output()[1]))
                chain = {};

            return true;
        }

        template <class Added, class Dirty>
        void render (float** in, float** out, int offset, int frames, Smoother::Block& gain, Added& added, Dirty dirty)
        {
            constexpr float headroom = 4;
            float const r = 44100 / effect.getSampleRate();

            mixFrames (in, out, offset, frames, wet(),
                       [&] (Stereo x)
                       {
                           lfo.next();

                           // The sweep is that of 44.1 kHz, moved to the same frequencies by the bilinear transform.
                           Stereo const swept = -0.5f - 0.4f * abs (Stereo (lfo.cosine, lfo.sine));
                           Stereo const coefficient = ((1 + r) * swept + (r - 1)) / ((r - 1) * swept + (r + 1));

                           Stereo const dry = x / headroom;
                           Stereo const clean = chain.process (dry + chain.output() * gain.next(), coefficient);
                           Stereo const square = clean * clean;
                           Stereo const bent = (square * (0.375f * square - 1.25f) + 1.875f) * clean; // flat at 1
                           return each (dry + (clean + (bent - clean) * dirty()) * added(), softClip) * headroom;
                       });
        }

        VtoPhaser& effect;
        MagicCircle lfo;
        AllpassChain chain;
        Smoother loopGain;
        Gliding<float> amount, dirtiness;
    };

    Ostrak::IVoiceManager* createVoiceManager() override { return makeVoices<Voice> (this); }

    PhaserSettings settings;
};

} // namespace

VtoEffect* newPhaser (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new VtoPhaser (instrument, name, info);
}

} // namespace Vto
