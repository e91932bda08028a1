// "nVSelector": one value chooses among several outputs, as a switch or by fading from each to the next.
#include "engine/dsp/WholeNumbers.h"
#include "engine/modulators/BorrowedText.h"
#include "engine/modulators/ModulatorType.h"

namespace Vto
{
namespace
{

struct SelectorSettings : Settings
{
    enum
    {
        switched,
        linearFade,
        equalPowerFade
    };

    int64_t numOutputs = 4, mode = switched;
    bool displayCurrentOutput = false;

    SelectorSettings()
    {
        add ("nsteps", numOutputs);
        add ("interpolationMode", mode);
        add ("displayCurrentOutput", displayCurrentOutput);
    }
};

class VtoValueSelector : public ModulatorType
{
public:
    enum
    {
        selection = firstOwnParameter
    };

    VtoValueSelector (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
        : ModulatorType (instrument, name, info)
    {
        useSettings (settings);
        addParameter (selection, "Value", 0, [this] (float v) { return selectionText (v); });
    }

    int getNumModulationOutputs() override
    {
        constexpr int64_t mostOutputs = 1024; // menus list them all
        return (int) std::clamp<int64_t> (settings.numOutputs, 0, mostOutputs);
    }

    std::string getOutputName (int output) override { return "V" + std::to_string (output + 1); }

    std::string selectionText (float v)
    {
        if (! settings.displayCurrentOutput)
            return percentText (*this, selection, v);

        int const output = choose (v, getNumModulationOutputs());
        return getNameAt (output).empty() ? getOutputName (output) : getNameAt (output);
    }

    struct Voice : VoiceOf<VtoValueSelector>
    {
        using VoiceOf::VoiceOf;

        float getModulationValue (int output) override
        {
            int const count = modulator.getNumModulationOutputs();

            if (output < 0 || output >= count)
                return 0;

            float const v = values[selection];
            float const weight = std::max (1 - std::abs (v * (float) (count - 1) - (float) output), 0.0f);

            switch (modulator.settings.mode)
            {
                case SelectorSettings::switched: return output == std::min (wholeNumber (v * (float) count), count - 1);
                case SelectorSettings::linearFade: return weight;
                case SelectorSettings::equalPowerFade: return sineOfQuarters<1> (weight);
                default: return 0;
            }
        }
    };

    Ostrak::IVoiceManager* createVoiceManager() override { return makeVoices<Voice> (this); }

    SelectorSettings settings;
};

} // namespace

VtoModulator* newOutputSelector (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new VtoValueSelector (instrument, name, info);
}

} // namespace Vto
