// "@Pan": a balance control. Each side is scaled on its own; nothing crosses to the other.
#include "engine/plugins/Effect.h"

namespace Vto
{
namespace
{

struct PanSettings : Settings
{
    bool unityCenterGain = false; // else the project says how loud the centre is
    bool linearFade = false;      // else equal power
    float dezipperTime = 0;       // ms

    PanSettings()
    {
        add ("unityCenterGain", unityCenterGain);
        add ("linearFade", linearFade);
        add ("dezipperTime", dezipperTime);
    }
};

class PanEffect : public VtoEffect
{
public:
    enum
    {
        pan = firstOwnParameter
    };

    PanEffect (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
        : VtoEffect (instrument, name, info)
    {
        useSettings (settings);
        addParameter (pan, "Pan", 0.5f, Ostrak::formatBalance).bipolar = true;
    }

    Stereo gainsAt (float v) const
    {
        Stereo gains (1 - v, v);

        if (settings.unityCenterGain)
            return settings.linearFade ? gains * 2 : each (gains, sineOfQuarters<1>) / sineOfQuarters<1> (0.5f);

        if (settings.linearFade)
            computeLinearPanGains (gains[0], gains[1], v);
        else
            computePanGains (gains[0], gains[1], v);

        return gains;
    }

    struct Voice : VtoVoice
    {
        explicit Voice (PanEffect* e) : VtoVoice (e), effect (*e) {}

        void handleParameterChange (int index, float) override
        {
            if (index != PanEffect::pan && index != dryWet)
                return;

            Stereo const gains = effect.gainsAt (paramValue (PanEffect::pan));
            left.setTarget (mix (1, gains[0], paramValue (dryWet)));
            right.setTarget (mix (1, gains[1], paramValue (dryWet)));
        }

        void settingsApplied() override { clearState(); }

        void clearState() override
        {
            for (auto* side : { &left, &right })
            {
                side->setTime (effect.glideMs (effect.settings.dezipperTime), effect.getSampleRate());
                side->snap();
            }
        }

        bool process (float** in, float** out, int offset, int frames) override
        {
            Smoother::Block l (left), r (right);
            forEachFrame (in, out, offset, frames, [&] (Stereo x) { return x * Stereo (l.next(), r.next()); });
            return true;
        }

        PanEffect& effect;
        Smoother left, right; // the law's gain and "Dry/Wet" in one
    };

    Ostrak::IVoiceManager* createVoiceManager() override { return makeVoices<Voice> (this); }

    PanSettings settings;
};

} // namespace

VtoEffect* newPan (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new PanEffect (instrument, name, info);
}

} // namespace Vto
