// Two short delays with the same loop and no oscillator. Modulators move the times of "@ModDelay"; those of
// "@FracDelay" follow the lowest frequencies of its own input.
#include "engine/dsp/OnePole.h"
#include "engine/dsp/Transitions.h"
#include "engine/effects/delay/DelayLines.h"
#include "engine/plugins/Effect.h"

namespace Vto
{
namespace
{

/** Two lines whose outputs are mixed across, pass the hosted effect, and return to the inputs. */
class CrossFedLoop
{
public:
    using Knobs = VSimd<float, 2>; // gain and spread of the feedback

    void resize (int length)
    {
        length = std::max (length, 3);
        lines.resize (length);
        halfRange = (float) (length - 1) * 0.5f - 1;
    }

    void clear()
    {
        lines.clear();
        last = Quad {};
        knobs.settle();
    }

    /** With a spread of 0.5 both sides get the mean back, with 1 each gets the other. */
    void setFeedback (float v, float spread) { knobs.set ({ feedbackGain (v, 0.99f), spread }); }

    /** From one frame at a swing of -1 to the depth's share of the line at 1. */
    Quad delaysAt (Quad swing, float depth) const { return (swing + 1) * (halfRange * depth) + 1; }

    Stereo process (Stereo x, Quad delays, HostedEffect& hosted, Knobs present)
    {
        lines.write (entering (x, hosted, present));
        return stereoOf (last = lines.read (delays));
    }

    /** With what DelayTimes hand out for the lines. */
    template <class Lines>
    Stereo process (Stereo x, Lines& moving, HostedEffect& hosted, Knobs present)
    {
        moving.write (entering (x, hosted, present));
        return stereoOf (last = moving.read());
    }

    DelayLines<2> lines;
    Gliding<Knobs> knobs;

private:
    Quad entering (Stereo x, HostedEffect& hosted, Knobs present) const
    {
        auto const [gain, spread] = present.lane;
        Quad const crossed = last + (withSidesSwapped (last) - last) * spread;
        return hosted.process (crossed) * gain + quadOf (x);
    }

    Quad last {};
    float halfRange = 0;
};

struct ModulatedDelaySettings : Settings
{
    bool renderWhenBypassed = false;
    float minDelayTime = 1, maxDelayTime = 60; // ms; the minimum is only shown, the delay begins at one frame
    float depthDezipperTime = 100;             // ms

    ModulatedDelaySettings()
    {
        addTransportClearing();
        add ("renderWhenBypassed", renderWhenBypassed);
        add ("minDelayTime", minDelayTime);
        add ("maxDelayTime", maxDelayTime);
        add ("depthDezipperTime", depthDezipperTime);
    }

    void afterReading (picojson::value const&) override
    {
        maxDelayTime = std::clamp (maxDelayTime, 0.0f, longestLineMs);
    }
};

class VtoModulatedDelay : public VtoEffect
{
public:
    enum
    {
        leftMod = firstOwnParameter,
        rightMod,
        depth,
        feedback,
        stereoSpread
    };

    VtoModulatedDelay (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
        : VtoEffect (instrument, name, info)
    {
        useSettings (settings);

        addParameter (leftMod, "Left Mod", 1);
        addParameter (rightMod, "Right Mod", 1);
        addParameter (depth, "Depth", 0.5f, [this] (float v) { return Ostrak::formatTime (shownSecondsAt (v)); });
        addParameter (feedback, "Feedback", 0.5f).bipolar = true;
        addParameter (stereoSpread, "Stereo Spread");
    }

    float shownSecondsAt (float v) const { return mix (settings.minDelayTime, settings.maxDelayTime, v) * 0.001f; }
    bool processesWhenBypassed() override { return settings.renderWhenBypassed; }

    struct Voice : DryWetRampVoice
    {
        explicit Voice (VtoModulatedDelay* e) : DryWetRampVoice (e), effect (*e) {}

        void prepare() override
        {
            loop.resize ((int) (effect.settings.maxDelayTime * 0.001f * effect.getSampleRate()));
        }

        void handleParameterChange (int index, float) override
        {
            if (index == feedback || index == stereoSpread)
                loop.setFeedback (paramValue (feedback), paramValue (stereoSpread));
        }

        void noteOff (uint8_t, uint8_t, uint8_t) override {}

        void clearState() override
        {
            loop.clear();
            times.settle (effect.glideMs (effect.settings.depthDezipperTime), effect.getSampleRate());
        }

        [[gnu::flatten]] bool process (float** in, float** out, int offset, int frames) override
        {
            run (offset, frames,
                 [&] (int from, int count, auto delay) { mixFrames (in, out, from, count, wet(), delay); });
            return true;
        }

        void forgetSound() override
        {
            if (! effect.settings.renderWhenBypassed)
                VtoVoice::forgetSound();
        }

        void renderBypassed (float** in, int offset, int frames) override
        {
            run (offset, frames,
                 [&] (int from, int count, auto delay)
                 {
                     for (int i = from; i < from + count; ++i)
                         delay (Stereo (in[0][i], in[1][i]));
                 });
        }

        /** Calls overFrames (offset, frames, delay) for each part of a piece; delay delays one frame. */
        template <class OverFrames>
        void run (int offset, int frames, OverFrames overFrames)
        {
            HostedEffect hosted (*this);
            times.aimAt (loop.delaysAt (Quad { paramValue (leftMod), paramValue (rightMod) }, paramValue (depth)));
            loop.knobs.duringPiece (offset, frames,
                                    [&] (auto knobs, int from, int n)
                                    {
                                        times.duringPiece (
                                            loop.lines, LoopOrder::writeThenRead, from, n,
                                            [&] (auto& moving, int at, int count) {
                                                overFrames (at, count,
                                                            [&] (Stereo x)
                                                            { return loop.process (x, moving, hosted, knobs()); });
                                            });
                                    });
        }

        VtoModulatedDelay& effect;
        CrossFedLoop loop;
        DelayTimes<2> times;
    };

    Ostrak::IVoiceManager* createVoiceManager() override { return makeVoices<Voice> (this); }

    ModulatedDelaySettings settings;
};

struct FractalDelaySettings : Settings
{
    float dryWetDezipperTime = 50; // ms

