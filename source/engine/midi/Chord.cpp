// "@MidiChord": adds up to eight notes to each played one, each with its own interval, delay and velocity threshold.
#include "engine/dsp/WholeNumbers.h"
#include "engine/midi/Keys.h"

#include <bitset>

namespace Vto
{
namespace
{

constexpr int numChordNotes = 8;

// From 1 ms at 0 to 500 ms at 1, the same ends as the parameter's range; no chord note comes
// without delay.
float delaySecondsAt (float v) { return v * 0.499f + 0.001f; }
// 0 gives -limit, 0.5 gives 0 and 1 gives limit: with a limit of 36, 0.75 is 18.
int signedNumberAt (float v, float limit) { return wholeNumber (2 * v * limit - limit); }

class MidiChord : public VtoMidiPlayer
{
public:
    enum
    {
        firstDelay = firstOwnParameter,
        firstVelocity = firstDelay + numChordNotes,
        firstShift = firstVelocity + numChordNotes
    };

    static constexpr float velocityLimit = 127, shiftLimit = 36;

    MidiChord (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
        : VtoMidiPlayer (instrument, name, info)
    {
        // Each key brings eight notes, and another chord in front of this one eight times as many.
        makeRoomFor (capacity * numChordNotes);

        auto const delayText = [] (float v) { return Ostrak::formatTime (delaySecondsAt (v)); };

        for (int i = 0; i < numChordNotes; ++i)
            addParameter (firstDelay + i, "Delay" + std::to_string (i + 1), 0, delayText).range =
                std::pair (1.0f, 500.0f);

        addBipolarRows (firstVelocity, "Vel", velocityLimit);
        addBipolarRows (firstShift, "Shift", shiftLimit);
    }

    struct Voice : MidiPlayerVoice
    {
        struct ChordNote
        {
            int shift, delay; // semitones, frames
        };

        using Shape = std::array<ChordNote, numChordNotes>;

        explicit Voice (MidiChord* c) : MidiPlayerVoice (c), player (*c) {}

        bool handleMidiEvent (VstMidiEvent& event) override
        {
            if (! isNote (event))
                return true;

            auto const* bytes = event.midiData;
            // A note-off gets the shape that its note-on was given, so it ends the same keys after
            // the same delay although the parameters may have moved.
            auto const shape = shapes.follow (event, presentShape());
            auto& begun = notesBegun[channelOf (event)][keyOf (event)];

            for (int i = 0; i < numChordNotes; ++i)
            {
                auto const [shift, delay] = shape[(size_t) i];
                int const note = keyOf (event) + shift;

                // A note-on needs an existing key and enough velocity: key 120 with shift 12 would
                // be 132 and is left out. A note-off follows only what was begun. Skipping leaves
                // the bit alone, so a second, softer stroke of a held key does not cost the first
                // its note-off.
                if (isNoteOn (event) ? ! isKey (note) || ! isLoudEnough (event, i) : ! begun[(size_t) i])
                    continue;

                begun[(size_t) i] = isNoteOn (event);
                player.scheduleEvent (bytes[0], (uint8_t) note, bytes[2], bytes[3], event.deltaFrames + delay);
            }
            return true;
        }

        bool isLoudEnough (VstMidiEvent const& event, int i) const
        {
            // A setting of -40 takes velocities above 40, 0 and higher take every note-on, and
            // -127 takes none, since 127 - 127 is not above 0.
            return velocityOf (event) + signedNumberAt (paramValue (firstVelocity + i), velocityLimit) > 0;
        }

        Shape presentShape() const
        {
            Shape shape;

            // The fraction of a frame is dropped: 1 ms at 44100 Hz is 44 frames.
            for (int i = 0; i < numChordNotes; ++i)
                shape[(size_t) i] = { signedNumberAt (paramValue (firstShift + i), shiftLimit),
                                      (int) (player.getSampleRate() * delaySecondsAt (paramValue (firstDelay + i))) };
            return shape;
        }

        void noteOffWhileBypassed (VstMidiEvent const& event) override
        {
            // Both memories must go: a key still marked as down would keep its old shape at the
            // next note-on, and a bit left set would let a later note-off end a note that was not
            // begun.
            shapes.forget (event);
            notesBegun[channelOf (event)][keyOf (event)].reset();
        }

        MidiChord& player;
        KeyMemory<Shape> shapes;

        // The others must not end: a key that is struck again would lose its new note to them.
        std::bitset<numChordNotes> notesBegun[numMidiChannels][numKeys];
    };

    Ostrak::IVoiceManager* createVoiceManager() override { return makeVoices<Voice> (this); }

private:
    void addBipolarRows (int first, std::string const& name, float limit)
    {
        for (int i = 0; i < numChordNotes; ++i)
        {
            // 0.5 is the middle, so a new chord note has interval 0 and takes every velocity. The
            // text function copies limit because it outlives this call.
            auto& row = addParameter (first + i, name + std::to_string (i + 1), 0.5f,
                                      [limit] (float v) { return std::to_string (signedNumberAt (v, limit)); });
            row.range = std::pair (-limit, limit);
            row.bipolar = true;
        }
    }
};

} // namespace

VtoMidiPlayer* newMidiChord (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new MidiChord (instrument, name, info);
}

} // namespace Vto
