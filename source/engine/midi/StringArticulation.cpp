// "@MidiStringArticulation": finds the string on which a fretting hand would play each note, and publishes its name as
// the layer group.
#include "engine/midi/Keys.h"
#include "engine/midi/ListSettings.h"
#include "engine/plugins/LayerGroupSource.h"

namespace Vto
{
namespace
{

template <class T>
picojson::array arrayOf (std::initializer_list<T> elements)
{
    return picojson::array (elements.begin(), elements.end());
}

struct MidiStringArticulationSettings : ListSettings
{
    // Paired by index with `notes`: entry i names the string whose open note is entry i there, so
    // both lists must be reordered together.
    picojson::array articulation = arrayOf ({ "E", "A", "D", "G" });
    picojson::array notes = arrayOf<int64_t> ({ 28, 33, 38, 43 }); // of the open strings
    int64_t resetMs = 750;                                         // counts seconds, whatever its name says

    MidiStringArticulationSettings()
    {
        addList ("articulation", articulation);
        addList ("notes", notes);
        add ("resetMs", resetMs);
    }
};

class MidiStringArticulation : public VtoMidiPlayer, public MidiLayerGroupSource
{
public:
    MidiStringArticulation (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
        : VtoMidiPlayer (instrument, name, info)
    {
        useSettings (settings);
        addParameter (firstOwnParameter, "Unused");
        // Runs before the lists are replaced. The assignment comes first, so the group is
        // published again from a copy this object owns, not from an entry that is about to go.
        settings.beforeReplacingLists = [this] { publishGroup (formerName = std::string (currentGroup())); };
    }

    struct Voice : MidiPlayerVoice
    {
        // Frets run from 0, the open string, to 23 inclusive. The hand starts at 12 and returns
        // there after a long silence.
        static constexpr int restingFret = 12, highestFret = 23;

        explicit Voice (MidiStringArticulation* a) : MidiPlayerVoice (a), player (*a), settings (a->settings) {}

        bool process (float**, float**, int, int frames) override
        {
            idleFrames += frames;

            // 750 at 48000 Hz gives 36,000,000 frames, which is 12.5 minutes. The product is
            // formed in double so that a huge setting cannot overflow an integer. Once the hand
            // rests, further rounds of this count change nothing.
            if ((double) idleFrames > (double) settings.resetMs * std::trunc (player.getSampleRate()))
            {
                idleFrames = 0;
                handPosition = restingFret;
            }
            return true;
        }

        bool handleMidiEvent (VstMidiEvent& event) override
        {
            if (! isNoteOn (event))
                return true;

            // Even a note that no string can play restarts the count.
            idleFrames = 0;
            return chooseString (keyOf (event));
        }

        /** The one that moves the hand least; false when none has the note. */
        bool chooseString (int note)
        {
            std::optional<size_t> best;
            int bestFret = 0;

            for (size_t i = 0; i < settings.notes.size(); ++i)
            {
                if (! Ostrak::isNumber (settings.notes[i]))
                    continue;

                int const open = Ostrak::toInt (settings.notes[i]);

                // Checked before the subtraction below, so an absurd number in the list cannot
                // overflow it. What passes has a fret from 0 to 23: the string tuned to 28 reaches
                // notes 28 to 51.
                if (open > note || open < note - highestFret)
                    continue;

                // The strict comparison lets the earlier string win a tie.
                if (int const fret = note - open;
                    ! best || std::abs (fret - handPosition) < std::abs (bestFret - handPosition))
                {
                    best = i;
                    bestFret = fret;
                }
            }

            // Hand position and published group stay as they were.
            if (! best)
                return false;

            // The hand moves even if the chosen string has no usable name; the previous group then
            // stays published.
            handPosition = bestFret;

            if (auto const* name = findText (settings.articulation, *best))
                player.publishGroup (*name);

            return true;
        }

        MidiStringArticulation& player;
        MidiStringArticulationSettings const& settings;
        int handPosition = restingFret;
        int64_t idleFrames = 0;
    };

    Ostrak::IVoiceManager* createVoiceManager() override { return makeVoices<Voice> (this); }

private:
    MidiStringArticulationSettings settings;
    std::string formerName; // keeps the published name when a program replaces the list
};

} // namespace

VtoMidiPlayer* newMidiStringArticulation (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new MidiStringArticulation (instrument, name, info);
}

} // namespace Vto
