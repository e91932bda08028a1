// "nShap": puts a control value through the window and curve of the MIDI modulators, folded in two if wanted.
#include "engine/modulators/BorrowedText.h"
#include "engine/modulators/MidiDriven.h"

namespace Vto
{
namespace
{

struct ScalerSettings : Settings
{
    bool displayFromTarget = false;

    ScalerSettings() { add ("dt", displayFromTarget); }
};

class VtoValueShaper : public VtoMidiModulator
{
public:
    enum
    {
        input = firstOwnParameter,
        fold
    };

    VtoValueShaper (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
        : VtoMidiModulator (instrument, name, info)
    {
        useSettings (settings);

        addParameter (input, "Input", 1,
                      [this] (float v) {
                          return settings.displayFromTarget ? textOfTarget (*this, 0, mapValue (v))
                                                            : percentText (*this, input, v);
                      });
        addParameter (fold, "x2", 0, Ostrak::formatOnOff);
    }

    struct ScalerVoice : Voice
    {
        using Voice::Voice;

        void handleParameterChange (int index, float value) override
        {
            if (index != input && index != fold)
                return Voice::handleParameterChange (index, value);

            float const x = paramValue (input);
            take (paramValue (fold) > 0.5f ? 1 - std::abs (2 * x - 1) : x);
        }
    };

    Ostrak::IVoiceManager* createVoiceManager() override { return makeVoices<ScalerVoice> (this); }

    ScalerSettings settings;
};

} // namespace

VtoModulator* newScaler (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new VtoValueShaper (instrument, name, info);
}

} // namespace Vto
