// "lMAC": four knobs that a patch names, labels and smooths, each of them an output.
#include "engine/dsp/Smoother.h"
#include "engine/modulators/BorrowedText.h"
#include "engine/modulators/ModulatorType.h"

namespace Vto
{
namespace
{

constexpr int numKnobs = 4;

struct KnobSettings : KnobDisplay
{
    int64_t kind = 0;
    std::string caption; // for the editor
    float smoothingMs = 0;

    void addRows (int number)
    {
        auto const n = std::to_string (number);
        add ("k" + n, kind);
        add ("s" + n, caption);
        add ("t" + n, smoothingMs);
        addDisplayRows (number);
    }

    bool isSwitch() const { return kind == 1 || kind == 2; }
    bool isBipolar() const { return kind == 3 || kind == 5; }
};

struct LinkSettings : Settings
{
    bool linkedMode = false;    // the first knob is a switch that makes the third follow the second
    bool followerIsDeaf = true; // to its own knob, while it follows

    LinkSettings()
    {
        add ("linkedMode", linkedMode);
        add ("disconnectKnob2InLinkedMode", followerIsDeaf);
    }
};

class VtoMacroControl : public ModulatorType
{
public:
    enum
    {
        firstKnob = firstOwnParameter
    };

    VtoMacroControl (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
        : ModulatorType (instrument, name, info, numbered ("V", 1, numKnobs))
    {
        useSettings (linking);

        for (int k = 0; k < numKnobs; ++k)
        {
            knobs[k].addRows (k + 1);
            useSettings (knobs[k]);

            auto const text = [this, k] (float v) { return knobs[k].text (*this, firstKnob + k, k, v); };
            auto& row = addParameter (firstKnob + k, getOutputName (k), 0, text);
            row.bipolar = [this, k] { return knobs[k].isBipolar(); };
            row.acts = true;
        }
    }

    static bool isKnob (int index) { return index >= firstKnob && index < firstKnob + numKnobs; }

    std::string getParameterName (int index) override
    {
        auto const custom = isKnob (index) ? getNameAt (index - firstKnob) : "";
        return ! custom.empty() ? custom : ModulatorType::getParameterName (index);
    }

    void quantizeParameter (int index, float& value) override
    {
        ModulatorType::quantizeParameter (index, value);

        if (isKnob (index) && knobs[index - firstKnob].isSwitch())
            value = value > 0.5f ? 1.0f : 0.0f;
    }

    struct Voice : VoiceOf<VtoMacroControl>
    {
        using VoiceOf::VoiceOf;

        void prepare() override
        {
            for (int k = 0; k < numKnobs; ++k)
                glides[k].setTime (modulator.knobs[k].smoothingMs, modulator.ticksPerSecond());
        }

        void start() override
        {
            outputs = {};
            VoiceOf::start();
        }

        void settingsApplied() override { clearState(); }

        void handleParameterChange (int index, float value) override
        {
            constexpr int linkSwitch = 0, leader = 1, follower = 2;

            if (! isKnob (index))
                return;

            int const k = index - firstKnob;

            if (modulator.linking.linkedMode && (k == linkSwitch ? value : outputs[linkSwitch]) > 0.5f)
            {
                if (k == follower && modulator.linking.followerIsDeaf)
                    return;

                if (k == linkSwitch || k == leader)
                    moveTo (follower, k == leader ? value : outputs[leader]);
            }
            moveTo (k, value);
        }

        void updateModulation() override
        {
            for (int k = 0; k < numKnobs; ++k)
            {
                outputs[k] = glides[k].next();
                glides[k].endBlock();
            }
        }

        float getModulationValue (int output) override { return outputOf (outputs, output); }

        void moveTo (int k, float value)
        {
            glides[k].setTarget (value);

            if (glides[k].coefficient == 0)
                outputs[k] = value;
        }

        void clearState() override
        {
            for (int k = 0; k < numKnobs; ++k)
                glides[k].snap (outputs[k] = glides[k].target);
        }

        std::array<Smoother, numKnobs> glides;
        std::array<float, numKnobs> outputs {};
    };

    Ostrak::IVoiceManager* createVoiceManager() override { return makeVoices<Voice> (this); }

    LinkSettings linking;
    std::array<KnobSettings, numKnobs> knobs;
};

} // namespace

VtoModulator* newMacro (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new VtoMacroControl (instrument, name, info);
}

} // namespace Vto
