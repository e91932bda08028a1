// "@MidiChannelFilter": swallows everything on the channels that are switched off.
#include "engine/midi/RulePlayer.h"

namespace Vto
{
namespace
{

class MidiChannelFilter : public RulePlayer
{
public:
    enum
    {
        firstChannel = firstOwnParameter
    };

    MidiChannelFilter (VtoInstrument* instrument, std::string const& name)
        : RulePlayer (instrument, name, typeInfo ("@MidiChannelFilter"))
    {
        for (int i = 0; i < numMidiChannels; ++i)
            addParameter (firstChannel + i, "Ch" + std::to_string (i + 1), 1, Ostrak::formatOnOff);
    }

    struct Voice : RuleVoice
    {
        using RuleVoice::RuleVoice;

        bool applyRule (VstMidiEvent& event) override { return paramValue (firstChannel + channelOf (event)) > 0.5f; }
    };

    Ostrak::IVoiceManager* createVoiceManager() override { return makeVoices<Voice> (this); }
};

} // namespace

VtoMidiPlayer* newMidiChannelFilter (VtoInstrument* instrument, std::string const& name)
{
    return new MidiChannelFilter (instrument, name);
}

} // namespace Vto
