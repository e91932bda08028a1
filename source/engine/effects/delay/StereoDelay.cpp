// "@Delay": a line for each side. The echoes return through the hosted effect, the damping filter and a matrix of
// gains. The lines can also just record, or loop what they hold.
#include "engine/dsp/Transitions.h"
#include "engine/effects/delay/DampingFilter.h"
#include "engine/effects/delay/DelayLines.h"
#include "engine/plugins/Effect.h"

namespace Vto
{
namespace
{

struct DelaySettings : Settings
{
    enum FeedbackMode
    {
        independent, // as is any unknown number
        linked,
        matrix
    };

    float minDelayTime = 1, maxDelayTime = 500;           // ms; the lines are as long as the latter
    float dryWetDezipperTime = 50, delayDezipperTime = 0; // ms
    float crossMixDezipperTime = 0;                       // only kept
    int64_t feedbackMode = linked;
    float feedbackLimit = 0.98f;
    float clippingValueDB = gainToDecibels (2);
    bool hasFilter = true;

    DelaySettings()
    {
        addTransportClearing();
        add ("minDelayTime", minDelayTime);
        add ("maxDelayTime", maxDelayTime);
        add ("dryWetDezipperTime", dryWetDezipperTime);
        add ("delayDezipperTime", delayDezipperTime);
        add ("crossMixDezipperTime", crossMixDezipperTime);
        add ("feedbackMode", feedbackMode);
        add ("feedbackLimit", feedbackLimit);
        add ("clippingValueDB", clippingValueDB);
        add ("hasFilter", hasFilter);
    }

    PowerLaw milliseconds() const { return { minDelayTime, maxDelayTime }; }

    void afterReading (picojson::value const& json) override
    {
        if (! Ostrak::isNumber (Ostrak::getMember (json, "feedbackMode"))) // from before there was a matrix
            feedbackMode = Ostrak::getMemberOr (json, "linkFeedback", true) ? linked : independent;

        for (auto* ms : { &minDelayTime, &maxDelayTime })
            *ms = std::clamp (*ms, 0.0f, longestLineMs);

        clippingValueDB = std::min (clippingValueDB, loudestSettingDb);
    }
};

/** What each side takes of itself and of the other. */
struct StereoMatrix
{
    Quad own, other;

    Quad operator() (Quad x) const { return x * own + withSidesSwapped (x) * other; }

    void follow (StereoMatrix const& target, float share)
    {
        approach (own, target.own, share);
        approach (other, target.other, share);
    }
};

/** At either end that side gets the mean of both, and the other nothing. */
StereoMatrix inputBalanceAt (float v)
{
    if (v < 0.5f)
        return { Quad { 0.5f + v, 2 * v }, Quad { 0.5f - v, 0 } };

    return { Quad { 2 - 2 * v, 1.5f - v }, Quad { 0, v - 0.5f } };
}

class VtoDelay : public VtoEffect
{
public:
    class Voice;

    enum
    {
        leftDelay = firstOwnParameter,
        rightDelay,
        leftFeedback,
        damping,
        filterType,
        crossMix,
        postFeedbackFilter,
        processMode,
        leftEnabled,
        rightEnabled,
        rightFeedback,
        leftToRight,
        rightToLeft,
        inputBalance
    };

