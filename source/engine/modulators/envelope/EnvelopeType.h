// The base of the two envelopes: the times of their stages, and how notes trigger one that runs once for all voices.
#pragma once

#include "engine/modulators/ModulatorType.h"
#include "engine/plugins/EnvelopeCurve.h"

namespace Vto
{

struct EnvelopeSettings : Settings
{
    /** Which notes trigger a global envelope. In every mode but the first, any note's end releases it. */
    enum
    {
        noNotes,
        firstNote,
        overlappingNotes,
        allNotes
    };

    int64_t globalTriggeringMode = noNotes;
    bool forceZeroDisplay = true;    // a stage at its shortest shows 0
    bool realtimeTimeChanges = true; // else times, levels and curves wait for the next note
    PowerLaw delay { 0, 5000, 3 }, attack { 0.25f, 15000, 3 }, release { 1, 25000, 3 }; // ms

    EnvelopeSettings();

protected:
    void addTimes (std::string const& stage, PowerLaw& milliseconds);
};

class EnvelopeType : public ModulatorType, public Ostrak::ISampleDataProviderInterface
{
public:
    /** The settings are a member of the derived type, which hands them to useSettings. */
    EnvelopeType (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info,
                  EnvelopeSettings const& settings, int gateParameter);

    bool canBeMainEnvelope() override { return true; }
    uint8_t getDefaultProcessingLevel() override { return 0; }
    std::string getWaveformName (int) override { return getProgramName(); }
    void processMidiEvent (uint8_t* bytes) override;

    /** The three outputs, of the envelope's value and its stage from 0 to 5. */
    static float outputAt (int output, float value, int stage)
    {
        return output == 0 ? value : output == 1 ? (float) stage / 5 : output == 2 ? 1 - value : 0;
    }

protected:
    /** The law is one of the settings. */
    void addTime (int index, std::string const& name, float defaultValue, PowerLaw const& milliseconds);

    /** For the outline, in which a stage at its shortest keeps a little width. */
    float drawnSeconds (int index, PowerLaw const& milliseconds);

private:
    void setGate (float value);

    EnvelopeSettings const& common;
    int const gateParameter;
};

} // namespace Vto
