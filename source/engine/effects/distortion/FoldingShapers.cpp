// "@SineShaper" and "@WaveFolder": the scaled signal runs along a periodic curve, and so folds back on itself.
#include "engine/dsp/HalfBand.h"
#include "engine/dsp/Shapers.h"
#include "engine/dsp/Transitions.h"
#include "engine/plugins/Curve.h"
#include "engine/plugins/Effect.h"
#include "engine/plugins/Plot.h"

namespace Vto
{
namespace
{

struct FoldingSettings : Settings
{
    float maxFrequency = 15;                               // what "Scale" at 1 adds to a factor of 1
    float dryWetDezipperTime = 50, scaleDezipperTime = 50; // ms
    float dynamicGainCompensationDB = 0;                   // the output gain with "Scale" at 1
    bool oversample = false;

    FoldingSettings()
    {
        add ("maxFrequency", maxFrequency);
        add ("dryWetDezipperTime", dryWetDezipperTime);
        add ("scaleDezipperTime", scaleDezipperTime);
        add ("dynamicGainCompensationDB", dynamicGainCompensationDB);
        add ("oversample", oversample);
    }

    void afterReading (picojson::value const&) override
    {
        dynamicGainCompensationDB = std::min (dynamicGainCompensationDB, loudestSettingDb);
    }

    float factorAt (float scale) const { return 1 + scale * maxFrequency; }
};

/** A triangle wave of period 4 that is x from -1 to 1; 0 for what is too large to have a phase, or no number. */
float fold (float x)
{
    constexpr float rounder = 3 << 22; // a sum with it has no room for a fraction

    float const cycles = (std::abs (x) < 1e7f ? x : 0) * 0.25f + 0.25f;
    return std::abs (cycles - (cycles + rounder - rounder)) * 4 - 1;
}

/** Near sin (x * pi / 2). The polynomial of cosineOfQuarters, whose branches cost too much at eight times the rate. */
float foldedSine (float x)
{
    float const folded = fold (x), toPeak = 1 - std::abs (folded), square = toPeak * toPeak;
    return std::copysign (1 - square * (1.2146018f - 0.21460181f * square), folded);
}

float smoothFold (float x) { return smoothClip (fold (x)); }

class FoldingShaper : public VtoEffect
{
public:
    enum
    {
        scale = firstOwnParameter
    };

    FoldingShaper (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
        : VtoEffect (instrument, name, info)
    {
        useSettings (settings);
        addParameter (scale, "Scale", 0.5f);
    }

    struct ScalingVoice : DryWetVoice
    {
        explicit ScalingVoice (FoldingShaper* e)
            : DryWetVoice (e, e->settings.dryWetDezipperTime), settings (e->settings)
        {
        }

        void handleParameterChange (int index, float value) override
        {
            if (index == scale)
                glide.setTarget (value);
        }

        void clearState() override
        {
            DryWetVoice::clearState();
            glide.setTime (settings.scaleDezipperTime, plugin->getSampleRate());
            glide.snap();
            fullCompensation = decibelsToGain (settings.dynamicGainCompensationDB);
            oversampler = {};
        }

        /** The wet signal is shape (frame, input factor, output gain). */
        template <class F>
        void render (float** in, float** out, int offset, int frames, F shape)
        {
            Smoother::Block now (glide);
            mixFrames (in, out, offset, frames, wet(),
                       [&] (Stereo x)
                       {
                           float const amount = now.next();
                           return shape (x, settings.factorAt (amount), mix (1, fullCompensation, amount));
                       });
        }

        template <class Op>
        Stereo atChosenRate (Stereo x, Op op)
        {
            return settings.oversample ? oversampler.process (x, op) : op (x);
        }

        FoldingSettings const& settings;
        Smoother glide;
        Oversampler<Stereo, 3> oversampler;
        float fullCompensation = 1;
    };

    FoldingSettings settings;
};

class SineShaperEffect : public FoldingShaper
{
public:
    enum
    {
        phaseOffset = scale + 1
    };

    SineShaperEffect (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
        : FoldingShaper (instrument, name, info)
    {
        addParameter (phaseOffset, "Offset");
    }

    struct Voice : ScalingVoice
    {
        using ScalingVoice::ScalingVoice;

        void handleParameterChange (int index, float value) override
        {
            ScalingVoice::handleParameterChange (index, value);

            if (index == phaseOffset)
                phase.setTarget (value * pi);
        }

        void clearState() override
        {
            ScalingVoice::clearState();
            phase.setTime (settings.scaleDezipperTime, plugin->getSampleRate());
            phase.snap();
        }

        bool process (float** in, float** out, int offset, int frames) override
        {
            // The phase comes and goes inside the oversampler, whose delay would otherwise let it through as a click.
            auto const sine = [this] (Stereo x, float shift, float rest)
            { return atChosenRate (x, [=] (Stereo s) { return each (s + shift, foldedSine) - rest; }); };

            if (phase.settled)
            {
                float const shift = phase.target, rest = foldedSine (shift);
                render (in, out, offset, frames,
                        [&] (Stereo x, float factor, float gain) { return sine (x * factor, shift, rest) * gain; });
            }
            else
            {
                Smoother::Block now (phase);
                render (in, out, offset, frames,
                        [&] (Stereo x, float factor, float gain)
                        {
                            float const shift = now.next();
                            return sine (x * factor, shift, foldedSine (shift)) * gain;
                        });
            }
            return true;
        }

        Smoother phase;
    };

    Ostrak::IVoiceManager* createVoiceManager() override { return makeVoices<Voice> (this); }
};

class WaveFolderEffect : public FoldingShaper, public DrawnCurve
{
public:
    enum
    {
        smooth = scale + 1
    };

    WaveFolderEffect (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
        : FoldingShaper (instrument, name, info), DrawnCurve (*this, 2)
    {
        parameters[scale].drawn = true;
        addParameter (smooth, "Smooth", 0, Ostrak::formatOnOff).drawn = true;
    }

    /** One cycle of a sine, folded. */
    void drawCurve (std::vector<float>& points, int) override
    {
        auto const curve = getParameter (smooth) > 0.5f ? smoothFold : fold;
        float const factor = settings.factorAt (getParameter (scale));
        plot (points, 0, 4, [=] (float quarters) { return curve (sineOfQuarters<0> (quarters) * factor); });
    }

    struct Voice : ScalingVoice
    {
        using ScalingVoice::ScalingVoice;

        void handleParameterChange (int index, float value) override
        {
            ScalingVoice::handleParameterChange (index, value);

            if (index == smooth)
                isSmooth.set (value > 0.5f);
        }

        void clearState() override
        {
            ScalingVoice::clearState();
            isSmooth.settle (plugin->getSampleRate());
        }

        bool process (float** in, float** out, int offset, int frames) override
        {
            isSmooth.duringPiece (
                [&] (auto& heard)
                {
                    auto const curve = [&] (float x)
                    { return heard ([x] (bool smoothly) { return smoothly ? smoothFold (x) : fold (x); }); };

                    render (in, out, offset, frames,
                            [&] (Stereo x, float factor, float gain)
                            {
                                heard.nextFrame();
                                return atChosenRate (x, [&] (Stereo s) { return each (s * factor, curve) * gain; });
                            });
                });
            return true;
        }

        Crossfade<bool> isSmooth;
    };

    Ostrak::IVoiceManager* createVoiceManager() override { return makeVoices<Voice> (this); }
};

} // namespace

VtoEffect* newSineShaper (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new SineShaperEffect (instrument, name, info);
}

VtoEffect* newWaveFolder (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new WaveFolderEffect (instrument, name, info);
}

} // namespace Vto
