// "@Ramp" and "@FlipFlop": a trigger starts a time, over which the first rises and after which the second switches.
#include "engine/dsp/Smoother.h"
#include "engine/dsp/Waves.h"
#include "engine/modulators/ModulatorType.h"
#include "engine/modulators/SongGrid.h"
#include "engine/plugins/Curve.h"

namespace Vto
{
namespace
{

struct TimerSettings : Settings
{
    PowerLaw milliseconds { 10, 10000, 2 };
    bool triggerAtStartup;

    explicit TimerSettings (bool triggersByDefault) : triggerAtStartup (triggersByDefault)
    {
        add ("minTime", milliseconds.min);
        add ("maxTime", milliseconds.max);
        add ("triggerAtStartup", triggerAtStartup);
    }
};

class VtoRamp : public ModulatorType, public DrawnCurve
{
public:
    enum
    {
        minimum = firstOwnParameter,
        maximum,
        shape,
        time,
        retrigger
    };

    VtoRamp (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
        : ModulatorType (instrument, name, info), DrawnCurve (static_cast<VtoPlugin&> (*this), 0)
    {
        useSettings (settings);

        addParameter (minimum, "Min", 0).drawn = true;
        addParameter (maximum, "Max", 1).drawn = true;
        addParameter (shape, "Shape", 0.5f).drawn = true;
        addParameter (time, "Time", 0.5f, [this] (float v) { return secondsText (*this, v, settings.milliseconds); });
        addParameter (retrigger, "Retrigger", 0, Ostrak::formatOnOff).acts = true;

        parameters[time].range = [this] { return std::pair (settings.milliseconds.min, settings.milliseconds.max); };
        parameters[time].fromDisplay = [this] (float shown) { return settings.milliseconds.valueOf (shown); };
        parameters[time].fromText = [this] (std::string const& text)
        {
            if (! showsTempoDivisions (*this))
                return settings.milliseconds.valueOf (firstNumberIn (text));

            float const v = tempoDivisionTextToValue (text);
            return project().flipTempoSyncDelays ? 1 - v : v;
        };
    }

    /** The parameters are the plug-in's or a voice's. */
    template <class Parameters>
    static float valueAt (float x, Parameters parameter)
    {
        return mix (parameter (minimum), parameter (maximum), curveShape (x, 2 * parameter (shape) - 1));
    }

    std::string getWaveformName (int) override { return getName(); }

    void drawCurve (std::vector<float>& points, int numCycles) override
    {
        for (size_t i = 0; i < points.size(); ++i)
            points[i] = valueAt (std::min ((float) i * (float) numCycles / (float) points.size(), 1.0f),
                                 [this] (int index) { return getParameter (index); });
    }

    struct Voice : TempoVoiceOf<VtoRamp>
    {
        using TempoVoiceOf::TempoVoiceOf;

        void clearState() override { updateOutput(); }

        void noteOn (uint8_t noteChannel, uint8_t noteKey, uint8_t noteVelocity) override
        {
            TempoVoiceOf::noteOn (noteChannel, noteKey, noteVelocity);
            settingsApplied();
        }

        void settingsApplied() override
        {
            if (modulator.settings.triggerAtStartup)
                restart();
        }

        void handleParameterChange (int index, float value) override
        {
            if (index == time)
                followTempo();
            else if (index == retrigger && value > 0.5f)
                restart();
        }

        // A running ramp goes on from where it is, for what is left of the new length.
        void followTempo() override
        {
            int const elapsed = length - position.remaining, newLength = lengthInTicks();

            if (position.remaining > 0 && newLength >= elapsed)
                position.start (1, (length = newLength) - elapsed);
        }

        void updateModulation() override
        {
            position.next();
            updateOutput();
        }

        float getModulationValue (int) override { return output; }
        bool isFinished() override { return position.remaining == 0; }

        int lengthInTicks()
        {
            return modulator.ticksIn (secondsAt (modulator, paramValue (time), modulator.settings.milliseconds));
        }

        void restart()
        {
            position.value = 0;
            position.start (1, length = lengthInTicks());
            updateOutput();
        }

        void updateOutput()
        {
            output = valueAt (position.value, [this] (int index) { return paramValue (index); });
        }

        LinearRamp position { 1, 0, 1 }; // at its end
        int length = 0;
        float output = 0;
    };

    Ostrak::IVoiceManager* createVoiceManager() override { return makeVoices<Voice> (this); }

    TimerSettings settings { false };
};

class VtoFlipFlop : public ModulatorType
{
public:
    enum
    {
        time = firstOwnParameter,
        retrigger,
        loop
    };

    VtoFlipFlop (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
        : ModulatorType (instrument, name, info)
    {
        useSettings (settings);

        addParameter (time, "Time", 0.5f, [this] (float v) { return secondsText (*this, v, settings.milliseconds); });
        addParameter (retrigger, "Retrigger", 0, Ostrak::formatOnOff).acts = true;
        addParameter (loop, "Loop", 0, Ostrak::formatOnOff);
    }

    // The voices that heard of a patch's settings have been replaced since.
    void finishLoading (int pass) override
    {
        ModulatorType::finishLoading (pass);

        if (RenderHold const hold (instrument); pass == 1)
            forEachVoice ([] (VtoVoice& voice) { voice.settingsApplied(); });
    }

    struct Voice : VoiceOf<VtoFlipFlop>
    {
        using VoiceOf::VoiceOf;

        void finishStart() override
        {
            VoiceOf::finishStart();

            if (modulator.processingLevel == 0)
                trigger (paramValue (time));
        }

        void settingsApplied() override
        {
            if (modulator.settings.triggerAtStartup)
                trigger (modulator.getParameter (time));
            else
                output = 1;
        }

        void handleParameterChange (int index, float value) override
        {
            if (index == retrigger && value > 0.5f)
                trigger (paramValue (time));
        }

        void updateModulation() override
        {
            if (isSynced() && grid.tick (modulator) && ticksLeft > 1)
                ticksLeft = 1 + grid.restOfStep (beatsAt (paramValue (time)));

            if (ticksLeft > 0 && --ticksLeft > 0)
                return;

            if (paramValue (loop) > 0.5f)
                hold (1 - output, paramValue (time));
            else
                output = 1;
        }

        float getModulationValue (int) override { return output; }
        bool isFinished() override { return ticksLeft == 0; }

        void trigger (float timeValue)
        {
            grid.begin (modulator);
            hold (0, timeValue);
        }

        void hold (float level, float timeValue)
        {
            output = level;
            ticksLeft = isSynced() ? grid.nextStep (beatsAt (timeValue)) : modulator.ticksIn (secondsAt (timeValue));
        }

        bool isSynced() { return showsTempoDivisions (modulator) && beatsAt (paramValue (time)) > 0; }
        float secondsAt (float v) { return modulator.secondsBySwitchAt (v, modulator.settings.milliseconds); }
        float beatsAt (float v) { return secondsAt (v) * modulator.getTempo() / 60; }

        SongGrid grid;
        float output = 0;
        int ticksLeft = 0;
    };

    Ostrak::IVoiceManager* createVoiceManager() override { return makeVoices<Voice> (this); }

    TimerSettings settings { true };
};

} // namespace

VtoModulator* newRamp (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new VtoRamp (instrument, name, info);
}

VtoModulator* newFlipFlop (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new VtoFlipFlop (instrument, name, info);
}

} // namespace Vto
