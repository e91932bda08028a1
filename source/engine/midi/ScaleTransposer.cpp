// "@MidiScaleTransposer": moves each of the twelve pitch classes by an interval of its own.
#include "engine/midi/Keys.h"

namespace Vto
{
namespace
{

constexpr int numPitchClasses = 12;

/** From -11 to 12: cutting towards zero gives the middle a double width. */
int shiftAt (float v) { return (int) (v * 24 - 12 + 0.5f); }

class MidiScaleTransposer : public VtoMidiPlayer
{
public:
    enum
    {
        firstStep = firstOwnParameter
    };

    MidiScaleTransposer (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
        : VtoMidiPlayer (instrument, name, info)
    {
        auto const shiftText = [] (float v) { return std::to_string (shiftAt (v)); };

        for (int i = 0; i < numPitchClasses; ++i)
            addParameter (firstStep + i, "Step " + std::to_string (i + 1), 0.5f, shiftText).bipolar = true;
    }

    struct Voice : MidiPlayerVoice
    {
        explicit Voice (MidiScaleTransposer* t) : MidiPlayerVoice (t), player (*t) {}

        bool handleMidiEvent (VstMidiEvent& event) override
        {
            if (isNote (event))
            {
                int const note = keyOf (event);
                int const shift =
                    isNoteOn (event) ? shiftAt (player.getParameter (firstStep + note % numPitchClasses)) : 0;
                event.midiData[1] = player.noteMap.follow (event, nearestKey (note + shift));
            }
            return true;
        }

        void noteOffWhileBypassed (VstMidiEvent const& event) override { player.noteMap.forget (event); }

        MidiScaleTransposer& player;
    };

    Ostrak::IVoiceManager* createVoiceManager() override { return makeVoices<Voice> (this); }

private:
    KeyMemory<uint8_t> noteMap; // not in the voice: a note that passed as it came outlasts that
};

} // namespace

VtoMidiPlayer* newMidiScaleTransposer (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new MidiScaleTransposer (instrument, name, info);
}

} // namespace Vto