    VtoDelay (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
        : VtoEffect (instrument, name, info)
    {
        useSettings (settings);

        addTime (leftDelay, "Left delay");
        addTime (rightDelay, "Right delay");
        addBipolar (leftFeedback, "Feedback (L)", 0.25f);
        addParameter (damping, "Damping", 0.5f);
        addParameter (filterType, "Filter Type", 0, filterTypeText);
        addParameter (crossMix, "Cross-mix");
        addParameter (postFeedbackFilter, "Post-Fb filter", 0, Ostrak::formatOnOff);
        addParameter (processMode, "Process Mode", 0, choiceText ({ "Normal", "Capture Only", "Frozen" }));
        addParameter (leftEnabled, "Left Enabled", 1, Ostrak::formatOnOff);
        addParameter (rightEnabled, "Right Enabled", 1, Ostrak::formatOnOff);
        addBipolar (rightFeedback, "Feedback (R)", 0.25f);
        addBipolar (leftToRight, "Feedback(L>R)", 0.25f);
        addBipolar (rightToLeft, "Feedback (R>L)", 0.25f);
        addBipolar (inputBalance, "Input Balance", 0.5f).text = Ostrak::formatBalance;
    }

    Ostrak::IVoiceManager* createVoiceManager() override;

    DelaySettings settings;

private:
    void addTime (int index, std::string const& name)
    {
        auto const text = [this] (float v) { return secondsText (*this, v, settings.milliseconds()); };
        auto const range = [this] { return std::pair (settings.minDelayTime, settings.maxDelayTime); };
        addParameter (index, name, 0.5f, text).range = range;
    }

    Parameter& addBipolar (int index, std::string const& name, float defaultValue)
    {
        auto& row = addParameter (index, name, defaultValue);
        row.bipolar = true;
        row.range = std::pair (-100.0f, 100.0f);
        return row;
    }
};

class VtoDelay::Voice : public DryWetVoice
{
public:
    explicit Voice (VtoDelay* e) : DryWetVoice (e, e->settings.dryWetDezipperTime), settings (e->settings) {}

    void prepare() override
    {
        prepareLines (*this, lines, (int) (settings.maxDelayTime * 0.001f * plugin->getSampleRate()));
    }

    void handleParameterChange (int index, float) override
    {
        if (index == leftFeedback || index == crossMix || index >= rightFeedback)
            strides.start();
        else if (index == damping || index == filterType)
            filter.set (tuned (filter.present()));
        else if (index == processMode || index == postFeedbackFilter)
            routing.set (wantedRouting());
    }

    void noteOff (uint8_t, uint8_t, uint8_t) override {}

    void clearState() override
    {
        DryWetVoice::clearState();
        lines.clear();
        filter.set (tuned ({}));
        filter.settle (plugin->getSampleRate());
        clipGain = decibelsToRatio (settings.clippingValueDB);
        times.settle (static_cast<VtoDelay*> (plugin)->glideMs (settings.delayDezipperTime), plugin->getSampleRate());
        timing = wantedTiming();
        routing.set (wantedRouting());
        routing.settle (plugin->getSampleRate());
        followKnobs (1);
        strides.end();
    }

    [[gnu::flatten]] bool process (float** in, float** out, int offset, int frames) override
    {
        if (routing.isSettled() && routing.present().mode == Mode::captureOnly)
        {
            forEachFrame (in, out, offset, frames,
                          [&] (Stereo x)
                          {
                              lines.write (quadOf (x));
                              return x;
                          });
            return true;
        }

        // Switches leap, unless a time is set for them to glide.
        if (times.aimAt (wantedTimes(), settings.delayDezipperTime <= 0 && ! (wantedTiming() == timing)))
            timing = wantedTiming();

        HostedEffect hosted (*this);
        strides.duringPiece (
            offset, frames, [this] (float share) { followKnobs (share); },
            [&] (int from, int n)
            {
                times.duringPiece (lines, LoopOrder::readThenWrite, from, n,
                                   [&] (auto& moving, int at, int count)
                                   {
                                       filter.duringPiece (
                                           [&] (auto& damper) {
                                               routing.duringPiece (
                                                   [&] (auto& routed)
                                                   { render (in, out, at, count, moving, hosted, damper, routed); });
                                           });
                                   });
            });
        return true;
    }

private:
    enum class Mode
    {
        normal,
        captureOnly,
        frozen
    };

    struct Routing
    {
        Mode mode = Mode::normal;
        bool sparesFirstEcho = false;
    };

    Routing wantedRouting()
    {
        // "Post-Fb filter" acts also where its text still reads "OFF".
        return { (Mode) choose (paramValue (processMode), 3), paramValue (postFeedbackFilter) != 0 };
    }

