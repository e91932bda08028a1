// "@Waveguide": a tuned resonator that the input excites. The wave runs out along one line and, damped, back along
// another. Each is one period of "Pitch" long, so the loop sounds an octave below.
#include "engine/dsp/NoteCutoff.h"
#include "engine/dsp/OnePole.h"
#include "engine/dsp/Transitions.h"
#include "engine/effects/delay/DelayLines.h"
#include "engine/plugins/Effect.h"

namespace Vto
{
namespace
{

struct WaveguideSettings : Settings
{
    float minFeedback = -0.25f, maxFeedback = 0.25f;         // from the output to the input
    float minCoupling = 0.9f, maxCoupling = 1;               // the gain of the loop
    float minCutoff = 10, maxCutoff = 8000;                  // Hz
    float dryWetDezipperTime = 100, pitchDezipperTime = 100; // ms

    WaveguideSettings()
    {
        add ("minFeedback", minFeedback);
        add ("maxFeedback", maxFeedback);
        add ("minCoupling", minCoupling);
        add ("maxCoupling", maxCoupling);
        add ("minCutoff", minCutoff);
        add ("maxCutoff", maxCutoff);
        add ("dryWetDezipperTime", dryWetDezipperTime);
        add ("pitchDezipperTime", pitchDezipperTime);
    }

    void afterReading (picojson::value const&) override
    {
        constexpr float largest = 1e6f;

        for (auto* end : { &minFeedback, &maxFeedback, &minCoupling, &maxCoupling, &minCutoff, &maxCutoff })
            *end = std::clamp (*end, -largest, largest);
    }
};

class VtoWaveguide : public VtoEffect
{
public:
    enum
    {
        pitch = firstOwnParameter,
        damping,
        coupling,
        feedback,
        scaling
    };

    VtoWaveguide (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
        : VtoEffect (instrument, name, info)
    {
        useSettings (settings);

        addParameter (pitch, "Pitch", 0.5f);
        addParameter (damping, "Damping", 0.5f, [this] (float v) { return Ostrak::formatFrequency (cutoffAt (v)); });
        addParameter (coupling, "Coupling");
        addParameter (feedback, "Feedback", 0.5f);
        addParameter (scaling, "Scaling", 0.53333336f, [] (float v) { return gainToDecibelText (inputGainAt (v)); });

        parameters[coupling].bipolar = [this] { return settings.minCoupling + settings.maxCoupling == 0; };
        parameters[feedback].bipolar = [this] { return settings.minFeedback + settings.maxFeedback == 0; };
    }

    float cutoffAt (float v) const { return mix (settings.minCutoff, settings.maxCutoff, v); }
    static float inputGainAt (float v) { return mix (0.25f, 1, v); }

    struct Voice : DryWetVoice
    {
        explicit Voice (VtoWaveguide* e) : DryWetVoice (e, e->settings.dryWetDezipperTime), effect (*e) {}

        void prepare() override
        {
            constexpr float lowestHz = 8; // just below the lowest key

            for (auto* lines : { &outward, &back })
                lines->resize ((int) (effect.getSampleRate() / lowestHz));
        }

        void handleParameterChange (int index, float value) override
        {
            if (index == pitch)
                frequency.setTarget (NoteCutoff().at (value));
            else if (index == damping || index == coupling || index == feedback)
                strides.start();
            else if (index == scaling)
                inputGain.set (inputGainAt (value));
        }

        void noteOff (uint8_t, uint8_t, uint8_t) override {}

        void clearState() override
        {
            DryWetVoice::clearState();
            frequency.setTime (effect.settings.pitchDezipperTime, effect.getSampleRate(), 3);
            frequency.snap (NoteCutoff().at (paramValue (pitch)));
            period = 0;
            outward.clear();
            back.clear();
            lowPass = {};
            dcBlocker = {};
            dcBlocker.setCutoff (20, effect.getSampleRate());
            returned = Quad {};
            followKnobs (1);
            strides.end();
            inputGain.settle();
        }

        void followKnobs (float share)
        {
            auto const& ranges = effect.settings;
            approach (outputGain, mix (ranges.minFeedback, ranges.maxFeedback, paramValue (feedback)), share);
            approach (loopGain, mix (ranges.minCoupling, ranges.maxCoupling, paramValue (coupling)), share);
            approach (cutoff, effect.cutoffAt (paramValue (damping)), share);
            lowPass.setCutoff (cutoff / effect.getSampleRate());
        }

        bool process (float** in, float** out, int offset, int frames) override
        {
            inputGain.duringPiece (offset, frames,
                                   [&] (auto gain, int from, int count)
                                   {
                                       strides.duringPiece (
                                           from, count, [this] (float share) { followKnobs (share); },
                                           [&] (int at, int n) { render (in, out, at, n, gain); });
                                   });
            return true;
        }

        template <class Gain>
        [[gnu::flatten]] void render (float** in, float** out, int offset, int frames, Gain& fromInput)
        {
            float const fromOutput = outputGain, fromLoop = loopGain;
            float const rate = effect.getSampleRate();
            Smoother::Block hz (frequency);

            // The wave is heard to return a frame late, which tunes the loop: beyond 48 kHz by as many as last as long.
            Quad const lateness = quadOf (std::max (rate / 48000, 1.0f) - 1);

            mixFrames (in, out, offset, frames, wet(),
                       [&] (Stereo x)
                       {
                           // A line that shortens squeezes the wave in it, which clicks if it is sudden. So none loses
                           // more of its length with a frame than the glide does of its way.
                           period = std::max (rate / hz.next(), period * frequency.coefficient);
                           Quad const delay = quadOf (period);
                           Quad const excitation =
                               softClip ((dcBlocker.lastOut * fromOutput + quadOf (x)) * fromInput());
                           outward.write (softClip (excitation + returned));

                           Quad const arrived = outward.read (delay);
                           back.write (lowPass.lowPass (arrived * fromLoop));
                           returned = back.read (delay + lateness);
                           return stereoOf (dcBlocker.process (arrived));
                       });
        }

        VtoWaveguide& effect;
        Smoother frequency; // Hz
        float period = 0;   // frames
        Strides strides;
        float outputGain = 0, loopGain = 0, cutoff = 0; // on their way to what the knobs say
        Gliding<float> inputGain;
        DelayLines<2> outward, back;
        OnePole<Quad> lowPass;
        DcBlocker<Quad> dcBlocker;
        Quad returned {};
    };

    Ostrak::IVoiceManager* createVoiceManager() override { return makeVoices<Voice> (this); }

    WaveguideSettings settings;
};

} // namespace

VtoEffect* newWaveguide (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new VtoWaveguide (instrument, name, info);
}

} // namespace Vto
