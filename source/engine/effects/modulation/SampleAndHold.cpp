// "@SampleAndHoldFX": samples the signal anew at the frequency of a note.
#include "engine/dsp/HalfBand.h"
#include "engine/effects/modulation/TunedEffect.h"

namespace Vto
{
namespace
{

class SampleAndHoldEffect : public TunedEffect
{
public:
    SampleAndHoldEffect (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
        : TunedEffect (instrument, name, info)
    {
        useSettings (settings);
        addPitchParameters (firstOwnParameter);
    }

    struct Voice : TunedVoice
    {
        explicit Voice (SampleAndHoldEffect* e) : TunedVoice (e, e->settings), effect (*e) {}

        void clearState() override
        {
            held = {};
            firstHalving = secondHalving = {};
        }

        Stereo hold (Stereo x, float elapsedFrames)
        {
            if ((countdown -= elapsedFrames) < 0)
            {
                // Periods shorter than a step leave no debt, or a longer one would have to pay it off.
                countdown = std::max (countdown + period, 0.0f);
                held = x;
            }
            return held;
        }

        /** Four steps for each frame put the edges between the frames; the input is not interpolated. */
        Stereo holdOversampled (Stereo x)
        {
            auto const half = [&]
            {
                Stereo const earlier = hold (x, 0.25f);
                return firstHalving.process (earlier, hold (x, 0.25f));
            };

            Stereo const earlier = half();
            return secondHalving.process (earlier, half());
        }

        bool process (float** in, float** out, int offset, int frames) override
        {
            constexpr float slowest = 0.05f; // Hz; only a strange scale goes lower
            period = effect.getSampleRate() / std::max (slowest, frequency());
            countdown = std::min (countdown, period);

            mixFrames (in, out, offset, frames, wet(),
                       [&] (Stereo x) { return effect.settings.oversample ? holdOversampled (x) : hold (x, 1); });
            return true;
        }

        SampleAndHoldEffect& effect;
        float countdown = 0, period = 0; // frames; the clock keeps its phase through a start
        Stereo held;
        HalfBand<Stereo, 11> firstHalving, secondHalving;
    };

    Ostrak::IVoiceManager* createVoiceManager() override { return makeVoices<Voice> (this); }

    TunedSettings settings;
};

} // namespace

VtoEffect* newSampleAndHoldEffect (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new SampleAndHoldEffect (instrument, name, info);
}

} // namespace Vto
