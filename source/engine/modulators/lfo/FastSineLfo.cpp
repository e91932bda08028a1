// "lFSLFO": two sines a quarter of a cycle apart, from a vector that turns a little at every tick.
#include "engine/dsp/Rotators.h"
#include "engine/modulators/lfo/LfoType.h"

namespace Vto
{
namespace
{

class VtoFastSineLFO : public LfoType
{
public:
    enum
    {
        startPhase = firstOwnParameter
    };

    VtoFastSineLFO (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
        : LfoType (instrument, name, info, { "Sine", "Cos" })
    {
        addParameter (startPhase, "Start Phase");
    }

    static std::pair<double, double> cosineAndSineAt (double cycles)
    {
        double const angle = 2 * piAs<double> * std::fmod (cycles, 1.0);
        return { std::cos (angle), std::sin (angle) };
    }

    struct Voice : LfoVoiceOf<VtoFastSineLFO>
    {
        using LfoVoiceOf::LfoVoiceOf;

        void finishStart() override
        {
            LfoVoiceOf::finishStart();
            std::tie (pointer.cosine, pointer.sine) = cosineAndSineAt (paramValue (startPhase));
        }

        void handleParameterChange (int index, float) override
        {
            if (index == speed)
                followTempo();
            else if (index == speedMultiplier)
                setStep (cyclesPerTick());
        }

        // Too fast for its ticks, it seems to turn slowly or backwards, and at every rate alike.
        void setStep (double cycles)
        {
            if (int const perLongTick = modulator.ticksPerLongTick(); perLongTick > 1)
                cycles = std::remainder (cycles * perLongTick, 1.0) / perLongTick;

            std::tie (pointer.stepCosine, pointer.stepSine) = cosineAndSineAt (cycles);
        }

        void settingsApplied() override { followTempo(); }

        // By "Speed x" without its modulation, until that changes next.
        void followTempo() override
        {
            setStep (modulator.cyclesPerTickAt (paramValue (speed), modulator.getParameter (speedMultiplier)));
        }

        void updateModulation() override
        {
            pointer.turn();
            pointer.normalise();
        }

        float getModulationValue (int output) override
        {
            return inRange ((float) ((output == 0 ? pointer.cosine : pointer.sine) + 1) / 2);
        }

        Phasor<double> pointer;
    };

    Ostrak::IVoiceManager* createVoiceManager() override { return makeVoices<Voice> (this); }
};

} // namespace

VtoModulator* newFastSineLfo (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new VtoFastSineLFO (instrument, name, info);
}

} // namespace Vto
