// "@MidiVelocityScaler": bends the velocity of note-ons into a range, and publishes the one that was played.
#include "engine/dsp/Waves.h"
#include "engine/midi/Keys.h"
#include "engine/plugins/Links.h"

namespace Vto
{
namespace
{

// Works on each note-on by itself: the parameters are read when the note arrives, so turning a
// knob affects later notes only. Other messages pass unchanged.
class MidiVelocityScaler : public VtoMidiPlayer, public VtoQmodSource
{
public:
    enum
    {
        minimum = firstOwnParameter,
        maximum,
        shape
    };

    MidiVelocityScaler (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
        : VtoMidiPlayer (instrument, name, info)
    {
        addParameter (minimum, "Min", 0);
        addParameter (maximum, "Max", 1);
        addParameter (shape, "Shape", 0.5f);
    }

    struct Voice : MidiPlayerVoice
    {
        explicit Voice (MidiVelocityScaler* s) : MidiPlayerVoice (s), scaler (*s) {}

        bool handleMidiEvent (VstMidiEvent& event) override
        {
            if (isNoteOn (event))
            {
                float const played = valueOfDataByte (velocityOf (event));
                // Shape runs from 0 to 1 but the curve wants -1 to 1, so the default 0.5 becomes
                // 0.
                float const bent = curveShape (played, 2 * scaler.getParameter (shape) - 1);

                // Publishes the velocity as it was played, before curve and range. The slot
                // belongs to the plug-in, so the next note-on overwrites it.
                scaler.values[scaler.initialVelocity] = played;
                event.midiData[2] =
                    dataByteAt (mix (scaler.getParameter (minimum), scaler.getParameter (maximum), bent));
            }
            return true;
        }

        MidiVelocityScaler& scaler;
    };

    Ostrak::IVoiceManager* createVoiceManager() override { return makeVoices<Voice> (this); }

private:
    // The slot's index in `values`, registered once while the plug-in is built.
    size_t const initialVelocity = addQmodValue ("Initial Velocity");
};

} // namespace

VtoMidiPlayer* newMidiVelocityScaler (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new MidiVelocityScaler (instrument, name, info);
}

} // namespace Vto
