// "@MidiLayerGroupFilter": lets notes begin only while another plug-in publishes a certain layer group.
#include "engine/midi/Keys.h"
#include "engine/plugins/LayerGroupSource.h"
#include "engine/plugins/Links.h"

namespace Vto
{
namespace
{

class MidiLayerGroupFilter : public VtoMidiPlayer
{
public:
    MidiLayerGroupFilter (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
        : VtoMidiPlayer (instrument, name, info)
    {
        addParameter (firstOwnParameter, "Unused");
    }

    void getProgramState (picojson::value& out, bool full) override
    {
        VtoMidiPlayer::getProgramState (out, full);

        // Without a source neither member is written, so the filter value is stored only together
        // with the plug-in that it refers to.
        if (source.get() == nullptr)
            return;

        Ostrak::makeObject (out)["layerGroupSource"] = picojson::value (source.getUid());
        Ostrak::makeObject (out)["filterValue"] = picojson::value (filterValue);
    }

    bool setProgramState (picojson::value const& in, bool full) override
    {
        // Lives until the return and so spans the changes to filterValue and source, both of which
        // the voice reads when a note begins.
        RenderHold const hold (instrument);

        // If the base class refuses the state, the link and the filter value stay as they were.
        if (! VtoMidiPlayer::setProgramState (in, full))
            return false;

        filterValue = Ostrak::getMemberOr<std::string> (in, "filterValue", {});
        source.connect (Ostrak::getMemberOr<std::string> (in, "layerGroupSource", {}));
        return true;
    }

    void finishLoading (int pass) override
    {
        VtoMidiPlayer::finishLoading (pass);

        // setProgramState() has only named the source by its uid; resolving it belongs to pass 1
        // alone, after the base class has had its turn.
        if (pass == 1)
            source.resolve();
    }

    struct Voice : MidiPlayerVoice
    {
        explicit Voice (MidiLayerGroupFilter* f) : MidiPlayerVoice (f), filter (*f) {}

        bool handleMidiEvent (VstMidiEvent& event) override
        {
            auto const* publisher = filter.source.get();
            // Only note-ons are tested: a note-off has to pass even if the group has changed
            // since, or its note would hang. With no source everything passes; otherwise the
            // published group must equal filterValue.
            return ! isNoteOn (event) || publisher == nullptr || publisher->currentGroup() == filter.filterValue;
        }

        MidiLayerGroupFilter& filter;
    };

    Ostrak::IVoiceManager* createVoiceManager() override { return makeVoices<Voice> (this); }

private:
    PluginLink<MidiLayerGroupSource> source { *this };
    std::string filterValue;
};

} // namespace

VtoMidiPlayer* newMidiLayerGroupFilter (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new MidiLayerGroupFilter (instrument, name, info);
}

} // namespace Vto
