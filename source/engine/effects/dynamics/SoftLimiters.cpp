// "@Limiter" and "@NLLimiter": no detector, only a curve between two gains that bends each sample towards full scale.
#include "engine/dsp/HalfBand.h"
#include "engine/dsp/Shapers.h"
#include "engine/dsp/Transitions.h"
#include "engine/dsp/WithConstant.h"
#include "engine/plugins/Curve.h"
#include "engine/plugins/Effect.h"
#include "engine/plugins/Plot.h"

#include <variant>

namespace Vto
{
namespace
{

class SoftLimiter : public VtoEffect, public DrawnCurve
{
public:
    enum
    {
        preGain = firstOwnParameter,
        postGain
    };

    SoftLimiter (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
        : VtoEffect (instrument, name, info), DrawnCurve (*this, 0)
    {
        auto const gainText = [] (float v) { return gainToDecibelText (gainAt (v)); };

        addParameter (preGain, "PreGain", 0.5f, gainText);
        addParameter (postGain, "PostGain", 0.5f, gainText);
    }

    /** -12 to +12 dB. */
    static float gainAt (float v) { return std::exp2 (4 * v - 2); }

    struct GainVoice : DryWetRampVoice
    {
        using DryWetRampVoice::DryWetRampVoice;

        void handleParameterChange (int index, float value) override
        {
            if (index == preGain)
                before.set (gainAt (value));
            else if (index == postGain)
                after.set (gainAt (value));
        }

        void clearState() override
        {
            before.settle();
            after.settle();
        }

        template <class F>
        void limit (float** in, float** out, int offset, int frames, F curve)
        {
            before.duringPiece (offset, frames,
                                [&] (auto gainBefore, int start, int length)
                                {
                                    after.duringPiece (start, length,
                                                       [&] (auto gainAfter, int from, int count) {
                                                           mixFrames (in, out, from, count, wet(),
                                                                      [&] (Stereo x) {
                                                                          return curve (x * gainBefore()) * gainAfter();
                                                                      });
                                                       });
                                });
        }

        Gliding<float> before, after;
    };
};

/** Straight up to a knee; oversampled up to 16 times. */
class LimiterEffect : public SoftLimiter
{
public:
    enum
    {
        hardness = postGain + 1,
        oversample
    };

    LimiterEffect (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
        : SoftLimiter (instrument, name, info)
    {
        addParameter (hardness, "Hardness", 0.5f).drawn = true;
        addParameter (oversample, "Oversample", 0, choiceText ({ "OFF", "x2", "x4", "x8", "x16" }));
    }

    static float kneeAt (float v) { return 0.2499f * v * v + 0.75f; }

    void drawCurve (std::vector<float>& points, int) override
    {
        float const knee = kneeAt (getParameter (hardness));
        plot (points, 0, 1.25f, [=] (float x) { return softKnee (x, knee, -knee); });
    }

    struct Voice : GainVoice
    {
        using GainVoice::GainVoice;

        void handleParameterChange (int index, float value) override
        {
            GainVoice::handleParameterChange (index, value);

            if (index == oversample && (int) chain.wanted().index() != choose (value, 5))
                takeFreshChain();
        }

        void takeFreshChain()
        {
            withConstant<5> (choose (paramValue (oversample), 5),
                             [this] (auto doublings) { chain.set (Chain<doublings>()); });
        }

        void clearState() override
        {
            GainVoice::clearState();
            takeFreshChain();
            chain.settle (plugin->getSampleRate());
        }

        bool process (float** in, float** out, int offset, int frames) override
        {
            float const knee = kneeAt (paramValue (hardness));
            auto const bend = [=] (Stereo x) { return each (x, [=] (float s) { return softKnee (s, knee, -knee); }); };
            auto const through = [=] (auto& one) { return [&] (Stereo x) { return one.process (x, bend); }; };

            if (chain.isSettled())
                std::visit ([&] (auto& one) { limit (in, out, offset, frames, through (one)); }, chain.present());
            else
                chain.duringPiece (
                    [&] (auto& heard)
                    {
                        limit (in, out, offset, frames,
                               [&] (Stereo x)
                               {
                                   heard.nextFrame();
                                   return heard (
                                       [&] (AnyChain& any)
                                       { return std::visit ([&] (auto& one) { return through (one) (x); }, any); });
                               });
                    });
            return true;
        }

        template <int doublings>
        using Chain = Oversampler<Stereo, doublings, 19>;
        using AnyChain = std::variant<Chain<0>, Chain<1>, Chain<2>, Chain<3>, Chain<4>>;

        Crossfade<AnyChain> chain;
    };

    Ostrak::IVoiceManager* createVoiceManager() override { return makeVoices<Voice> (this); }
};

/** A cubic that bends from the start. */
class NonLinearLimiterEffect : public SoftLimiter
{
public:
    NonLinearLimiterEffect (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
        : SoftLimiter (instrument, name, info)
    {
        parameters[preGain].drawn = true;
    }

    void drawCurve (std::vector<float>& points, int) override
    {
        float const gain = gainAt (getParameter (preGain));
        plot (points, 0, 1.5f, [=] (float x) { return softClip (x * gain); });
    }

    struct Voice : GainVoice
    {
        using GainVoice::GainVoice;

        bool process (float** in, float** out, int offset, int frames) override
        {
            limit (in, out, offset, frames, [] (Stereo x) { return each (x, softClip); });
            return true;
        }
    };

    Ostrak::IVoiceManager* createVoiceManager() override { return makeVoices<Voice> (this); }
};

} // namespace

VtoEffect* newLimiter (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new LimiterEffect (instrument, name, info);
}

VtoEffect* newNonLinearLimiter (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new NonLinearLimiterEffect (instrument, name, info);
}

} // namespace Vto
