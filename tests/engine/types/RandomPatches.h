// Patches that nobody planned. The same seed gives the same patch for as long as the types stay the same.
#pragma once

#include "tools/support/SampleBytes.h"
#include "tools/support/TypeRig.h"

#include <random>

class Dice
{
public:
    explicit Dice (unsigned seed) : random (seed) {}

    int below (int count) { return (int) (random() % (unsigned) count); }
    bool oneIn (int count) { return below (count) == 0; }

    /** From 0 to 1, often at an end. */
    double knob() { return oneIn (4) ? below (2) : below (1001) / 1000.0; }

    template <class T>
    T oneOf (std::vector<T> const& choices)
    {
        return choices[(size_t) below ((int) choices.size())];
    }

private:
    std::mt19937 random;
};

/** The state that each type saves when it is new: it tells which keys and racks the type has. */
struct BlankStates
{
    BlankStates()
    {
        for (auto const& id : ids)
        {
            idsByRack[TypeRig::rackOf (id)].push_back (id);
            add<Vto::VtoEffect, Vto::VtoModulator, Vto::VtoOsc, Vto::VtoMidiPlayer, Vto::VtoUtility> (id);
        }

        add<Vto::Layer> ("@VtoLayer");
    }

    template <class... Kinds>
    void add (std::string const& id)
    {
        Vto::VtoInstrument bare;

        for (Vto::VtoPlugin* made : { (Vto::VtoPlugin*) Vto::Rack<Kinds> (&bare).createPlugin (id, "Blank")... })
            if (Vto::OwnedPlugin<Vto::VtoPlugin> const plugin { made })
                plugin->getState (byId[id]);
    }

    std::vector<std::string> const ids = TypeRig::allIds();
    std::map<std::string, std::vector<std::string>> idsByRack;
    std::map<std::string, picojson::value> byId;
};

/** The files that the patches play. */
inline PlayedEngine::Files contentOfRandomPatches()
{
    PlayedEngine::Files files;

    for (std::string const kind : { "samples/", "wavetables/", "impulses/" })
    {
        files[kind + "noise.vtos"] = R"({"l":[{"s":100,"n":900,"x":50}]})";
        files[kind + "noise.vtor"] = wavOf ({ signals::noise (4096, 1, 1), signals::noise (4096, 1, 2) });
        files[kind + "tiny.vtos"] = "{}";
        files[kind + "tiny.vtor"] = wavOf ({ signals::impulse (3) }, 8000);
    }

    return files;
}

class RandomPatch : Dice
{
public:
    /** This many types take their turn in each patch, whatever the dice say. */
    static constexpr size_t typesInTurn = 4;

    RandomPatch (BlankStates const& blanks, unsigned seed) : Dice (seed), blanks (blanks)
    {
        for (auto const* rack : { "mods", "midiPlayers", "utilities", "fxs" })
            fill (state, rack, 0);

        for (int count = 1 + below (2); count > 0; --count)
            rackIn (state, "layers").push_back (make ("@VtoLayer", 0));

        for (size_t turn = 0; turn < typesInTurn; ++turn)
        {
            auto const& id = blanks.ids[(seed * typesInTurn + turn) % blanks.ids.size()];
            auto const rack = TypeRig::rackOf (id);
            rackIn (rack == "utilities" ? state : rackIn (state, "layers")[0], rack).push_back (make (id, 1));
        }

        connect (state);

        if (! oneIn (3))
            spoil (state, oneOf<int> ({ 8, 40, 200 }));
    }

    picojson::value state = PlayedEngine::json (R"({"path":"@VtoInstrument","uid":"I","parameters":[1,0.5,0.5],
        "pitchBendRangeUp":2,"pitchBendRangeDown":2,"pitchBendSmoothSteps":8,"patchFormatVersion":1,
        "tuningScale":{"baseNote":69,"baseFrequency":440.0,"tunings":[150.0,700.0,1200.0]}})");

