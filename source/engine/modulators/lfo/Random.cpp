// "lRAND": four random values, drawn when a voice starts and again at the speed chosen.
#include "engine/dsp/Noise.h"
#include "engine/modulators/ModulatorType.h"

namespace Vto
{
namespace
{

class VtoRandomModulator : public ModulatorType
{
public:
    enum
    {
        minimum = firstOwnParameter,
        maximum,
        changeSpeed
    };

    VtoRandomModulator (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
        : ModulatorType (instrument, name, info, numbered ("R", 1, 4))
    {
        addParameter (minimum, "Min", 0.5f);
        addParameter (maximum, "Max", 1);
        addParameter (changeSpeed, "Change speed", 0, [this] (float v) { return hzText (*this, v, rateLawAt (v)); });
    }

    /** At exactly 0 the values stand still. */
    static PowerLaw rateLawAt (float v) { return { v != 0 ? 0.1f : 0, 20, 4 }; }

    struct Voice : TempoVoiceOf<VtoRandomModulator>
    {
        using TempoVoiceOf::TempoVoiceOf;

        void start() override
        {
            draw();
            cycleLeft = 1;
            TempoVoiceOf::start();
        }

        void handleParameterChange (int index, float) override
        {
            if (index == changeSpeed)
                followTempo();
        }

        void followTempo() override
        {
            float const v = paramValue (changeSpeed);
            step = modulator.cyclesPerTickAt (v, rateLawAt (v));
        }

        void updateModulation() override
        {
            cycleLeft -= step;

            if (cycleLeft < 0)
            {
                cycleLeft = std::max (cycleLeft + 1, 0.0);
                draw();
            }
        }

        float getModulationValue (int output) override
        {
            return mix (paramValue (minimum), paramValue (maximum), outputOf (drawn, output));
        }

        void draw() { std::generate (drawn.begin(), drawn.end(), randomUnipolar); }

        std::array<float, 4> drawn {};
        double cycleLeft = 1, step = 0;
    };

    Ostrak::IVoiceManager* createVoiceManager() override { return makeVoices<Voice> (this); }
};

} // namespace

VtoModulator* newRandom (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new VtoRandomModulator (instrument, name, info);
}

} // namespace Vto
