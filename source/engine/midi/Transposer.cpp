// "@MidiTransposer": moves every note by one interval.
#include "engine/midi/Keys.h"

namespace Vto
{
namespace
{

struct MidiTransposerSettings : Settings
{
    int64_t maxTranspose = 24; // semitones, up and down

    MidiTransposerSettings() { add ("maxTranspose", maxTranspose); }

    int shiftAt (float v) const
    {
        constexpr int64_t widest = 1 << 20; // far beyond the keyboard, and exact as a float

        auto const range = (int) std::clamp (maxTranspose, -widest, widest);
        return nearest (2 * (float) range * v) - range;
    }
};

class MidiTransposer : public VtoMidiPlayer
{
public:
    enum
    {
        amount = firstOwnParameter
    };

    MidiTransposer (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
        : VtoMidiPlayer (instrument, name, info)
    {
        useSettings (settings);
        addParameter (amount, "Amount", 0.5f, [this] (float v) { return std::to_string (settings.shiftAt (v)); });
        parameters[amount].bipolar = true;
    }

    struct Voice : MidiPlayerVoice
    {
        explicit Voice (MidiTransposer* t) : MidiPlayerVoice (t), player (*t) {}

        // Unlike the scale transposer it keeps no record: the release of a note that got past a player finds it anyway.
        bool handleMidiEvent (VstMidiEvent& event) override
        {
            if (isNote (event))
                event.midiData[1] = nearestKey (keyOf (event) + player.settings.shiftAt (player.getParameter (amount)));

            return true;
        }

        MidiTransposer& player;
    };

    Ostrak::IVoiceManager* createVoiceManager() override { return makeVoices<Voice> (this); }

    MidiTransposerSettings settings;
};

} // namespace

VtoMidiPlayer* newMidiTransposer (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new MidiTransposer (instrument, name, info);
}

} // namespace Vto
