// "@MidiArpeggiator": plays the held or latched notes one after the other, on channel 1.
#include "engine/midi/NoteListPlayer.h"

namespace Vto
{
namespace
{

// Even places are plain note values, each half the one before, and odd places their triplets at
// two thirds: index 4 is 1/4 with 96 ticks, index 5 its triplet with 64. divisionText() relies on
// this order.
constexpr int divisionTicks[] { 384, 256, 192, 128, 96, 64, 48, 32, 24, 16, 12, 8, 6, 4, 3, 2 };
constexpr int numDivisions = (int) std::size (divisionTicks);

std::string divisionText (float v)
{
    int const index = choose (v, numDivisions);
    return "1/" + std::to_string (1 << index / 2) + (index % 2 != 0 ? " Trip" : "");
}

class MidiArpeggiator : public NoteListPlayer
{
public:
    enum
    {
        beatDivision = firstOwnParameter,
        duration,
        velocityMode,
        fixedVelocity,
        firstShift
    };

    MidiArpeggiator (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
        : NoteListPlayer (instrument, name, info)
    {
        addParameter (beatDivision, "Beat Division", 0.26666f, divisionText);
        addParameter (duration, "Duration", 0.5f, numberText (1, 100));
        addParameter (velocityMode, "Velocity Mode", 0, choiceText ({ "Fixed", "Played", "Last", "Mono", "Ctrl" }));
        addParameter (fixedVelocity, "Fixed Velocity", 0.75f, numberText (1, 127));
        addShiftParameters (firstShift);
    }

    void getProgramState (picojson::value& out, bool full) override
    {
        NoteListPlayer::getProgramState (out, full);

        // The counts go into the state so that migrateParameters() can tell whether stored values
        // still fit: a value is rescaled when its count is absent or differs from today's.
        auto& members = Ostrak::makeObject (out);
        members["beatDivMax"] = picojson::value ((int64_t) numDivisions);
        members["noteShiftMax"] = picojson::value ((int64_t) widestNoteShift);
        members["playOrderMax"] = picojson::value ((int64_t) ArpNoteListManager::numPlayOrders);
    }

    // Each step of the migration asks for itself.
    bool needsParameterMigration (picojson::value const&) override { return true; }

    void migrateParameters (picojson::array& values, picojson::value const& state) override
    {
        NoteListPlayer::migrateParameters (values, state);

        // A state names the ranges that its values were stored for; the oldest name none.
        auto const migrate = [&] (size_t index, char const* key, int today, int oldSteps, auto newValue)
        {
            if (Ostrak::getMemberOr (state, key, 0) != today && index < values.size()
                && Ostrak::isNumber (values[index]))
            {
                // The clamp keeps the step between 0 and oldSteps, which makes it a valid index
                // for oldDivisions. A beat division stored as 0.2857 is step 2 of 7 and becomes
                // 7/15, the place of 1/8 Trip.
                float const old = std::clamp (Ostrak::toFloat (values[index]), 0.0f, 1.0f);
                values[index] = picojson::value (newValue (nearest (old * (float) oldSteps)));
            }
        };

        static constexpr int oldDivisions[] { 4, 6, 7, 8, 9, 10, 11, 11 };
        migrate (beatDivision, "beatDivMax", numDivisions, 7, [] (int step) { return oldDivisions[step] / 15.0; });
        // The old range becomes the middle quarter of today's: step 12 of 24 gives 48/96 or 0.5,
        // and the ends give 0.375 and 0.625.
        migrate (firstShift + noteShift, "noteShiftMax", widestNoteShift, 24,
                 [] (int step) { return (step + 36) / 96.0; });
        migrate (playOrder, "playOrderMax", ArpNoteListManager::numPlayOrders, 8, [] (int step) { return step / 8.0; });

        // The parameter runs the other way round than the old member: 0 is bypassed, 1 is active.
        if (auto const& wasBypassed = Ostrak::getMember (state, "bypassed"); wasBypassed.is<bool>() && ! values.empty())
            values[bypass] = picojson::value (wasBypassed.get<bool>() ? 0.0 : 1.0);
    }

    struct Voice : NoteListVoice
    {
        enum
        {
            velocityController = 117,
            latch2Controller,
            latch1Controller
        };

        using NoteListVoice::NoteListVoice;

        bool process (float**, float**, int, int frames) override
        {
            for (auto ticks = ticksIn (frames); running && ticks > 0; --ticks)
                tick();

            return true;
        }

        bool handleMidiEvent (VstMidiEvent& event) override
        {
            uint8_t const first = event.midiData[1] & 0x7f, second = event.midiData[2] & 0x7f;

            // Channel pressure and controllers are noted here and still go on, the pedals
            // included; other messages are left to NoteListVoice.
            if (kindOf (event) == MidiKind::channelPressure)
                channelPressure = first;
            else if (kindOf (event) != MidiKind::controller)
                return NoteListVoice::handleMidiEvent (event);
            else if (first == velocityController)
                controlValue = second;
            else if (first == latch1Controller)
                noteList.setLatch1Pedal (second);
            else if (first == latch2Controller)
                noteList.setLatch2Pedal (second);

            return true;
        }

        // The bypass has ended the note.
        void bypassChanged (bool) override { sentNote.reset(); }

        void setRunning (bool on) override
        {
            // A start resets the list even if it was running already, while a stop ends notes only
            // after a start, so a repeated stop sends no further note-offs.
            bool const wasRunning = std::exchange (running, on);

            if (on)
            {
                noteList.reset();
                tickCounter = channelPressure = controlValue = 0;
                gateOpen = true;
            }
            else if (wasRunning)
            {
                endAllNotes();
            }
        }

        void firstNoteArrived() override
        {
            gateOpen = false;
            // Makes the gap look used up, so that the next tick opens the gate and plays. With a
            // step of 96 ticks and a gate of 48 the counter becomes 48, the tick raises it to 49,
            // and 1 is left over as the first tick of the gate.
            tickCounter = stepTicks() - gateTicks();
        }

    private:
        int stepTicks() const { return divisionTicks[choose (paramValue (beatDivision), numDivisions)]; }

        /** At 100 % one tick of gap remains. */
        int gateTicks() const
        {
            int const percent = 1 + choose (paramValue (duration), 100);
            return std::min (stepTicks() * percent / 100, stepTicks() - 1);
        }

        /** Of the part of the step that the gate is in. */
        int partTicks() const { return gateOpen ? gateTicks() : stepTicks() - gateTicks(); }
        // At least 1, since firstNoteArrived() or a shortened duration can leave the counter at or
        // beyond the end of the part.
        int ticksToNextEvent() const override { return std::max (partTicks() - tickCounter, 1); }

        void tick()
        {
            int const length = partTicks();

            if (++tickCounter < length)
                return;

            // Subtracting instead of clearing keeps the step's length when a part has no ticks:
            // with a step of 2 and a gate of 0, the note ends one tick later, and that tick
            // already counts towards the gap of 2.
            tickCounter -= length;
            gateOpen = ! gateOpen;
            endSentNote(); // before a new note as well: a first key cuts the open gate short

            // The list moves on only when the gate opens. A note whose outNote lies above 127
            // still takes its step, as a rest.
            if (auto const* note = gateOpen ? noteList.step() : nullptr; note != nullptr && isKey (note->outNote))
            {
                player.scheduleEvent (MidiKind::noteOn, note->outNote, velocityFor (*note), 0, 0);
                sentNote = note->outNote;
            }
        }

        uint8_t velocityFor (ArpNote const& note) const
        {
            // In the order of the texts of Velocity Mode. The last two are 0 after a start, until
            // channel pressure or controller 117 arrives.
            uint8_t const byMode[] { (uint8_t) (1 + choose (paramValue (fixedVelocity), 127)), note.velocity,
                                     noteList.getLastVelocity(), channelPressure, controlValue };
            return byMode[choose (paramValue (velocityMode), (int) std::size (byMode))];
        }

        void endNote (uint8_t note)
        {
            player.scheduleEvent (MidiKind::noteOff, note, 0, 0, 0);

            if (sentNote == note)
                sentNote.reset();
        }

        void endSentNote()
        {
            if (sentNote)
                endNote (*sentNote);
        }

        void endAllNotes()
        {
            noteList.releaseLatched();

            // endNote() clears sentNote when the loop meets that note, so the call after it adds a
            // note-off only for a note that the list has lost.
            for (auto const& note : noteList.getNotes())
                if (isKey (note.outNote))
                    endNote (note.outNote);

            endSentNote();
        }

        std::optional<uint8_t> sentNote; // the list may have lost it by the time its gate closes
        int tickCounter = 0;
        bool gateOpen = false;
        uint8_t channelPressure = 0, controlValue = 0;
    };

    Ostrak::IVoiceManager* createVoiceManager() override { return makeVoices<Voice> (this); }
};

} // namespace

VtoMidiPlayer* newMidiArpeggiator (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new MidiArpeggiator (instrument, name, info);
}

} // namespace Vto