private:
    using Json = picojson::value;
    using Names = std::vector<std::string>;

    static Json integer (int number) { return Json ((int64_t) number); }

    /** Effects are saved inside an object, but load from a bare list as well. */
    static picojson::array& rackIn (Json& owner, std::string const& key)
    {
        auto& rack = Ostrak::makeObject (owner)[key];

        if (! rack.is<picojson::array>())
            rack = Json (picojson::array());

        return rack.get<picojson::array>();
    }

    /** Calls with every member and element at any depth, the inner ones first. Elements have the key of their list. */
    template <class F>
    static void walk (Json& json, F const& call, std::string const& key = {})
    {
        if (json.is<picojson::object>())
            for (auto& [name, member] : json.get<picojson::object>())
                walk (member, call, name);
        else if (json.is<picojson::array>())
            for (auto& element : json.get<picojson::array>())
                walk (element, call, key);

        call (key, json);
    }

    // Plug-ins

    std::string typeFor (std::string const& rack)
    {
        if (rack == "fxs" && oneIn (3))
            return oneOf<std::string> ({ "@ParallelChain", "@Crossover2", "@MSPR", "@FxBus", "@BusSend", "@NamedOut",
                                         "@NamedIn", "@NamedInMixer", "@SidechainGain", "@SidechainCompressor" });

        return oneOf (blanks.idsByRack.at (rack));
    }

    void fill (Json& owner, std::string const& rack, int depth)
    {
        int const count = rack == "oscs" ? 1 + below (2) : rack == "midiPlayers" ? below (5) / 2 : below (4 - depth);
        rackIn (owner, rack).clear();

        for (int i = 0; i < count; ++i)
            rackIn (owner, rack).push_back (make (typeFor (rack), depth + 1));
    }

    Json make (std::string const& id, int depth)
    {
        auto plugin = blanks.byId.at (id);
        vary (plugin, depth);

        if (oneIn (16))
            Ostrak::makeObject (plugin)["numClone"] = integer (1 + below (2));

        return plugin;
    }

    void vary (Json& plugin, int depth)
    {
        auto& members = Ostrak::makeObject (plugin);
        auto const id = members["path"].to_str();
        auto const uid = "P" + std::to_string (everyUid.size());
        everyUid.push_back (uid);
        uidsById[id].push_back (uid);

        members["uid"] = Json (uid);
        members["targetPlugin"] = members["layerGroupSource"] = Json (""); // not saved while they lead nowhere
        members["processingLevel"] = integer (below (5) / 2);              // 2: behind a layer's level

        for (auto& [key, member] : members)
        {
            if (key == "fxs" || key == "mods" || key == "oscs" || key == "midiPlayers")
                fill (plugin, key, std::min (depth, 3));
            else if (Ostrak::getMember (member, "path").is<std::string>()) // a band, or a layer's pitch controls
                vary (member, depth + 1);
            else if (key == "parameters")
                turnKnobs (member.get<picojson::array>());
            else if (key == "pluginSettings")
                walk (member, [this] (auto& name, Json& setting) { varySetting (name, setting); });
            else if (auto const found = contents.find (key); found != contents.end() && id != "lFreeDrawStepper")
                member = PlayedEngine::json (oneOf (found->second));
        }

        if (Vto::typeInfo (id).has (Vto::TypeFlag::hostsEffect) && depth < 4 && ! oneIn (3))
            members["customFeedbackPlugin"] = make (typeFor ("fxs"), depth + 1);
    }

    void turnKnobs (picojson::array& values)
    {
        for (auto& value : values)
            if (oneIn (&value == &values[Vto::VtoPlugin::bypass] ? 8 : 2))
                value = Json (knob());
    }

    void varySetting (std::string const& key, Json& setting)
    {
        if (! oneIn (key == "numClones" ? 32 : 4))
            return;

        if (setting.is<bool>())
            setting = Json (! setting.get<bool>());
        else if (setting.is<int64_t>())
            setting = integer (below (6));
        else if (Ostrak::isReal (setting))
            setting = Json (Ostrak::toDouble (setting) * 2 * knob());
    }

    // What leads from one plug-in to another

    /** Mostly of a type that suits. */
    Json uidOf (Names const& ids)
    {
        auto const found = ids.empty() || oneIn (8) ? uidsById.end() : uidsById.find (oneOf (ids));
        return Json (oneOf (found != uidsById.end() ? found->second : everyUid));
    }

    Json makeLink()
    {
        auto const target = oneIn (12) ? uidOf ({ "@MidiStepAnimator" }).to_str() + "-step1" : oneOf (everyUid);

        return Json (picojson::object { { "uid", Json (target) },
                                        { "p", integer (below (oneIn (4) ? 40 : 10)) },
                                        { "s", integer (oneIn (3) ? below (8) : 0) },
                                        { "t", integer (below (6)) },
                                        { "ls", integer (below (15)) },
                                        { "lsa", Json (knob()) },
                                        { "k", Json (knob()) },
                                        { "m", Json (knob()) },
                                        { "M", Json (knob()) } });
    }

    void connect (Json& patch)
    {
        std::map<std::string, Names> const references { { "bus", { "@FxBus" } },
                                                        { "sourcePlugin", { "@NamedOut" } },
                                                        { "sidechainUid", {} },
                                                        { "targetPlugin", {} },
                                                        { "qmodSourcePlugin", { "@MidiStepAnimator", "@ENVFL" } },
                                                        { "layerGroupSource", { "@MidiStringArticulation" } },
                                                        { "mainEnv", { "@ADSR", "@ADSRxt" } } };

        walk (patch,
              [&] (std::string const& key, Json& value)
              {
                  if (auto const found = references.find (key); found != references.end())
                      value = uidOf (found->second);
                  else if (key == "links" && value.is<picojson::array>())
                      std::generate_n (std::back_inserter (value.get<picojson::array>()), below (5),
                                       [this] { return makeLink(); });
              });
    }

    /** One number in so many becomes nonsense, as do a few other values, and some plug-ins share a uid. */
    void spoil (Json& patch, int rarity)
    {
        auto const nonsense = PlayedEngine::json (R"([0, -1, 0.5, 3, 37, 255, 70000, 1e9, 1e-30, -1e30, 1e30, 3e38,
            1e300, 2147483647, -2147483648, 9223372036854775807, -9223372036854775808, [7], null, "text"])");

        walk (patch,
              [&] (std::string const& key, Json& value)
              {
                  // These would only get the whole patch refused.
                  if (&value == &patch || key == "path" || key.rfind ("numClone", 0) == 0)
                      return;

                  if (oneIn (key == "uid" || Ostrak::isNumber (value) ? rarity : 8 * rarity))
                      value = key == "uid" ? uidOf ({}) : oneOf (Ostrak::getElements (nonsense));
              });
    }

    /** For the keys that are empty in a new plug-in. */
    std::map<std::string, Names> const contents {
        { "sample", { R"("samples/noise.vtos")", R"("samples/tiny.vtos")", R"("wavetables/noise.vtos")" } },
        { "impulse1", { R"("impulses/noise.vtos")", R"("impulses/tiny.vtos")" } },
        { "midifile", { "\"" SPINDRA_SOURCE_DIR "/tests/engine/midi/TwoVoices.mid\"" } },
        { "qmod_table", { R"([{"name":"Q","value":0.5,"ccEnabled":true,"ccnum":1}])" } },
        { "steps",
          { R"([{"noteType":0.33,"length":1,"qmods":[0.5]},{"noteType":0.5,"arpType":0.8,"length":0.9}])",
            R"([{"noteType":0.67,"length":1,"duration":1},{"noteType":0.83,"length":1},{"noteType":1}])" } }
    };

    BlankStates const& blanks;
    Names everyUid;
    std::map<std::string, Names> uidsById;
};
