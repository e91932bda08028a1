// The base of the LFOs: their range, and their speed, free or in time with the host.
#pragma once

#include "engine/framework/Finite.h"
#include "engine/modulators/ModulatorType.h"

namespace Vto
{

class LfoType : public ModulatorType
{
public:
    enum
    {
        shape = ModulatorType::firstOwnParameter, // unused where there is no choice
        minimum,
        maximum,
        speed,
        speedMultiplier,
        firstOwnParameter
    };

    LfoType (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info, Names outputs = { "" })
        : ModulatorType (instrument, name, info, std::move (outputs))
    {
        useSettings (rates);

        addParameter (shape, "Unused");
        addParameter (minimum, "Min", 0);
        addParameter (maximum, "Max", 1);
        addParameter (speed, "Speed", 0.25f,
                      [this] (float v)
                      { return hzText (*this, v, rates.hz, speedFactor (getParameter (speedMultiplier))); });
        addParameter (speedMultiplier, "Speed x", 0.5f, speedFactorText);
    }

    /** For values of "Speed" and "Speed x". Finite, whatever the settings. */
    double cyclesPerTickAt (float speedValue, float multiplierValue)
    {
        return Ostrak::finiteOrZero (
            ModulatorType::cyclesPerTickAt (speedValue, rates.hz, speedFactor (multiplierValue)));
    }

protected:
    struct Rates : Settings
    {
        PowerLaw hz { 0.1f, 20, 4 };

        Rates()
        {
            add ("minFreq", hz.min);
            add ("maxFreq", hz.max);
        }
    } rates;
};

template <class Type>
struct LfoVoiceOf : TempoVoiceOf<Type>
{
    using TempoVoiceOf<Type>::TempoVoiceOf;

    /** At the voice's own speed, modulation included. */
    double cyclesPerTick()
    {
        return this->modulator.cyclesPerTickAt (this->values[LfoType::speed], this->values[LfoType::speedMultiplier]);
    }

    /** Puts a wave of 0 to 1 between "Min" and "Max". */
    float inRange (float wave) const
    {
        return mix (this->values[LfoType::minimum], this->values[LfoType::maximum], wave);
    }
};

} // namespace Vto
