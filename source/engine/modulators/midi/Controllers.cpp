// "nAft", "nPAft", "nBend" and "nCC": follow pressure, the pitch wheel or one controller.
#include "engine/dsp/WholeNumbers.h"
#include "engine/modulators/MidiDriven.h"
#include "engine/plugins/Links.h"

namespace Vto
{
namespace
{

// Turns channel pressure, key pressure, the pitch wheel and controllers into control values. Each
// modulator class overrides the MIDI callbacks it answers to and hands the value on through send:
// pressure and controller values are divided by highestMidiValue first, while the wheel's value
// goes on as it came. The wheel and the controllers send their channel along, key pressure in its
// own class its channel and key, channel pressure neither. The classes are local, so the functions
// at the end are the way to create them.
struct PressureSettings : Settings
{
    bool takesBothKinds = false; // the pressure of a channel and that of a key

    explicit PressureSettings (std::string const& key) { add (key, takesBothKinds); }
};

class VtoAftertouch : public VtoMidiModulator
{
public:
    VtoAftertouch (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
        : VtoMidiModulator (instrument, name, info)
    {
        useSettings (settings);
    }

    void channelAftertouch (uint8_t, uint8_t value) override { send (value / highestMidiValue); }

    void polyAftertouch (uint8_t channel, uint8_t, uint8_t value) override
    {
        // Key pressure takes the path of channel pressure here, so its key is dropped and the
        // latest message of either kind counts.
        if (settings.takesBothKinds)
            channelAftertouch (channel, value);
    }

private:
    PressureSettings settings { "mpoly" };
};

class VtoPolyPressure : public VtoMidiModulator
{
public:
    VtoPolyPressure (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
        : VtoMidiModulator (instrument, name, info)
    {
        useSettings (settings);
    }

    void polyAftertouch (uint8_t channel, uint8_t key, uint8_t value) override
    {
        send (value / highestMidiValue, channel, key);
    }

    void channelAftertouch (uint8_t, uint8_t value) override
    {
        if (settings.takesBothKinds)
            send (value / highestMidiValue);
    }

private:
    PressureSettings settings { "mMono" };
};

class VtoMidiBend : public VtoMidiModulator
{
public:
    enum
    {
        bend = firstOwnParameter // for the editor
    };

    VtoMidiBend (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
        : VtoMidiModulator (instrument, name, info)
    {
        // The middle of the range is the wheel at rest, so the knob's default and the resting
        // input must agree.
        addParameter (bend, "Bend", 0.5f).bipolar = true;
        restingInput = 0.5f;
    }

    void pitchBend (uint8_t channel, float value) override { send (value, channel); }
};

class VtoMidiCC : public VtoMidiModulator
{
public:
    enum
    {
        controller = firstOwnParameter,
        learn
    };

    VtoMidiCC (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
        : VtoMidiModulator (instrument, name, info)
    {
        addParameter (controller, "CC", 1, [] (float v) { return controllerText (controllerAt (v)); });
        addParameter (learn, "Learn", 0, Ostrak::formatOnOff);
    }

    void controlChange (uint8_t channel, uint8_t number, uint8_t value) override
    {
        // While "Learn" is on, whichever controller arrives becomes the chosen one. "Learn" goes
        // off with that first message, so a second controller can't replace it, and the same
        // message then goes on to the comparison below.
        if (getParameter (learn) == 1)
        {
            moveOwnParameter<learn> (*this, 0);
            moveOwnParameter<controller> (*this, number / highestMidiValue);
        }

        if (number == controllerAt (getParameter (controller)))
            send (value / highestMidiValue, channel);
    }

    bool setProgramState (picojson::value const& in, bool full) override
    {
        RenderHold const hold (instrument);
        bool const accepted = VtoMidiModulator::setProgramState (in, full);
        // A program stored with "Learn" on would otherwise let the next controller replace the
        // number it has just loaded.
        setParameter (learn, 0);
        return accepted;
    }

private:
    // Undoes the division made when learning: controller 74 is kept as 74 / highestMidiValue and
    // becomes 74 again here.
    static int controllerAt (float v) { return wholeNumber (v * highestMidiValue); }
};

} // namespace

VtoModulator* newAftertouch (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new VtoAftertouch (instrument, name, info);
}

VtoModulator* newPolyPressure (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new VtoPolyPressure (instrument, name, info);
}

VtoModulator* newPitchBend (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new VtoMidiBend (instrument, name, info);
}

VtoModulator* newMidiController (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new VtoMidiCC (instrument, name, info);
}

} // namespace Vto
