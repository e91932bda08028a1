// "@Wah": a resonant band-pass under a pedal. It has no sweep of its own: modulation moves "Frequency".
#include "engine/dsp/OnePole.h"
#include "engine/dsp/Transitions.h"
#include "engine/plugins/Filter.h"

namespace Vto
{
namespace
{

struct WahKernel
{
    ClampedSvf<Stereo> svf;
    float lowMix = 0;

    void clear() { svf.s1 = svf.s2 = 0; }

    Stereo tick (Stereo x)
    {
        svf.process (x);
        return svf.band + svf.low * lowMix;
    }
};

float heelHz (float v) { return 250 + 200 * v; }
float toeHz (float v) { return 1200 + 1000 * v; }
float centreHz (float pedal, float heel, float toe)
{
    return 1 + PowerLaw { heelHz (heel), toeHz (toe), 2 }.at (pedal);
}

/** Sharpest with the heel down. */
float dampingAt (float pedal, float resonance)
{
    float const root = 1 - (0.5f - 0.25f * pedal + 0.1f * (2 * resonance - 1));
    return root * root * root * root;
}

struct WahSettings : Settings
{
    float dryWetDezipperTime = 50; // ms

    WahSettings() { add ("dryWetDezipperTime", dryWetDezipperTime); }
};

class WahEffect : public VtoEffect
{
public:
    enum
    {
        pedal = firstOwnParameter,
        lowMix,
        heel,
        toe,
        resonance
    };

    WahEffect (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
        : VtoEffect (instrument, name, info)
    {
        using Ostrak::formatFrequency;

        useSettings (settings);
        addParameter (pedal, "Frequency", 1,
                      [this] (float v)
                      { return formatFrequency (centreHz (v, getParameter (heel), getParameter (toe))); });
        addParameter (lowMix, "Low Mix");
        addParameter (heel, "Low Freq", 0.5f, [] (float v) { return formatFrequency (heelHz (v)); });
        addParameter (toe, "Hi Freq", 0.5f, [] (float v) { return formatFrequency (toeHz (v)); });
        addParameter (resonance, "Rez", 0.5f);
    }

    struct Voice : DryWetVoice
    {
        explicit Voice (WahEffect* e) : DryWetVoice (e, e->settings.dryWetDezipperTime) {}

        void handleParameterChange (int index, float) override
        {
            if (index >= pedal)
                glide.set (tuning());
        }

        void clearState() override
        {
            DryWetVoice::clearState();
            kernel.clear();
            glide.set (tuning()); // the sample rate may have changed
            glide.settle();
        }

        bool process (float** in, float** out, int offset, int frames) override
        {
            glide.duringPiece (offset, frames,
                               [&] (auto next, int from, int count)
                               {
                                   Tuning const now = next;

                                   if (! (std::exchange (heard, now) == now))
                                       kernel.svf.set (now[cycles], now[damping]);

                                   runKernel (kernel,
                                              [&] (WahKernel& running, auto tick)
                                              {
                                                  mixFrames (in, out, from, count, wet(),
                                                             [&] (Stereo x)
                                                             {
                                                                 running.lowMix = next()[lowShare];
                                                                 return tick (x);
                                                             });
                                              });
                               });

            clearIfPoisoned (kernel, out, offset, frames);
            return true;
        }

        enum
        {
            cycles,
            damping,
            lowShare
        };

        using Tuning = VSimd<float, 3>;

        Tuning tuning() const
        {
            float const hz = centreHz (paramValue (pedal), paramValue (heel), paramValue (toe));
            return { hz / plugin->getSampleRate(), dampingAt (paramValue (pedal), paramValue (resonance)),
                     paramValue (lowMix) };
        }

        WahKernel kernel;
        Gliding<Tuning> glide;
        Tuning heard;
    };

    Ostrak::IVoiceManager* createVoiceManager() override { return makeVoices<Voice> (this); }

    WahSettings settings;
};

} // namespace

VtoEffect* newWah (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new WahEffect (instrument, name, info);
}

} // namespace Vto
