// "@Slowdown": records all the time, and while engaged plays the recording at a fixed lower speed. When it has fallen a
// whole ring behind, it is at the newest sound again.
#include "engine/dsp/Transitions.h"
#include "engine/effects/delay/FrameRing.h"
#include "engine/plugins/Effect.h"

namespace Vto
{
namespace
{

struct SlowdownSettings : Settings
{
    float maxLengthSeconds = 20;
    float minPlaybackSpeed = 0.25f;

    SlowdownSettings()
    {
        add ("maxLengthSeconds", maxLengthSeconds);
        add ("minPlaybackpeed", minPlaybackSpeed); // as patches spell it
    }

    void afterReading (picojson::value const&) override
    {
        constexpr float fastest = 1000;

        maxLengthSeconds = std::clamp (maxLengthSeconds, 0.0f, longestLineMs / 1000);
        minPlaybackSpeed = std::clamp (minPlaybackSpeed, 0.0f, fastest);
    }
};

class SlowdownEffect : public VtoEffect
{
public:
    enum
    {
        speed = firstOwnParameter,
        engaged
    };

    SlowdownEffect (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
        : VtoEffect (instrument, name, info)
    {
        useSettings (settings);

        addParameter (speed, "Speed", 0.5f,
                      [this] (float v) { return "x" + Ostrak::formatTwoDecimals ((float) speedAt (v)); });
        addParameter (engaged, "Engaged", 0, Ostrak::formatOnOff);
    }

    double speedAt (float v) const { return settings.minPlaybackSpeed + (1.0 - settings.minPlaybackSpeed) * v; }

    struct Voice : DryWetRampVoice
    {
        explicit Voice (SlowdownEffect* e) : DryWetRampVoice (e), effect (*e) {}

        void prepare() override
        {
            prepareRing (*this, ring, (int) (effect.getSampleRate() * effect.settings.maxLengthSeconds + 1));
        }

        void clearState() override
        {
            ring.clear();
            goesLive = isLive();
            source.set ({ goesLive, 0 });
            source.settle (effect.getSampleRate());
        }

        void controlTick() override
        {
            DryWetRampVoice::controlTick();

            if (! source.present().isLive && isAboutToBeOverwritten (source.present().place))
                source.set ({ false, (double) ring.writePosition() });
        }

        /** In time for a fade. A short ring has no room for one. */
        bool isAboutToBeOverwritten (double place)
        {
            constexpr float seconds = 0.03f;

            int const room = (int) (effect.getSampleRate() * seconds);
            double const age = ring.wrap (ring.writePosition() - place);
            return step() < 1 && ring.size() > 2 * room && age > ring.size() - room;
        }

        [[gnu::flatten]] bool process (float** in, float** out, int offset, int frames) override
        {
            if (isLive() != goesLive)
            {
                bool const isFading = ! source.isSettled();
                goesLive = isLive();
                source.set ({ goesLive, (double) ring.writePosition() });

                if (! goesLive && ! isFading) // it begins at the newest sound, which needs no fade
                    source.settle (effect.getSampleRate());
            }

            if (source.isSettled() && goesLive)
            {
                forEachFrame (in, out, offset, frames,
                              [&] (Stereo x)
                              {
                                  ring.write (x);
                                  return x;
                              });
                return true;
            }

            source.duringPiece (
                [&, step = step()] (auto& playing)
                {
                    mixFrames (in, out, offset, frames, wet(),
                               [&] (Stereo x)
                               {
                                   ring.write (x);
                                   playing.nextFrame();
                                   return playing ([&] (Source& from) { return from.isLive ? x : play (from, step); });
                               });
                });
            return true;
        }

        struct Source
        {
            bool isLive = true;
            double place = 0; // in the ring
        };

        bool isLive() { return paramValue (engaged) <= 0.5f; }
        double step() { return effect.speedAt (paramValue (speed)); }

        Stereo play (Source& recorded, double step) const
        {
            return ring.read (std::exchange (recorded.place, ring.wrap (recorded.place + step)));
        }

        SlowdownEffect& effect;
        FrameRing ring;
        Crossfade<Source> source;
        bool goesLive = true; // if not at once, when a fade has ended
    };

    Ostrak::IVoiceManager* createVoiceManager() override { return makeVoices<Voice> (this); }

    SlowdownSettings settings;
};

} // namespace

VtoEffect* newSlowdown (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new SlowdownEffect (instrument, name, info);
}

} // namespace Vto
