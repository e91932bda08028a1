// The base of oscillators whose wave is a list of harmonics, saved with the program.
#pragma once

#include "engine/oscillators/wavetable/WavetableDefinition.h"
#include "engine/plugins/Oscillator.h"

namespace Vto
{
/** It has no tables before its first program or edit, and its voices end at once until then. */
class HarmonicOsc : public VtoOsc,
                    public Ostrak::ISampleDataProviderInterface,
                    public WavetableObserver,
                    public WavetableProvider
{
public:
    HarmonicOsc (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
        : VtoOsc (instrument, name, info)
    {
        definition.publish (newDefinition());
    }

    void getProgramState (picojson::value& out, bool full) override
    {
        VtoOsc::getProgramState (out, full);
        definition.read()->saveHarmonics (Ostrak::makeObject (out));
    }

    Ostrak::SampleProvider* getWaveformProvider (int, int numPoints, int) override
    {
        return WavetableDefinition::getWavetableWaveformProvider (&displayTable, numPoints);
    }

    std::string getWaveformName (int) override { return getProgramName(); }
    ISampleDataProviderInterface* getSampleDataProvider() override { return this; }
    WavetableDefinition* getWavetableDefinition() override { return &*definition.read(); }

    void wavetableChanged (WavetableDefinition* edited) override
    {
        if (edited != getWavetableDefinition())
            return;

        publish (copyOfDefinition());
        stateChanged();
    }

    Guarded<WavetableDefinition> definition;

protected:
    std::unique_ptr<WavetableDefinition> newDefinition()
    {
        return std::make_unique<WavetableDefinition> (tableLength, numHarmonics, this);
    }

    std::unique_ptr<WavetableDefinition> copyOfDefinition()
    {
        auto copy = newDefinition();
        copy->copyFrom (*definition.read());
        return copy;
    }

    void publish (std::unique_ptr<WavetableDefinition> built)
    {
        displayTable = *built->tableForKey (0);
        definition.publish (std::move (built));
        ++changeCounter;
    }

private:
    static constexpr size_t tableLength = 2048, numHarmonics = 128;

    Wavetable displayTable { tableLength }; // a copy, since providers outlive definitions
};
} // namespace Vto
