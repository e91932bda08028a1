// The base of the modulators that map one incoming value, mostly a MIDI message's, through a window and a curve.
#pragma once

#include "engine/dsp/Waves.h"
#include "engine/modulators/ModulatorType.h"
#include "engine/plugins/Curve.h"

namespace Vto
{

constexpr float highestMidiValue = 127;

/** The name of a controller, or its number in three digits. */
inline std::string controllerText (int controller)
{
    auto const name = Ostrak::getMidiControllerName (controller);
    return ! name.empty() ? name : std::to_string (1000 + controller).substr (1);
}

class VtoMidiModulator : public ModulatorType, public DrawnCurve
{
public:
    enum
    {
        minimum = ModulatorType::firstOwnParameter,
        maximum,
        shape,
        firstOwnParameter
    };

    VtoMidiModulator (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info,
                      Names outputs = { "" })
        : ModulatorType (instrument, name, info, std::move (outputs)), DrawnCurve (static_cast<VtoPlugin&> (*this), 0)
    {
        useSettings (window);
        addParameter (minimum, "Min", 0).drawn = true;
        addParameter (maximum, "Max", 1).drawn = true;
        addParameter (shape, "Shape", 0.5f).drawn = true;
    }

    /** By the parameters without modulation. An empty or reversed window is a threshold at its "min". */
    float mapValue (float x)
    {
        float const low = (float) window.min / highestMidiValue, high = (float) window.max / highestMidiValue;
        float const position = x <= low ? 0 : x >= high ? 1 : (x - low) / (high - low);
        return mix (getParameter (minimum), getParameter (maximum),
                    curveShape (position, 2 * getParameter (shape) - 1));
    }

    float mapMidiValue (int value) { return mapValue ((float) value / highestMidiValue); }
    bool isInInputRange (int value) const { return window.min <= value && value <= window.max; }

    std::string getWaveformName (int) override { return getName(); }

    void drawCurve (std::vector<float>& points, int numCycles) override
    {
        for (size_t i = 0; i < points.size(); ++i)
            points[i] = mapValue ((float) i * (float) numCycles / (float) points.size());
    }

    /** Holds the last input. Ticks do nothing to it, so neither does "Freeze". */
    struct Voice : VoiceOf<VtoMidiModulator>
    {
        using VoiceOf::VoiceOf;

        void start() override
        {
            take (modulator.restingInput);
            VoiceOf::start();
        }

        void handleParameterChange (int index, float) override
        {
            if (index >= minimum && index <= shape)
                take (heldInput);
        }

        float getModulationValue (int) override { return mapped; }

        void take (float input)
        {
            heldInput = input;
            mapped = modulator.mapValue (input);
        }

        void takeMidiValue (int input) { take ((float) input / highestMidiValue); }

    private:
        float heldInput = 0, mapped = 0;
    };

    Ostrak::IVoiceManager* createVoiceManager() override { return makeVoices<Voice> (this); }

protected:
    static constexpr int any = -1;

    /** Hands an input of 0 to 1 to the playing voices of that channel and key. */
    void send (float input, int channel = any, int key = any)
    {
        forEachActiveVoice (
            [&] (VtoVoice& voice)
            {
                if ((channel == any || voice.channel == channel) && (key == any || voice.key == key))
                    static_cast<Voice&> (voice).take (input);
            });
    }

    float restingInput = 0; // of a voice that no message has reached yet

private:
    struct Window : Settings
    {
        int64_t min = 0, max = 127;

        Window()
        {
            add ("min", min);
            add ("max", max);
        }
    } window;
};

} // namespace Vto
