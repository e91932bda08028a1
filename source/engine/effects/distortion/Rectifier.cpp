// "@Rectifier": from half-wave to full-wave rectification.
#include "engine/plugins/Effect.h"

namespace Vto
{
namespace
{

struct RectifierSettings : Settings
{
    float dryWetDezipperTime = 50, typeDezipperTime = 50; // ms

    RectifierSettings()
    {
        add ("dryWetDezipperTime", dryWetDezipperTime);
        add ("typeDezipperTime", typeDezipperTime);
    }
};

class RectifierEffect : public VtoEffect
{
public:
    enum
    {
        type = firstOwnParameter
    };

    RectifierEffect (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
        : VtoEffect (instrument, name, info)
    {
        useSettings (settings);
        addParameter (type, "Type");
    }

    struct Voice : DryWetVoice
    {
        explicit Voice (RectifierEffect* e) : DryWetVoice (e, e->settings.dryWetDezipperTime), effect (*e) {}

        void handleParameterChange (int index, float value) override
        {
            if (index == type)
                signedShare.setTarget ((1 - value) / 2);
        }

        void clearState() override
        {
            DryWetVoice::clearState();
            signedShare.setTime (effect.settings.typeDezipperTime, effect.getSampleRate());
            signedShare.snap();
        }

        bool process (float** in, float** out, int offset, int frames) override
        {
            Smoother::Block now (signedShare);
            mixFrames (in, out, offset, frames, wet(),
                       [&] (Stereo x)
                       {
                           float const share = now.next();
                           return x * share + abs (x) * (1 - share);
                       });
            return true;
        }

        RectifierEffect& effect;
        Smoother signedShare; // a half of it cancels the negative half-waves
    };

    Ostrak::IVoiceManager* createVoiceManager() override { return makeVoices<Voice> (this); }

    RectifierSettings settings;
};

} // namespace

VtoEffect* newRectifier (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new RectifierEffect (instrument, name, info);
}

} // namespace Vto
