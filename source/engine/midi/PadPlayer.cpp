// "@MidiPadPlayer": one pad. It watches, filters and remaps its note, publishes how it is played, and plays it itself.
#include "engine/midi/Keys.h"
#include "engine/plugins/Links.h"

namespace Vto
{
namespace
{

/** Where the pad's own notes go. */
enum Road
{
    topAndHost,
    top,        // the engine's MIDI input, so through every player
    downstream, // only the players behind the pad
    numRoads
};

class MidiPadPlayer : public VtoMidiPlayer, public VtoQmodSource
{
public:
    enum
    {
        padNote = firstOwnParameter,
        trigger,
        filterEnabled,
        learn,
        mode,
        remapEnabled,
        outputNote,
        remapLearn
    };

    MidiPadPlayer (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
        : VtoMidiPlayer (instrument, name, info)
    {
        auto const noteText = [this] (float v) { return getNoteName (dataByteAt (v)); };
        auto const switchText = [] (float v) { return v > 0.5f ? "On" : "Off"; };

        addParameter (padNote, "Note", 0.5f, noteText);
        addParameter (trigger, "Trigger", 0, numberText (0, 127));
        addParameter (filterEnabled, "Filter Enabled", 0, switchText);
        addParameter (learn, "Learn", 0, switchText);
        addParameter (mode, "Mode", 0, choiceText ({ "Top+Automate", "Top", "Downstream" }));
        addParameter (remapEnabled, "Remap Enabled", 0, switchText);
        addParameter (outputNote, "Output Note", 0.5f, noteText);
        addParameter (remapLearn, "Remap Learn", 0, switchText);
    }

    void quantizeParameter (int index, float& value) override
    {
        if (index == padNote || index == outputNote)
            value = valueOfDataByte (dataByteAt (value));
        else if (index == mode)
            value = (float) choose (value, numRoads) / (numRoads - 1);
        else
            VtoMidiPlayer::quantizeParameter (index, value);
    }

    void start() override
    {
        VtoMidiPlayer::start();
        add (hub()->padQuery,
             [this] (char note, std::string& name)
             {
                 if (note == dataByteAt (getParameter (padNote)))
                     name = instanceName;
             });
    }

    void programStateApplied() override
    {
        VtoMidiPlayer::programStateApplied();
        setParameter (learn, 0);
        setParameter (remapLearn, 0);
    }

    struct Voice : MidiPlayerVoice
    {
        explicit Voice (MidiPadPlayer* p) : MidiPlayerVoice (p), pad (*p) {}

        void start() override
        {
            MidiPlayerVoice::start();
            pad.setParameter (learn, 0);
        }

        void handleParameterChange (int index, float value) override
        {
            if (index == trigger)
                pad.strike ({ sentNote(), (Road) choose (paramValue (mode), numRoads) }, dataByteAt (value));
        }

        bool handleMidiEvent (VstMidiEvent& event) override
        {
            bool const isPad = keyOf (event) == dataByteAt (paramValue (padNote));

            switch (kindOf (event))
            {
                case MidiKind::noteOn: return handleNoteOn (event, isPad);

                case MidiKind::noteOff:
                    if (isPad)
                        pad.values[pad.hold] = 0;

                    remap (event, keyOf (event));
                    return true;

                case MidiKind::polyPressure:
                    if (isPad)
                    {
                        pad.values[pad.aftertouch] = valueOfDataByte (velocityOf (event));
                        event.midiData[1] = sentNote();
                    }
                    return true;

                default: return true;
            }
        }

        // One without velocity counts as a stroke too, but it ends a note and so is never swallowed.
        bool handleNoteOn (VstMidiEvent& event, bool isPad)
        {
            uint8_t note = keyOf (event);

            if (paramValue (learn) != 0)
            {
                moveOwnParameter<padNote> (pad, valueOfDataByte (note));
                pad.callOnUiThread ([] (VtoPlugin& learner) { learner.hub()->padLearned.fire (learner.instanceName); });
            }
            else if (paramValue (remapLearn) != 0)
            {
                moveOwnParameter<outputNote> (pad, valueOfDataByte (note));
                moveOwnParameter<remapLearn> (pad, 0);
            }
            else if (isPad)
            {
                pad.values[pad.hold] = 1;
                pad.values[pad.toggle] = 1 - pad.values[pad.toggle];
                note = sentNote();
            }
            else if (paramValue (filterEnabled) > 0.5f && isNoteOn (event))
            {
                return false;
            }

            remap (event, note);
            return true;
        }

        /** A note that ends goes where it went when it began, whatever `note` says. */
        void remap (VstMidiEvent& event, uint8_t note)
        {
            event.midiData[1] = pad.remapped.follow (event, isNoteOn (event) ? note : keyOf (event));
        }

        void noteOffWhileBypassed (VstMidiEvent const& event) override { pad.remapped.forget (event); }

        // It would not hear of the release.
        void bypassChanged (bool) override
        {
            pad.values[pad.hold] = 0;
            pad.values[pad.aftertouch] = 0;
        }

        uint8_t sentNote() const
        {
            return dataByteAt (paramValue (paramValue (remapEnabled) > 0.5f ? outputNote : padNote));
        }

        MidiPadPlayer& pad;
    };

    Ostrak::IVoiceManager* createVoiceManager() override { return makeVoices<Voice> (this); }

    void dispose() override
    {
        if (sounding)
            send (*sounding, 0);

        VtoMidiPlayer::dispose();
    }

private:
    using Stroke = std::pair<uint8_t, Road>;

    /** Without velocity it is a release, which goes where the note went. */
    void strike (Stroke stroke, uint8_t velocity)
    {
        if (velocity == 0)
            return send (std::exchange (sounding, std::nullopt).value_or (stroke), 0);

        if (sounding && sounding != stroke)
            send (*sounding, 0);

        sounding = stroke;
        send (stroke, velocity);
    }

    void send (Stroke stroke, uint8_t velocity)
    {
        auto const [note, road] = stroke;

        if (road == downstream)
            scheduleEvent (MidiKind::noteOn, note, velocity, 0, 0);
        else // the message travels in the place of a pointer, so that nothing is allocated
            hub()->callOnUiThread (fireNote, hub(),
                                   reinterpret_cast<void*> ((uintptr_t) (road << 16 | velocity << 8 | note)));
    }

    static void fireNote (void* hub, void* packed)
    {
        constexpr uint8_t defaultChannel = 255;

        auto const bytes = reinterpret_cast<uintptr_t> (packed);
        static_cast<PluginEvents*> (hub)->note.fire ((uint8_t) bytes, (uint8_t) (bytes >> 8), defaultChannel,
                                                     bytes >> 16 == topAndHost);
    }

    size_t const hold = addQmodValue ("Hold"), toggle = addQmodValue ("Toggle"),
                 aftertouch = addQmodValue ("Aftertouch");
    std::optional<Stroke> sounding;
    KeyMemory<uint8_t> remapped; // not in the voice: a note that passed as it came outlasts that
};

} // namespace

VtoMidiPlayer* newMidiPadPlayer (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new MidiPadPlayer (instrument, name, info);
}

} // namespace Vto
