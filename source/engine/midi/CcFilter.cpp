// "@MidiCCFilter": swallows one controller, on every channel.
#include "engine/dsp/WholeNumbers.h"
#include "engine/midi/Keys.h"

#include <fmt/format.h>

namespace Vto
{
namespace
{

// The parameter spans controllers 0 to 127 in steps of 1/127, so 7/127 stands for controller 7.
// The text and the filter both convert here and thus agree.
int controllerAt (float v) { return wholeNumber (v * 127); }

std::string controllerText (float v)
{
    auto const name = Ostrak::getMidiControllerName (controllerAt (v));
    return name.empty() ? fmt::format ("{:03d}", controllerAt (v)) : name;
}

class MidiCCFilter : public VtoMidiPlayer
{
public:
    enum
    {
        controller = firstOwnParameter
    };

    MidiCCFilter (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
        : VtoMidiPlayer (instrument, name, info)
    {
        addParameter (controller, "CC", 0, controllerText);
    }

    struct Voice : MidiPlayerVoice
    {
        using MidiPlayerVoice::MidiPlayerVoice;

        bool handleMidiEvent (VstMidiEvent& event) override
        {
            // True lets the message through; only a controller message with the chosen number gets
            // false. The parameter is read for each event, so a change counts from the next one.
            // No position means "none": the default swallows controller 0.
            return kindOf (event) != MidiKind::controller
                   || event.midiData[1] != controllerAt (paramValue (controller));
        }
    };

    Ostrak::IVoiceManager* createVoiceManager() override { return makeVoices<Voice> (this); }
};

} // namespace

VtoMidiPlayer* newMidiCCFilter (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new MidiCCFilter (instrument, name, info);
}

} // namespace Vto