    DampingFilter tuned (DampingFilter damper)
    {
        bool const highPass = paramValue (filterType) > 0.5f;
        float const v = paramValue (damping);
        damper.set (highPass, highPass ? 0.3f + 0.7f * (1 - v) : lowPassPitchAt (v), plugin->getSampleRate());
        return damper;
    }

    /** The switches that choose other times. */
    struct Timing
    {
        bool left = true, right = true, synced = false;

        bool operator== (Timing const& other) const
        {
            return left == other.left && right == other.right && synced == other.synced;
        }
    };

    Timing wantedTiming()
    {
        return { paramValue (leftEnabled) > 0.5f, paramValue (rightEnabled) > 0.5f, getPlugin()->tempoSyncOn };
    }

    /** The lines are read before they are written, so an echo comes one frame later than this. */
    Quad wantedTimes()
    {
        auto const framesOf = [this] (int time, bool isEnabled)
        { return isEnabled ? framesAt (*getPlugin(), lines, paramValue (time), settings.milliseconds()) : 0; };
        auto const [left, right, synced] = wantedTiming();
        return Quad { framesOf (leftDelay, left), framesOf (rightDelay, right) };
    }

    StereoMatrix feedbackMatrix()
    {
        auto const gainOf = [this] (int index) { return feedbackGain (paramValue (index), settings.feedbackLimit); };
        float const left = gainOf (leftFeedback);
        float const right = settings.feedbackMode == DelaySettings::linked ? left : gainOf (rightFeedback);

        if (settings.feedbackMode == DelaySettings::matrix)
            return { Quad { left, right }, Quad { gainOf (rightToLeft), gainOf (leftToRight) } };

        float const across = paramValue (crossMix);
        return { Quad { left, right } * (1 - across), Quad { right, left } * across };
    }

    void followKnobs (float share)
    {
        balance.follow (inputBalanceAt (paramValue (inputBalance)), share);
        feedback.follow (feedbackMatrix(), share);
    }

    template <class Lines, class Damper, class Routed>
    void render (float** in, float** out, int offset, int frames, Lines& moving, HostedEffect& hosted, Damper& damper,
                 Routed& routed)
    {
        StereoMatrix const fromInput = balance, fromEcho = feedback;
        float const clip = clipGain;
        bool const filters = settings.hasFilter, isFrozen = routing.present().mode == Mode::frozen;
        Smoother::Block amount (wet());

        forEachFrame (in, out, offset, frames,
                      [&] (Stereo input)
                      {
                          Quad const x = fromInput (quadOf (input)), echo = moving.read();
                          Quad shaped = hosted.process (echo);

                          if (filters)
                          {
                              damper.nextFrame();
                              shaped = damper ([&] (DampingFilter& f) { return f.process (shaped); });
                          }

                          float const share = amount.next();

                          routed.nextFrame();
                          moving.write (routed (
                              [&] (Routing const& r)
                              {
                                  // What was captured to be frozen takes up nothing more.
                                  if (r.mode == Mode::frozen || (r.mode == Mode::captureOnly && isFrozen))
                                      return echo;

                                  return r.mode == Mode::captureOnly
                                             ? quadOf (input)
                                             : clamped (soundOrZero (x + fromEcho (shaped)), -clip, clip);
                              }));

                          return stereoOf (routed (
                              [&] (Routing const& r)
                              {
                                  if (r.mode == Mode::captureOnly)
                                      return quadOf (input);

                                  return x + ((r.sparesFirstEcho ? echo : shaped) - x) * share;
                              }));
                      });
    }

    DelaySettings const& settings;
    DelayLines<2> lines;
    DelayTimes<2> times;
    Timing timing;
    Crossfade<DampingFilter> filter;
    Crossfade<Routing> routing;
    StereoMatrix balance {}, feedback {}; // on their way to what the knobs say
    Strides strides;
    float clipGain = 2;
};

Ostrak::IVoiceManager* VtoDelay::createVoiceManager() { return makeVoices<Voice> (this); }

} // namespace

VtoEffect* newStereoDelay (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new VtoDelay (instrument, name, info);
}

} // namespace Vto
