// "@MidiNoteFilter": passes a range of keys, or makes key switches of it that publish an articulation as layer group.
#include "engine/midi/Keys.h"
#include "engine/midi/ListSettings.h"
#include "engine/plugins/LayerGroupSource.h"
#include "engine/plugins/Links.h"

namespace Vto
{
namespace
{

struct MidiNoteFilterSettings : ListSettings
{
    bool excludeRange = false;    // the keys between the bounds are swallowed, and are the switches
    bool hasAutoNoteBase = false; // the passing range is moved to begin at the base note
    int64_t autoNoteBase = 36;
    picojson::array articulation; // a name for each switch
    std::string defaultArticulation;

    MidiNoteFilterSettings()
    {
        add ("excludeRange", excludeRange);
        add ("hasAutoNoteBase", hasAutoNoteBase);
        add ("autoNoteBase", autoNoteBase);
        addList ("articulation", articulation);
        add ("defaultArticulation", defaultArticulation);
    }

    int baseNote() const { return (int) std::clamp<int64_t> (autoNoteBase, -numKeys, numKeys); }
};

class MidiNoteFilter : public VtoMidiPlayer, public MidiLayerGroupSource
{
public:
    enum
    {
        noteMin = firstOwnParameter,
        noteMax,
        filtersNoteOns,
        filtersNoteOffs,
        filtersPressure,
        learnMin,
        learnMax
    };

    MidiNoteFilter (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
        : VtoMidiPlayer (instrument, name, info)
    {
        useSettings (settings);
        publishGroup (settings.defaultArticulation);
        settings.beforeReplacingLists = [this] { publishGroup (settings.defaultArticulation); };

        auto const noteText = [this] (float v) { return getNoteName (dataByteAt (v)); };
        auto const learnText = [] (float v) { return v != 0 ? "On" : "Off"; };

        addParameter (noteMin, "Note min", 0, noteText);
        addParameter (noteMax, "Note max", 1, noteText);
        addParameter (filtersNoteOns, "Note on", 1, Ostrak::formatOnOff);
        addParameter (filtersNoteOffs, "Note off", 1, Ostrak::formatOnOff);
        addParameter (filtersPressure, "Poly aft", 1, Ostrak::formatOnOff);
        addParameter (learnMin, "Learn min", 0, learnText);
        addParameter (learnMax, "Learn max", 0, learnText);
    }

    void programStateApplied() override
    {
        VtoMidiPlayer::programStateApplied();
        setParameter (learnMin, 0);
        setParameter (learnMax, 0);
    }

    bool letsNotesRing() override
    {
        return getParameter (filtersNoteOffs) > 0.5f && getParameter (filtersNoteOns) <= 0.5f;
    }

    struct Voice : MidiPlayerVoice
    {
        explicit Voice (MidiNoteFilter* f) : MidiPlayerVoice (f), filter (*f), settings (f->settings) {}

        bool handleMidiEvent (VstMidiEvent& event) override
        {
            if (isNoteOff (event))
                return paramValue (filtersNoteOffs) <= 0.5f || passRange (event);

            if (kindOf (event) == MidiKind::polyPressure)
                return paramValue (filtersPressure) <= 0.5f || passRange (event);

            if (! isNoteOn (event))
                return true;

            switchArticulation (keyOf (event));

            if (paramValue (learnMin) != 0)
                learn<noteMin, &PluginEvents::filterMinLearned> (keyOf (event));

            if (paramValue (learnMax) != 0)
                learn<noteMax, &PluginEvents::filterMaxLearned> (keyOf (event));

            return paramValue (filtersNoteOns) <= 0.5f || passRange (event);
        }

        int lowest() const { return dataByteAt (paramValue (noteMin)); }
        int highest() const { return dataByteAt (paramValue (noteMax)); }
        bool isBetweenBounds (int note) const { return note > lowest() && note < highest(); }

        bool passRange (VstMidiEvent& event) const
        {
            int const note = keyOf (event);

            if (settings.excludeRange)
                return ! isBetweenBounds (note);

            if (note < lowest() || note > highest())
                return false;

            if (settings.hasAutoNoteBase)
                event.midiData[1] = nearestKey (note - lowest() + settings.baseNote());

            return true;
        }

        void switchArticulation (int note)
        {
            if (settings.excludeRange && isBetweenBounds (note))
                if (auto const* name = findText (settings.articulation, (size_t) (note - lowest() - 1)))
                    filter.publishGroup (*name);
        }

        template <int bound, auto learned>
        void learn (int note)
        {
            moveOwnParameter<bound> (filter, valueOfDataByte (note));
            filter.callOnUiThread ([] (VtoPlugin& learner) { (learner.hub()->*learned).fire (learner.instanceName); });
        }

        MidiNoteFilter& filter;
        MidiNoteFilterSettings const& settings;
    };

    Ostrak::IVoiceManager* createVoiceManager() override { return makeVoices<Voice> (this); }

    MidiNoteFilterSettings settings;
};

} // namespace

VtoMidiPlayer* newMidiNoteFilter (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new MidiNoteFilter (instrument, name, info);
}

} // namespace Vto
