// Any type, in its natural place in a playing instrument:
//
//     TypeRig rig ("@Saw");
//     rig.set ("Level", 1);
//     rig.press (69);
//     auto const& left = rig.render (4800);
#pragma once

#include "engine/plugins/Modulator.h"
#include "engine/plugins/Oscillator.h"
#include "tools/support/InstrumentRig.h"

#include <fmt/format.h>

/** A global effect works on the input, and a global modulator moves the input's gain. All others stand in a layer with
    a sine, which an oscillator replaces: they are heard while keys are held. */
class TypeRig : public InstrumentRig
{
public:
    struct Setup
    {
        std::string settings = {}; // the text of "pluginSettings"
        bool perVoice = false;     // of a type that can run either way
        int voices = 4;            // the product's polyphony; the layer's is at least 16
        Files content = {};
    };

    explicit TypeRig (std::string const& id, std::string const& settings = {}) : TypeRig (id, Setup { settings }) {}

    TypeRig (std::string const& id, Setup const& setup)
        : InstrumentRig (fmt::format (R"({{"isSynth":false,"maxPolyphony":{}}})", setup.voices), setup.content)
    {
        std::string const rack = rackOf (id);
        bool const perVoice = setup.perVoice || ! Vto::typeInfo (id).has (Vto::TypeFlag::global);
        playsNotes = perVoice || rack == "midiPlayers";

        auto const member =
            fmt::format (R"("{}":[{{"path":"{}","uid":"It","processingLevel":{}{}{}{}}}])", rack, id, perVoice ? 0 : 1,
                         emptyRacksOf (id), setup.settings.empty() ? "" : R"(,"pluginSettings":)" + setup.settings,
                         rack == "mods" ? R"(,"links":[{"uid":"Target","p":5}])" : "");

        auto const target =
            fmt::format (R"(,"fxs":[{{"path":"@Gain","uid":"Target","processingLevel":{}}}])", perVoice ? 0 : 1);
        auto const members = member + (rack == "mods" ? target : "");
        auto const layer = fmt::format (
            R"("layers":[{{"path":"@VtoLayer","uid":"Layer","pluginSettings":{{"polyphony":{}}},{}{}}}])",
            std::max (setup.voices, 16), members, rack == "oscs" ? "" : R"(,"oscs":[{"path":"@4SINE","uid":"Sine"}])");

        if (rack.empty() || ! load (playsNotes ? layer : members) || find ("It") == nullptr)
            throw std::invalid_argument ("No type " + id + ": render_effects --list shows them all");
    }

    /** The key under which patches list plug-ins of the type's kind; empty when it cannot be created. */
    static std::string rackOf (std::string const& id)
    {
        return isA<Vto::VtoEffect> (id)       ? "fxs"
               : isA<Vto::VtoModulator> (id)  ? "mods"
               : isA<Vto::VtoOsc> (id)        ? "oscs"
               : isA<Vto::VtoMidiPlayer> (id) ? "midiPlayers"
               : isA<Vto::VtoUtility> (id)    ? "utilities"
                                              : "";
    }

    static std::vector<std::string> allIds()
    {
        std::vector<std::string> ids;

        for (auto const& type : Vto::allTypes())
            ids.push_back (type.id);

        return ids;
    }

    /** The id as a word that may name a test. */
    static std::string nameOf (std::string const& id)
    {
        auto name = id.substr (id[0] == '@');
        std::replace (name.begin(), name.end(), '&', '_');
        return name;
    }

    /** Another object after every load. */
    Vto::VtoPlugin& plugin() { return *find ("It"); }

    /** With a control tick, so that the next frame has the value. */
    void set (std::string const& parameter, float value)
    {
        for (int index = 0; index < plugin().getNumParameters(); ++index)
        {
            if (plugin().getParameterName (index) == parameter)
            {
                plugin().setParameter (index, value);
                return instrument.processControlTick();
            }
        }

        throw std::invalid_argument (plugin().getPath() + " has no parameter " + parameter);
    }

    bool playsNotes = false; // else it is heard on the input

private:
    /** Groups and crossovers refuse a state that does not say what they hold. */
    static std::string emptyRacksOf (std::string const& id)
    {
        Vto::VtoInstrument bare;
        Vto::OwnedPlugin<Vto::VtoEffect> const effect (Vto::Rack<Vto::VtoEffect> (&bare).createPlugin (id, "It"));
        picojson::value state;
        std::string members;

        if (effect != nullptr)
            effect->getState (state);

        for (auto const& [key, value] : Ostrak::makeObject (state))
            if (key == "fxs" || key == "mods" || Ostrak::getMember (value, "path").is<std::string>())
                members += fmt::format (R"(,"{}":{})", key, Ostrak::toJsonText (value));

        return members;
    }

    template <class Kind>
    static bool isA (std::string const& id)
    {
        Vto::VtoInstrument bare;
        return Vto::OwnedPlugin<Kind> (Vto::PluginFactory::create<Kind> (id, &bare, {})) != nullptr;
    }
};
