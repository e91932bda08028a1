// "@MidiNoteDelay": plays every note again after a time or a tempo division, as an echo or in its place.
#include "engine/midi/Keys.h"
#include "engine/plugins/Tempo.h"

namespace Vto
{
namespace
{

struct MidiNoteDelaySettings : Settings
{
    int64_t maxDelayTime = 500; // ms
    bool passthrough = true;

    MidiNoteDelaySettings()
    {
        add ("maxDelayTime", maxDelayTime);
        add ("passthrough", passthrough);
    }

    PowerLaw milliseconds() const { return { 1, (float) maxDelayTime }; }
};

class MidiNoteDelay : public VtoMidiPlayer
{
public:
    enum
    {
        delay = firstOwnParameter
    };

    MidiNoteDelay (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
        : VtoMidiPlayer (instrument, name, info)
    {
        useSettings (settings);
        addParameter (delay, "Delay", 0.5f,
                      [this] (float v) { return secondsText (*this, v, settings.milliseconds()); });
    }

    struct Voice : MidiPlayerVoice
    {
        explicit Voice (MidiNoteDelay* d) : MidiPlayerVoice (d), player (*d) {}

        bool handleMidiEvent (VstMidiEvent& event) override
        {
            if (! isNote (event))
                return true;

            auto const* bytes = event.midiData;
            int const offset = event.deltaFrames + delays.follow (event, presentDelay());
            player.scheduleEvent (bytes[0], bytes[1], bytes[2], bytes[3], offset);
            return player.settings.passthrough;
        }

        int presentDelay() const
        {
            constexpr float mostFrames = 1 << 30;

            float const seconds = secondsAt (player, paramValue (delay), player.settings.milliseconds());
            return (int) std::clamp (player.getSampleRate() * seconds, 0.0f, mostFrames);
        }

        void noteOffWhileBypassed (VstMidiEvent const& event) override { delays.forget (event); }

        MidiNoteDelay& player;
        KeyMemory<int> delays; // a note-off with a shorter delay would overtake its note-on
    };

    Ostrak::IVoiceManager* createVoiceManager() override { return makeVoices<Voice> (this); }

    MidiNoteDelaySettings settings;
};

} // namespace

VtoMidiPlayer* newMidiNoteDelay (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new MidiNoteDelay (instrument, name, info);
}

} // namespace Vto
