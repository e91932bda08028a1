// "nPos", "nVel" and "nOffVel": a note's key, and how hard it was struck and let go.
#include "engine/modulators/MidiDriven.h"

namespace Vto
{
namespace
{

// Gives each voice a value taken from its note: the key, the velocity of the stroke or that of the
// release. The key is worked out anew whenever an output is read, while the two velocities are
// taken once, by takeMidiValue, when the note event reaches the voice. The voices call their base
// class first and take their own value after it.
class VtoNotePosition : public VtoMidiModulator
{
public:
    VtoNotePosition (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
        : VtoMidiModulator (instrument, name, info,
                            { "Note", "Note-24", "Note-12", "Note+12", "Note+24", "Note+7", "Note+19", "InRange" })
    {
    }

    // The one global voice follows the newest note.
    void noteOn (uint8_t channel, uint8_t key, uint8_t velocity) override
    {
        // The active voices hear of the note here, before the base class does. At level 0 this
        // step is left out and the base class alone deals with the note.
        if (processingLevel != 0)
            forEachActiveVoice ([&] (VtoVoice& voice) { voice.noteOn (channel, key, velocity); });

        VtoMidiModulator::noteOn (channel, key, velocity);
    }

    struct KeyVoice : Voice
    {
        using Voice::Voice;

        float getModulationValue (int output) override
        {
            // In the order of the output names given to the constructor. "InRange" is the eighth
            // name and has no interval, which is how it is told apart below.
            static constexpr int intervals[] { 0, -24, -12, 12, 24, 7, 19 };

            // The cast makes a negative output a huge number, so it ends here too and can't index
            // the table.
            if ((size_t) output >= std::size (intervals))
                return modulator.isInInputRange (key) ? 1 : 0;

            // Keys stop at the ends of the MIDI range: key 120 on "Note+12" would be 132 and
            // counts as 127, key 10 on "Note-24" counts as 0.
            return modulator.mapMidiValue (std::clamp (key + intervals[output], 0, 127));
        }
    };

    Ostrak::IVoiceManager* createVoiceManager() override { return makeVoices<KeyVoice> (this); }
};

class VtoNoteVelocity : public VtoMidiModulator
{
public:
    using VtoMidiModulator::VtoMidiModulator;

    struct VelocityVoice : Voice
    {
        using Voice::Voice;

        void noteOn (uint8_t noteChannel, uint8_t noteKey, uint8_t noteVelocity) override
        {
            Voice::noteOn (noteChannel, noteKey, noteVelocity);
            takeMidiValue (noteVelocity);
        }

        // A voice can be given a note by this way as well as by noteOn, so both must take the
        // velocity, or the value of the earlier note would stay.
        void setNote (uint8_t newKey, uint8_t newVelocity, bool restored) override
        {
            Voice::setNote (newKey, newVelocity, restored);
            takeMidiValue (newVelocity);
        }
    };

    Ostrak::IVoiceManager* createVoiceManager() override { return makeVoices<VelocityVoice> (this); }
};

class VtoNoteOffVelocity : public VtoMidiModulator
{
public:
    using VtoMidiModulator::VtoMidiModulator;

    struct ReleaseVoice : Voice
    {
        using Voice::Voice;

        // The value is taken at the release, not at the stroke, since the release velocity isn't
        // known before.
        void noteOff (uint8_t noteChannel, uint8_t noteKey, uint8_t releaseVelocity) override
        {
            Voice::noteOff (noteChannel, noteKey, releaseVelocity);
            takeMidiValue (releaseVelocity);
        }
    };

    Ostrak::IVoiceManager* createVoiceManager() override { return makeVoices<ReleaseVoice> (this); }
};

} // namespace

VtoModulator* newNoteNumber (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new VtoNotePosition (instrument, name, info);
}

VtoModulator* newVelocity (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new VtoNoteVelocity (instrument, name, info);
}

VtoModulator* newReleaseVelocity (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new VtoNoteOffVelocity (instrument, name, info);
}

} // namespace Vto
