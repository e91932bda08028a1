// "nCnt" and "nICnt": how many notes their layer or instrument holds, and how many it has begun.
#include "engine/dsp/WholeNumbers.h"
#include "engine/modulators/ModulatorType.h"
#include "engine/plugins/LayerGroupSource.h"

namespace Vto
{
namespace
{

class VtoNoteCount : public ModulatorType
{
public:
    VtoNoteCount (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
        : ModulatorType (instrument, name, info, { "Total", "On/Off", "Legato", "Pulse" })
    {
    }

    struct Voice : VoiceOf<VtoNoteCount>
    {
        using VoiceOf::VoiceOf;

        void start() override
        {
            VoiceOf::start();
            notesSeen = modulator.getNoteCounts().started;
        }

        // It hears no MIDI: the pulse begins with the tick at which the count of begun notes has risen.
        void controlTick() override
        {
            VoiceOf::controlTick();
            auto const started = modulator.getNoteCounts().started;
            hasBegun = pulse (started > std::exchange (notesSeen, started), pulseLeft);
        }

        float getModulationValue (int output) override
        {
            auto const numHeld = modulator.getNoteCounts().held;

            switch (output)
            {
                case 0: return (float) numHeld / (float) std::max (modulator.getPolyphony(), 1);
                case 1: return numHeld > 0;
                case 2: return numHeld > 1;
                default: return hasBegun;
            }
        }

        uint32_t notesSeen = 0;
        int pulseLeft = 0;
        float hasBegun = 0;
    };

    Ostrak::IVoiceManager* createVoiceManager() override { return makeVoices<Voice> (this); }
};

/** Also publishes its step as a layer group, so that layers can take turns. */
class VtoNoteIncrementalCounter : public ModulatorType, public MidiLayerGroupSource
{
public:
    enum
    {
        steps = firstOwnParameter
    };

    VtoNoteIncrementalCounter (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
        : ModulatorType (instrument, name, info)
    {
        addParameter (steps, "Steps", 0, [] (float v) { return std::to_string (numStepsAt (v)); });
    }

    // Layers hear a note before the counter does, so its step is there for the first one, too.
    void finishLoading (int pass) override
    {
        ModulatorType::finishLoading (pass);
        publishStep();
    }

    void voicesRebuilt() override
    {
        ModulatorType::voicesRebuilt();
        publishStep();
    }

    void noteOn (uint8_t channel, uint8_t key, uint8_t velocity) override
    {
        publishStep();
        ModulatorType::noteOn (channel, key, velocity);
    }

    struct Voice : VoiceOf<VtoNoteIncrementalCounter>
    {
        using VoiceOf::VoiceOf;

        float getModulationValue (int) override
        {
            auto const numSteps = numStepsAt (modulator.getParameter (steps));
            return (float) (modulator.getNoteCounts().started % numSteps) / (float) (numSteps - 1);
        }
    };

    Ostrak::IVoiceManager* createVoiceManager() override { return makeVoices<Voice> (this); }

private:
    void publishStep() { publishGroup (stepNames[getNoteCounts().started % numStepsAt (getParameter (steps))]); }

    static constexpr int mostSteps = 100;

    static uint32_t numStepsAt (float v) { return (uint32_t) std::max (wholeNumber (v * mostSteps), 2); }

    Names const stepNames = numbered ("", 0, mostSteps - 1);
};

} // namespace

VtoModulator* newNoteCount (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new VtoNoteCount (instrument, name, info);
}

VtoModulator* newIncrementalCounter (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new VtoNoteIncrementalCounter (instrument, name, info);
}

} // namespace Vto
