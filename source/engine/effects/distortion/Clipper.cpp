// "@Clipper": a hard clip at a ceiling.
#include "engine/dsp/HalfBand.h"
#include "engine/dsp/Transitions.h"
#include "engine/plugins/Effect.h"

namespace Vto
{
namespace
{

struct ClipperSettings : Settings
{
    float clip = 1; // kept for the patches that have it; the parameter is what counts
    bool oversample = false;

    ClipperSettings()
    {
        add ("clip", clip);
        add ("oversample", oversample);
    }
};

class ClipperEffect : public VtoEffect
{
public:
    enum
    {
        spare = firstOwnParameter,
        clip
    };

    ClipperEffect (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
        : VtoEffect (instrument, name, info)
    {
        useSettings (settings);

        addParameter (spare, "Unused");
        addParameter (clip, "Clip", 1, gainToDecibelText);
    }

    struct Voice : DryWetRampVoice
    {
        explicit Voice (ClipperEffect* e) : DryWetRampVoice (e), effect (*e) {}

        void handleParameterChange (int index, float value) override
        {
            if (index == clip)
                ceilingGlide.set (value);
        }

        void clearState() override
        {
            ceilingGlide.settle();
            oversampler = {};
        }

        bool process (float** in, float** out, int offset, int frames) override
        {
            ceilingGlide.duringPiece (
                offset, frames,
                [&] (auto ceiling, int from, int count)
                {
                    mixFrames (in, out, from, count, wet(),
                               [&] (Stereo x)
                               {
                                   // On its way to 0 a glide may pass it by a rounding.
                                   auto const cut = [top = std::max (ceiling(), 0.0f)] (Stereo y)
                                   { return each (y, [=] (float s) { return std::clamp (s, -top, top); }); };

                                   return effect.settings.oversample ? oversampler.process (x, cut) : cut (x);
                               });
                });
            return true;
        }

        ClipperEffect& effect;
        Gliding<float> ceilingGlide;
        Oversampler<Stereo, 3> oversampler;
    };

    Ostrak::IVoiceManager* createVoiceManager() override { return makeVoices<Voice> (this); }

    ClipperSettings settings;
};

} // namespace

VtoEffect* newClipper (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new ClipperEffect (instrument, name, info);
}

} // namespace Vto