    FractalDelaySettings()
    {
        addTransportClearing();
        add ("dryWetDezipperTime", dryWetDezipperTime);
    }
};

class VtoFractalDelay : public VtoEffect
{
public:
    enum
    {
        cutoff = firstOwnParameter,
        depth,
        feedback,
        stereoSpread
    };

    VtoFractalDelay (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
        : VtoEffect (instrument, name, info)
    {
        useSettings (settings);

        addParameter (cutoff, "Cutoff", 0.2f);
        addParameter (depth, "Depth", 0.5f);
        addParameter (feedback, "Feedback", 0.5f).bipolar = true;
        addParameter (stereoSpread, "Stereo Spread");
    }

    struct Voice : DryWetVoice
    {
        static constexpr float lineMs = 60;
        static constexpr PowerLaw cutoffHz { 0.1f, 10, 2 };

        explicit Voice (VtoFractalDelay* e) : DryWetVoice (e, e->settings.dryWetDezipperTime) {}

        void prepare() override { loop.resize ((int) (plugin->getSampleRate() * 0.001f * lineMs)); }

        void handleParameterChange (int index, float value) override
        {
            if (index == cutoff)
                follower.setCutoff (cutoffHz.at (value) / plugin->getSampleRate());
            else if (index == depth)
                reach.setTarget (value);
            else if (index == feedback || index == stereoSpread)
                loop.setFeedback (paramValue (feedback), paramValue (stereoSpread));
        }

        void noteOff (uint8_t, uint8_t, uint8_t) override {}

        void clearState() override
        {
            constexpr float depthGlideMs = 100;

            DryWetVoice::clearState();
            loop.clear();
            follower.clear();
            reach.setTime (depthGlideMs, plugin->getSampleRate(), 3);
            reach.snap (paramValue (depth));
        }

        [[gnu::flatten]] bool process (float** in, float** out, int offset, int frames) override
        {
            HostedEffect hosted (*this);

            auto const render = [&] (auto nextReach)
            {
                loop.knobs.duringPiece (
                    offset, frames,
                    [&] (auto knobs, int from, int count)
                    {
                        mixFrames (in, out, from, count, wet(),
                                   [&] (Stereo x)
                                   {
                                       Quad const swing = clamped (follower.lowPass (quadOf (x)), -1, 1);
                                       return loop.process (x, loop.delaysAt (swing, nextReach()), hosted, knobs());
                                   });
                    });
            };

            if (reach.settled)
            {
                render ([value = reach.target] { return value; });
            }
            else
            {
                Smoother::Block now (reach);
                render ([&] { return now.next(); });
            }

            for (auto* held : { &follower.state, &follower.last })
                *held = soundOrZero (*held);

            return true;
        }

        CrossFedLoop loop;
        OnePole<Quad> follower;
        Smoother reach; // "Depth" on its way
    };

    Ostrak::IVoiceManager* createVoiceManager() override { return makeVoices<Voice> (this); }

    FractalDelaySettings settings;
};

} // namespace

VtoEffect* newModulatedDelay (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new VtoModulatedDelay (instrument, name, info);
}

VtoEffect* newFractalDelay (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new VtoFractalDelay (instrument, name, info);
}

} // namespace Vto
