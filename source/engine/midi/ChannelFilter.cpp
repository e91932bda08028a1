// "@MidiChannelFilter": swallows everything on the channels that are switched off.
#include "engine/midi/Keys.h"

namespace Vto
{
namespace
{

class MidiChannelFilter : public VtoMidiPlayer
{
public:
    enum
    {
        // The switches take sixteen consecutive places from here on, which lets the channel number
        // serve as their index.
        firstChannel = firstOwnParameter
    };

    MidiChannelFilter (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
        : VtoMidiPlayer (instrument, name, info)
    {
        for (int i = 0; i < numMidiChannels; ++i)
            addParameter (firstChannel + i, "Ch" + std::to_string (i + 1), 1, Ostrak::formatOnOff);
    }

    struct Voice : MidiPlayerVoice
    {
        using MidiPlayerVoice::MidiPlayerVoice;

        bool handleMidiEvent (VstMidiEvent& event) override
        {
            // True lets the message through. A status of 0x92 carries channel 2 and reads the
            // third switch, Ch3. The kind of message plays no part, as only the low half of the
            // status byte is used.
            return paramValue (firstChannel + channelOf (event)) > 0.5f;
        }
    };

    Ostrak::IVoiceManager* createVoiceManager() override { return makeVoices<Voice> (this); }
};

} // namespace

VtoMidiPlayer* newMidiChannelFilter (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new MidiChannelFilter (instrument, name, info);
}

} // namespace Vto
