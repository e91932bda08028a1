// "@COMB" and "@Allpass": a loop around a delay of one period of the cutoff, with room for a hosted effect.
#include "engine/dsp/DelayLine.h"
#include "engine/dsp/NoteCutoff.h"
#include "engine/dsp/Transitions.h"
#include "engine/framework/Finite.h"
#include "engine/plugins/Effect.h"

namespace Vto
{
namespace
{

constexpr NoteCutoff cutoffLaw;

struct LoopSettings : Settings
{
    static constexpr float spreadRate = 44100;

    float maxStereoSpread = 23;    // samples at spreadRate
    float delayTimeDezipper = 100; // ms

    LoopSettings()
    {
        add ("maxStereoSpread", maxStereoSpread);
        add ("delayTimeDezipper", delayTimeDezipper);
    }

    void afterReading (picojson::value const&) override
    {
        maxStereoSpread = std::clamp (maxStereoSpread, 0.0f, spreadRate);
    }
};

enum class Loop
{
    comb,
    allpass
};

template <Loop loop>
class LoopFilter : public VtoEffect
{
public:
    enum
    {
        cutoff = firstOwnParameter,
        feedback,
        spread
    };

    LoopFilter (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
        : VtoEffect (instrument, name, info)
    {
        if (loop == Loop::allpass)
            useSettings (settings);
        else
            settings.delayTimeDezipper = 200; // the comb's are fixed, and not saved

        addParameter (cutoff, "Cutoff", 0.5f, [] (float v) { return Ostrak::formatFrequency (cutoffLaw.at (v)); });
        addParameter (feedback, "Feedback", 0.5f, [] (float v) { return std::to_string (nearest (200 * v) - 100); });
        addParameter (spread, "Stereo Spread");

        parameters[cutoff].range = [] { return cutoffLaw.range(); };
        parameters[cutoff].fromDisplay = [] (float hz) { return cutoffLaw.valueOf (hz); };
        parameters[feedback].bipolar = true;
        parameters[feedback].range = std::pair (-100.0f, 100.0f);
        parameters[feedback].fromDisplay = [] (float shown) { return (std::trunc (shown) + 100) / 200; };
    }

    // Both in samples.
    float periodAt (float v) { return getSampleRate() / cutoffLaw.at (v); }
    float spreadAt (float v) { return getSampleRate() * settings.maxStereoSpread / LoopSettings::spreadRate * v; }

    struct Voice : DryWetRampVoice
    {
        explicit Voice (LoopFilter* f) : DryWetRampVoice (f), filter (*f) {}

        void prepare() override
        {
            int const length = (int) (filter.periodAt (0) + filter.spreadAt (1)) + 2;
            left.resize (length);
            right.resize (length);
        }

        void handleParameterChange (int index, float value) override
        {
            if (index == cutoff)
                period.setTarget (filter.periodAt (value));
            else if (index == feedback)
                gainGlide.set (std::clamp (2 * value - 1, -mostFeedback, mostFeedback));
        }

        void clearState() override
        {
            left.clear();
            right.clear();
            lastReturned = 0;
            hosts = feedbackVoice != nullptr;
            gainGlide.settle();
            period.setTime (filter.settings.delayTimeDezipper, filter.getSampleRate(), 3);
            period.snap();
        }

        bool process (float** in, float** out, int offset, int frames) override
        {
            // The allpass's lines hold another level of sound then.
            if (loop == Loop::allpass && hosts != (feedbackVoice != nullptr))
                clearState();

            int position = 0; // of the hosted effect in the piece
            gainGlide.duringPiece (offset, frames,
                                   [&] (auto gain, int from, int count)
                                   { render (in, out, from, count, gain, position); });
            return true;
        }

        // What is fed back is of the frame before. In the comb it is the echo; its lines are read one sample sooner, so
        // that it sounds at its pitch. The allpass has no pitch, and feeds back all that it puts out: so its lines hold
        // no resonance that is not heard, and nothing bursts out once it feeds back less. Around a hosted effect it
        // feeds back the echo, too: one that distorts would sound other than it always did if it got another level.
        template <class Gain>
        void render (float** in, float** out, int offset, int frames, Gain nextGain, int& position)
        {
            float const rightExtra = filter.spreadAt (paramValue (spread));
            Smoother::Block delay (period);
            Stereo returned = lastReturned;

            mixFrames (in, out, offset, frames, wet(),
                       [&] (Stereo x)
                       {
                           float const gain = nextGain();
                           Stereo const passed = x * gain;
                           Stereo const fed = each (loop == Loop::comb ? x + returned * gain : x - returned * gain,
                                                    Ostrak::soundOrZero);
                           left.write (fed[0]);
                           right.write (fed[1]);

                           float const now = delay.next() - (loop == Loop::comb ? 1 : 0);
                           Stereo echo { left.read (now), right.read (now + rightExtra) };

                           if (feedbackVoice != nullptr)
                               echo = hosted (echo, position++);

                           if (loop == Loop::comb)
                           {
                               returned = echo;
                               return fed;
                           }

                           if (feedbackVoice == nullptr)
                               return returned = passed + echo;

                           returned = echo;
                           return fed * gain + echo;
                       });

            lastReturned = returned;
        }

        Stereo hosted (Stereo frame, int position)
        {
            processFeedback (frame, position);
            return each (frame, Ostrak::soundOrZero); // the allpass puts it out as it is
        }

        // An allpass that loses nothing would keep for ever what a turned knob leaves in it.
        static constexpr float mostFeedback = loop == Loop::comb ? 1 : 0.99f;

        LoopFilter& filter;
        DelayLine left, right;
        Smoother period;
        Gliding<float> gainGlide;
        Stereo lastReturned;
        bool hosts = false;
    };

    Ostrak::IVoiceManager* createVoiceManager() override { return makeVoices<Voice> (this); }

    LoopSettings settings;
};

using VtoCombFilter = LoopFilter<Loop::comb>;
using VtoAllpassFilter = LoopFilter<Loop::allpass>;

} // namespace

VtoEffect* newCombFilter (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new VtoCombFilter (instrument, name, info);
}

VtoEffect* newAllpassFilter (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new VtoAllpassFilter (instrument, name, info);
}

} // namespace Vto
