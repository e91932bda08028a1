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

            if (loop == Loop::allpass)
                heardShares.resize (length);
        }

        void handleParameterChange (int index, float value) override
        {
            if (index == cutoff)
                period.setTarget (filter.periodAt (value));
            else if (index == feedback)
                gainGlide.set (2 * value - 1);
        }

        void clearState() override
        {
            left.clear();
            right.clear();
            lastEcho = 0;
            gainGlide.settle();
            heardShare = 0;
            unevenFrames = 0;
            period.setTime (filter.settings.delayTimeDezipper, filter.getSampleRate(), 3);
            period.snap();
        }

        bool process (float** in, float** out, int offset, int frames) override
        {
            int position = 0; // of the hosted effect in the piece
            gainGlide.duringPiece (offset, frames,
                                   [&] (float gain, int from, int count)
                                   {
                                       if (loop == Loop::allpass)
                                           followHeardShare (gain);

                                       if (loop == Loop::allpass && unevenFrames > 0)
                                           renderUneven (in, out, from, count, gain, position);
                                       else
                                           render<false> (in, out, from, count, gain, position);
                                   });
            return true;
        }

        /** However much goes round in an allpass, it lets out no more than came in: of what its lines hold, the less is
            heard the more it feeds back. Once it feeds back less, the rest would burst out. */
        void followHeardShare (float gain)
        {
            constexpr float least = 1e-3f;
            float const before = std::exchange (heardShare, std::max (1 - gain * gain, least));

            if (heardShare == before || before == 0)
                return;

            if (unevenFrames == 0)
                heardShares.write (heardShares.size(),
                                   [=] (float* place, int, int count) { std::fill_n (place, count, before); });

            unevenFrames = heardShares.size();
            lastEcho = lastEcho * std::min (before / heardShare, 1.0f);
        }

        // What is fed back is the echo of the frame before. The comb sounds at its pitch because its lines are read one
        // sample sooner; the allpass has no pitch, and its loop is one longer than the period.
        template <bool isUneven>
        void render (float** in, float** out, int offset, int frames, float gain, int& position)
        {
            float const rightExtra = filter.spreadAt (paramValue (spread));
            Smoother::Block delay (period);
            Stereo echo = lastEcho;

            mixFrames (in, out, offset, frames, wet(),
                       [&] (Stereo x)
                       {
                           Stereo const fed =
                               each (loop == Loop::comb ? x + echo * gain : x - echo * gain, Ostrak::soundOrZero);
                           left.write (fed[0]);
                           right.write (fed[1]);

                           float const now = delay.next() - (loop == Loop::comb ? 1 : 0);
                           echo = { left.read (now), right.read (now + rightExtra) };

                           if (isUneven)
                           {
                               heardShares.write (heardShare);
                               echo = echo * std::min (heardShares.read (now) / heardShare, 1.0f);
                           }

                           if (feedbackVoice != nullptr)
                               echo = hosted (echo, position++);

                           return loop == Loop::comb ? fed : fed * gain + echo;
                       });

            lastEcho = echo;
        }

        /** Apart, so that it costs the usual loop no registers. */
        [[gnu::noinline]] void renderUneven (float** in, float** out, int offset, int frames, float gain, int& position)
        {
            render<true> (in, out, offset, frames, gain, position);
            unevenFrames = std::max (unevenFrames - frames, 0);
        }

        Stereo hosted (Stereo frame, int position)
        {
            processFeedback (frame, position);
            return each (frame, Ostrak::soundOrZero); // the allpass puts it out as it is
        }

        LoopFilter& filter;
        DelayLine left, right;
        Smoother period;
        Gliding<float> gainGlide;
        float heardShare = 0;  // by the present gain; 0 before the first piece
        DelayLine heardShares; // by the gains under which the frames in the lines were written, while they differ
        int unevenFrames = 0;  // for which they still may
        Stereo lastEcho;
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
