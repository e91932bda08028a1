// "@DualDelay": each side has a main line and a second one, shorter by a ratio. The two can feed each other; the sides
// never meet.
#include "engine/dsp/Transitions.h"
#include "engine/effects/delay/DampingFilter.h"
#include "engine/effects/delay/DelayLines.h"
#include "engine/plugins/Effect.h"

#include <fmt/format.h>

namespace Vto
{
namespace
{

struct DualDelaySettings : Settings
{
    float minDelayTime = 1, maxDelayTime = 500; // ms; they do not size the lines
    float delayDezipperTime = 100;              // ms

    DualDelaySettings()
    {
        addTransportClearing();
        add ("minDelayTime", minDelayTime);
        add ("maxDelayTime", maxDelayTime);
        add ("delayDezipperTime", delayDezipperTime);
    }

    PowerLaw milliseconds() const { return { minDelayTime, maxDelayTime }; }

    void afterReading (picojson::value const&) override
    {
        minDelayTime = std::clamp (minDelayTime, 0.1f, longestLineMs);
        maxDelayTime = std::clamp (maxDelayTime, 0.0f, longestLineMs);
    }
};

class VtoDualDelay : public VtoEffect
{
public:
    enum
    {
        leftDelay = firstOwnParameter,
        rightDelay,
        leftRatio,
        rightRatio,
        separation,
        feedback,
        damping,
        filterType
    };

    VtoDualDelay (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
        : VtoEffect (instrument, name, info)
    {
        useSettings (settings);
        useOwnTempoDivisions();

        auto const timeText = [this] (float v) { return secondsText (*this, v, settings.milliseconds()); };
        auto const ratioText = [] (float v) { return fmt::format ("{:f}", ratioAt (v)); };

        addParameter (leftDelay, "Left delay", 0.5f, timeText);
        addParameter (rightDelay, "Right delay", 0.5f, timeText);
        addParameter (leftRatio, "Left ratio", 0.5f, ratioText);
        addParameter (rightRatio, "Right ratio", 0.5f, ratioText);
        addParameter (separation, "L/R separation", 1);
        addParameter (feedback, "Feedback", 0.25f).bipolar = true;
        addParameter (damping, "Damping", 0.5f);
        addParameter (filterType, "Filter Type", 0, filterTypeText);
    }

    static float ratioAt (float v) { return mix (0.125f, 1, v); }

    struct Voice : DryWetRampVoice
    {
        explicit Voice (VtoDualDelay* e) : DryWetRampVoice (e), effect (*e) {}

        void prepare() override
        {
            constexpr float longestSeconds = 3;
            prepareLines (*this, lines, (int) (longestSeconds * effect.getSampleRate()) + 1);
        }

        void handleParameterChange (int index, float) override
        {
            if (index == separation || index == feedback)
                loop.set ({ paramValue (separation), feedbackGain (paramValue (feedback), 0.98f) });
            else if (index == damping || index == filterType)
                filter.set (tuned (filter.present()));
        }

        DampingFilter tuned (DampingFilter damper)
        {
            bool const highPass = paramValue (filterType) > 0.5f;
            float const pitch = lowPassPitchAt (paramValue (damping));
            damper.set (highPass, highPass ? 1 - pitch : pitch, effect.getSampleRate());
            return damper;
        }

        void noteOff (uint8_t, uint8_t, uint8_t) override {}

        void clearState() override
        {
            lines.clear();
            filter.set (tuned ({}));
            filter.settle (effect.getSampleRate());
            echoes = Quad {};
            times.settle (effect.glideMs (effect.settings.delayDezipperTime), effect.getSampleRate());
            loop.settle();
        }

        float framesOf (int time)
        {
            return framesAt (effect, lines, paramValue (time), effect.settings.milliseconds());
        }

        [[gnu::flatten]] bool process (float** in, float** out, int offset, int frames) override
        {
            float const left = framesOf (leftDelay), right = framesOf (rightDelay);
            Quad const wanted { left, right, left * ratioAt (paramValue (leftRatio)),
                                right * ratioAt (paramValue (rightRatio)) };

            if (times.aimAt (wanted, isSynced != effect.tempoSyncOn))
                isSynced = effect.tempoSyncOn;

            loop.duringPiece (offset, frames,
                              [&] (auto knobs, int from, int n)
                              {
                                  times.duringPiece (lines, LoopOrder::writeThenRead, from, n,
                                                     [&] (auto& moving, int at, int count) {
                                                         filter.duringPiece (
                                                             [&] (auto& damper)
                                                             { render (in, out, at, count, moving, damper, knobs); });
                                                     });
                              });
            return true;
        }

        template <class Lines, class Damper, class Knobs>
        void render (float** in, float** out, int offset, int frames, Lines& moving, Damper& damper, Knobs& knobs)
        {
            Quad y = echoes; // a copy, which the writes to the lines cannot touch

            mixFrames (in, out, offset, frames, wet(),
                       [&] (Stereo x)
                       {
                           Quad const partners { y[2], y[3], y[0], y[1] };
                           auto const [exchanged, fedBack] = knobs().lane;
                           Quad const mixed = y + (partners - y) * exchanged;
                           damper.nextFrame();
                           Quad const damped = damper ([&] (DampingFilter& f) { return f.process (mixed); });

                           moving.write (damped * fedBack + Quad { x[0], x[1], x[0], x[1] });
                           y = moving.read();
                           return Stereo (y[0] + y[2], y[1] + y[3]);
                       });

            echoes = y;
        }

        VtoDualDelay& effect;
        DelayLines<4> lines;
        DelayTimes<4> times;
        Crossfade<DampingFilter> filter;
        Gliding<VSimd<float, 2>> loop; // the lines' exchange, and the feedback
        bool isSynced = false;
        Quad echoes {}; // main left and right, then second left and right
    };

    Ostrak::IVoiceManager* createVoiceManager() override { return makeVoices<Voice> (this); }

    DualDelaySettings settings;
};

} // namespace

VtoEffect* newDualDelay (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new VtoDualDelay (instrument, name, info);
}

} // namespace Vto
