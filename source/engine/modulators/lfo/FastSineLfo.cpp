// "lFSLFO": two sines a quarter of a cycle apart, from a vector that turns a little at every tick.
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

    VtoFastSineLFO (VtoInstrument* instrument, std::string const& name)
        : LfoType (instrument, name, "lFSLFO", { "Sine", "Cos" })
    {
        addParameter (startPhase, "Start Phase");
    }

    struct UnitVector
    {
        float x = 1, y = 0;

        static UnitVector at (float cycles)
        {
            float const angle = 2 * pi * std::fmod (cycles, 1.0f);
            return { std::cos (angle), std::sin (angle) };
        }
    };

    struct Voice : LfoVoiceOf<VtoFastSineLFO>
    {
        using LfoVoiceOf::LfoVoiceOf;

        void start() override
        {
            LfoVoiceOf::start();
            pointer = UnitVector::at (paramValue (startPhase));
        }

        void handleParameterChange (int index, float) override
        {
            if (index == speed)
                followTempo();
            else if (index == speedMultiplier)
                turn = UnitVector::at (cyclesPerTick());
        }

        void settingsApplied() override { followTempo(); }

        // By "Speed x" without its modulation, until that changes next.
        void followTempo() override
        {
            turn = UnitVector::at (
                modulator.cyclesPerTickAt (paramValue (speed), modulator.getParameter (speedMultiplier)));
        }

        void updateModulation() override
        {
            float const x = pointer.x * turn.x - pointer.y * turn.y, y = pointer.x * turn.y + pointer.y * turn.x;
            float const toUnitLength = 1.5f - (x * x + y * y) / 2; // one step of Newton's method
            pointer = { x * toUnitLength, y * toUnitLength };
        }

        float getModulationValue (int output) override
        {
            return inRange (((output == 0 ? pointer.x : pointer.y) + 1) / 2);
        }

        UnitVector pointer, turn;
    };

    Ostrak::IVoiceManager* createVoiceManager() override { return makeVoices<Voice> (this); }
};

} // namespace

VtoModulator* newFastSineLfo (VtoInstrument* instrument, std::string const& name)
{
    return new VtoFastSineLFO (instrument, name);
}

} // namespace Vto
