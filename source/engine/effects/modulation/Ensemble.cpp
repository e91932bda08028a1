// "@Ensemble": three taps around a centre delay, swept at three phases of a slow and a fast sine.
#include "engine/dsp/DelayLine.h"
#include "engine/dsp/Rotators.h"
#include "engine/dsp/Transitions.h"
#include "engine/plugins/Effect.h"

namespace Vto
{
namespace
{
constexpr float longestDelay = 1000; // ms

struct EnsembleSettings : Settings
{
    float minLfoSpeed = 0.1f, maxLfoSpeed = 0.5f;                    // Hz, of the slow sine
    float lfoFreqRatio = 16.5f;                                      // the fast one to the slow one
    float lfoMaxAmountRatio = 4;                                     // the largest weight of either
    float maxDepth = 0.3f, centerTime = 12, depthSmoothingTime = 30; // ms

    EnsembleSettings()
    {
        add ("minLfoSpeed", minLfoSpeed);
        add ("maxLfoSpeed", maxLfoSpeed);
        add ("maxDepth", maxDepth);
        add ("depthSmoothingTime", depthSmoothingTime);
        add ("lfoMaxAmountRatio", lfoMaxAmountRatio);
        add ("lfoFreqRatio", lfoFreqRatio);
        add ("centerTime", centerTime);
    }

    void afterReading (picojson::value const&) override
    {
        lfoMaxAmountRatio = std::clamp (lfoMaxAmountRatio, 0.001f, 1000.0f);
        centerTime = std::clamp (centerTime, 0.0f, longestDelay);
        maxDepth = std::clamp (maxDepth, -longestDelay, longestDelay);
    }

    float longestTap() const
    {
        return std::min (centerTime + std::abs (maxDepth) * (lfoMaxAmountRatio + 1 / lfoMaxAmountRatio), longestDelay);
    }
};

using Pair = VSimd<float, 2>; // slow, fast

struct TwoSines : Phasor<Pair>
{
    void setFrequency (size_t which, double cycles)
    {
        stepCosine[which] = (float) std::cos (2 * piAs<double> * cycles);
        stepSine[which] = (float) std::sin (2 * piAs<double> * cycles);
    }
};

class VtoEnsemble : public VtoEffect
{
public:
    enum
    {
        speed = firstOwnParameter,
        feedback,
        depth,
        lfoRatio
    };

    VtoEnsemble (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
        : VtoEffect (instrument, name, info)
    {
        useSettings (settings);

        addParameter (speed, "Speed", 0.5f);
        addParameter (feedback, "Feedback");
        addParameter (depth, "Depth", 0.5f);
        addParameter (lfoRatio, "Lfo Ratio", 1).bipolar = true;
    }

    struct Voice : DryWetRampVoice
    {
        explicit Voice (VtoEnsemble* e) : DryWetRampVoice (e), settings (e->settings) {}

        float framesIn (float ms) const { return ms * 0.001f * plugin->getSampleRate(); }

        void prepare() override
        {
            constexpr int margin = 4; // for the interpolation, and sines that drift beyond 1

            for (auto* line : { &left, &right })
                line->resize ((int) framesIn (settings.longestTap()) + margin);
        }

        void handleParameterChange (int index, float value) override
        {
            if (index == speed)
            {
                double const slow = mix (settings.minLfoSpeed, settings.maxLfoSpeed, value) / plugin->getSampleRate();
                sines.setFrequency (0, slow);
                sines.setFrequency (1, slow * settings.lfoFreqRatio);
            }
            else if (index == feedback || index == lfoRatio)
            {
                float const fast = std::pow (settings.lfoMaxAmountRatio, 2 * paramValue (lfoRatio) - 1);
                gains.set ({ 1 / fast, fast, PowerLaw { 0, 0.82f, 2 }.at (paramValue (feedback)) });
            }
            else if (index == depth)
            {
                reach.setTarget (settings.maxDepth * 0.001f * value * value);
            }
        }

        void noteOff (uint8_t, uint8_t, uint8_t) override {}

        void clearState() override
        {
            for (int index : { speed, depth, lfoRatio })
                handleParameterChange (index, paramValue (index));

            reach.setTime (settings.depthSmoothingTime, plugin->getSampleRate());
            reach.snap();
            gains.settle();
            clearLines();
        }

        void clearLines()
        {
            left.clear();
            right.clear();
        }

        void controlTick() override
        {
            VtoVoice::controlTick();
            sines.normalise();
            reach.endBlock();
        }

        bool process (float** in, float** out, int offset, int frames) override
        {
            gains.duringPiece (offset, frames,
                               [&] (auto present, int from, int count) { render (in, out, from, count, present); });
            return true;
        }

        template <class Gains>
        void render (float** in, float** out, int offset, int frames, Gains nextGains)
        {
            constexpr float cosine30 = 0.8660254f, sine30 = 0.5f; // two taps are 30 degrees off the first

            float const rate = plugin->getSampleRate(), centre = framesIn (settings.centerTime);
            auto const tap = [&] (float sweep)
            { return Stereo (left.read (centre + sweep), right.read (centre + sweep)); };
            Stereo total;

            mixFrames (in, out, offset, frames, wet(),
                       [&] (Stereo x)
                       {
                           sines.turn();
                           float const size = reach.next() * rate;
                           auto const [slow, fast, fedBack] = nextGains().lane;
                           float const s = (sines.sine[0] * slow + sines.sine[1] * fast) * size;
                           float const c = (sines.cosine[0] * slow + sines.cosine[1] * fast) * size;
                           Stereo const sum =
                               tap (s) + tap (cosine30 * s + sine30 * c) + tap (cosine30 * s - sine30 * c);

                           Stereo const fed = (x - sum * fedBack) * 0.333333f;
                           left.write (fed[0]);
                           right.write (fed[1]);
                           total += fed;
                           return sum;
                       });

            if (! std::isfinite (total[0] + total[1]))
                clearLines();
        }

        EnsembleSettings const& settings;
        DelayLine left, right;
        TwoSines sines;                 // run on from note to note
        Smoother reach;                 // seconds
        Gliding<VSimd<float, 3>> gains; // of the slow and the fast sine, and of the feedback
    };

    Ostrak::IVoiceManager* createVoiceManager() override { return makeVoices<Voice> (this); }

    EnsembleSettings settings;
};

} // namespace

VtoEffect* newEnsemble (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new VtoEnsemble (instrument, name, info);
}

} // namespace Vto
