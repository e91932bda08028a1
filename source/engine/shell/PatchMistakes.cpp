#include "engine/shell/PatchMistakes.h"

#include "engine/plugins/Copies.h"
#include "engine/plugins/PlaysFiles.h"
#include "engine/plugins/PluginFactory.h"

#include <fmt/format.h>

#include <algorithm>
#include <cctype>
#include <map>
#include <numeric>
#include <set>

namespace Vto
{
namespace
{
using Ostrak::getElements;
using Ostrak::getMember;
using Ostrak::getMemberOr;

struct Reference
{
    char const *key, *meaning;
};

constexpr Reference references[] {
    { "bus", R"(a "@BusSend" to an "@FxBus")" },
    { "layerGroupSource", R"(a "@MidiLayerGroupFilter" to a "@MidiNoteFilter" or "@MidiStringArticulation")" },
    { "mainEnv", R"(a layer to one of its "mods" that runs for each note)" },
    { "qmodSourcePlugin", R"(an "nQMod" to a plug-in that measures or plays steps)" },
    { "sidechainUid", R"(a "@SidechainGain" to a "@SidechainCompressor")" },
    { "sourcePlugin", R"(a "@NamedIn" to a "@NamedOut")" },
    { "targetPlugin", R"(an "lppres" to a plug-in)" }
};
constexpr char const* rackKeys[] { "a", "fxs", "layers", "midiPlayers", "mods", "oscs", "utilities" };
constexpr char const* fileKeys[] { "impulse1", "impulse2", "midifile", "model", "sample" };

// What a plug-in's own state holds only where there is something to store.
constexpr char const* optionalWords[] { "customFeedbackPlugin", "links", "numClone", "numClones", "stash",
                                        "timeDivManager" };

// clang-format off
// What is no longer saved there, but still read; the short ones in links. The last row stands in host parameters, where it
// has no effect anymore.
std::set<std::string> const olderWords {
    "_frequencySmoothingTimeMs", "b", "cutoffApproximation", "d", "exclusiveZone", "ncop", "ncpp", "pitchBendRange",
    "transposeRange",
    "di", "mi1", "mi2", "sf1", "sf2", "sf3", "si1", "si2", "sn"
};

// What people write instead of a word, besides misspelling it. Short words mean something else in each place, which is
// told by another word that only it has: a link, a host parameter and its mapping.
struct OtherName
{
    char const *written, *word, *neighbour = word;
} constexpr otherNames[] {
    { "param", "parameters" }, { "params", "parameters" }, { "values", "parameters" },
    { "file", "sample" }, { "file", "impulse1" }, { "file", "midifile" }, { "mainEnvelope", "mainEnv" },
    { "amount", "k" }, { "min", "m", "k" }, { "max", "M", "k" }, { "mode", "t", "k" },
    { "unit", "u" }, { "target", "t", "x1" }
};
// clang-format on

// All words of "parameters.json": at its top, in one parameter and in one mapping. Null takes more than one kind.
constexpr char const* allParameterWords = R"({"c":null,"modulatorSources":null,"pg":null,"pr":null,"p":
    {"M":null,"canModifyOtherParams":true,"cba":true,"cd":null,"d":0,"dp":0,"du":"","fl":null,"hidden":true,"id":"",
     "n":"","pa":null,"pg":0,"r":"","sd0":"","sd1":"","st":0,"submenuDelimiter":"","tr":true,"u":"",
     "m":{"h":0,"l":0,"ml":0,"p":0,"t":null,"x1":0,"x2":0}}})";

std::string textOf (picojson::value const& json, std::string const& key)
{
    return getMemberOr<std::string> (json, key, {});
}

picojson::object const& getMembers (picojson::value const& json)
{
    static picojson::object const none;
    return json.is<picojson::object>() ? json.get<picojson::object>() : none;
}

/** Of a single value; empty for a list or an object. */
std::string kindOf (picojson::value const& value)
{
    return Ostrak::isNumber (value)  ? "a number"
           : value.is<bool>()        ? "true or false"
           : value.is<std::string>() ? "a text in quotes"
                                     : "";
}

/** As one would write it. */
std::string toText (picojson::value const& value)
{
    return Ostrak::isReal (value) ? fmt::format ("{}", Ostrak::toDouble (value)) : value.serialize();
}

/** Null and an empty text leave a parameter as it is. */
bool isParameterValue (picojson::value const& value)
{
    return Ostrak::isNumber (value) ? Ostrak::toDouble (value) >= 0 && Ostrak::toDouble (value) <= 1
                                    : value.is<picojson::null>() || value.to_str() == "-" || value.to_str().empty();
}

bool endsWith (std::string const& text, std::string const& end)
{
    return text.size() >= end.size() && text.compare (text.size() - end.size(), end.size(), end) == 0;
}

/** The letters to add, to take away or to change between two words. */
size_t countDifferences (std::string const& a, std::string const& b)
{
    std::vector<size_t> row (b.size() + 1);
    std::iota (row.begin(), row.end(), 0);

    for (size_t i = 0; i < a.size(); ++i)
    {
        size_t corner = std::exchange (row[0], i + 1);

        for (size_t k = 0; k < b.size(); ++k)
            corner = std::exchange (row[k + 1], std::min ({ row[k + 1] + 1, row[k] + 1, corner + (a[i] != b[k]) }));
    }

    return row.back();
}

/** The known word that means the same as an unknown one or comes near to it, or empty. */
std::string findMeant (std::string const& written, picojson::object const& known)
{
    if (written.empty() || known.empty())
        return {};

    for (auto const& [otherName, word, neighbour] : otherNames)
        if (written == otherName && known.count (word) != 0 && known.count (neighbour) != 0)
            return word;

    auto const asEnd = (char) std::toupper (written[0]) + written.substr (1); // as "settings" in "pluginSettings"
    auto const distance = [&] (std::string const& word)
    { return endsWith (word, asEnd) ? 1 : countDifferences (written, word); };

    auto const& nearest = std::min_element (known.begin(), known.end(),
                                            [&] (auto& a, auto& b) { return distance (a.first) < distance (b.first); })
                              ->first;

    return distance (nearest) <= std::max<size_t> (written.size() > 2, written.size() / 3) ? nearest : "";
}

/** Empty where the plug-in has the parameter, or is not there itself. */
std::string describeMissing (int parameter, std::string const& uid, Instrument& instrument)
{
    auto* const plugin = instrument.plugins.find (uid);

    if (plugin == nullptr || (parameter >= 0 && parameter < plugin->getNumParameters()))
        return {};

    return fmt::format ("names parameter {} of \"{}\", which has {}", parameter, uid, plugin->getNumParameters());
}

/** The group or layer whose modulators the plug-in stands among; null for those of the instrument. */
VtoPlugin const* ownerOf (VtoPlugin const& plugin)
{
    return plugin.parentPlugin != nullptr ? plugin.parentPlugin : plugin.layer;
}

bool isInside (VtoPlugin const& plugin, VtoPlugin const& owner)
{
    auto const* const next = ownerOf (plugin);
    return next != nullptr && (next == &owner || isInside (*next, owner));
}

std::string describeUnmovable (std::string const& source, std::string const& target)
{
    return fmt::format (R"("{}" cannot move "{}" itself, only what is in it)", source, target);
}

/** Why no note ever feels the link, or empty. The voices are joined in MacroVoice::connectLinks. */
std::string describeUnreachable (VtoModulator const& source, VtoPlugin& target, int parameter)
{
    auto const &name = source.getUid(), &targetName = target.getUid();
    bool const runsForNotes = source.processingLevel == 0;

    if (target.processingLevel != 0 || dynamic_cast<Layer*> (&target) != nullptr)
        return runsForNotes
                   ? fmt::format (R"("{}" runs for each note and cannot move "{}", which runs once)", name, targetName)
                   : "";

    auto const* const owner = ownerOf (source);

    if (owner == nullptr || owner == &target || (! runsForNotes && parameter == VtoPlugin::bypass))
        return {};

    if (! isInside (target, *owner) && (ownerOf (target) != nullptr || source.parentPlugin != nullptr))
        return fmt::format (R"("{}" cannot move "{}", which runs for each note outside "{}")", name, targetName,
                            owner->getUid());

    auto const voices = target.voices.read();
    bool const isGroup = voices && dynamic_cast<MacroVoice*> (voices->getVoice (0)) != nullptr;

    return isGroup && (runsForNotes || source.parentPlugin != nullptr) ? describeUnmovable (name, targetName) : "";
}

/** What a group of effects, or a band of one, has to say even where it is empty: the engine takes none without it. */
std::string describeLack (std::string const& name, picojson::value const& group, picojson::value const& blank)
{
    for (auto const& [key, value] : getMembers (blank))
    {
        bool const isBand = getMember (value, "path").is<std::string>();
        auto const& given = getMember (group, key);

        if (given.is<picojson::null>() && (isBand || key == "uid" || key == "fxs" || key == "mods"))
            return fmt::format ("\"{}\" lacks its \"{}\"", name, key);

        if (auto const lack = isBand ? describeLack (name + "\": \"" + key, given, value) : ""; ! lack.empty())
            return lack;
    }

    return {};
}

/** What an effect of this type saves while it is new; null for other types. */
picojson::value blankEffect (std::string const& type)
{
    VtoInstrument bare;
    OwnedPlugin<VtoEffect> const effect (Rack<VtoEffect> (&bare).createPlugin (type, {}));
    picojson::value state;

    if (effect != nullptr)
        effect->getState (state);

    return state;
}

/** What has a uid in a rack is meant as one, too. */
bool isPlugin (picojson::value const& json, std::string const& key)
{
    return getMember (json, "path").is<std::string>()
           || (getMember (json, "uid").is<std::string>()
               && std::find (std::begin (rackKeys), std::end (rackKeys), key) != std::end (rackKeys));
}

/** Calls with the JSON of every plug-in at any depth, and with the key under which it stands. */
template <class F>
void forEachPluginIn (picojson::value const& json, std::string const& key, F const& call)
{
    auto const visit = [&call] (picojson::value const& child, std::string const& childKey)
    {
        if (isPlugin (child, childKey))
            call (child, childKey);
        forEachPluginIn (child, childKey, call);
    };

    for (auto const& element : getElements (json))
        visit (element, key);

    if (json.is<picojson::object>())
        for (auto const& [name, member] : json.get<picojson::object>())
            visit (member, name);
}

class Search
{
public:
    explicit Search (Instrument& instrument) : instrument (instrument) {}

    void checkPatch (picojson::value const& patch)
    {
        forEachPluginIn (patch, {}, [this] (auto& plugin, auto&) { ++uses[textOf (plugin, "uid")]; });

        if (uses.empty() && getMember (patch, "params").is<picojson::array>())
            return; // it holds only the host's values

        checkState (patch, instrument);
        forEachPluginIn (patch, {}, [this] (auto& plugin, auto& key) { checkPlugin (plugin, key); });
    }

    void checkParameters (picojson::value const& file)
    {
        picojson::value known;
        Ostrak::parseJson (known, allParameterWords);
        checkAllWords ({}, "the file", file, known);

        auto const& parameters = getElements (file.is<picojson::array>() ? file : getMember (file, "p"));
        numPages = (int) getElements (getMember (file, "pg")).size();

        for (size_t i = 0; i < parameters.size(); ++i)
            if (auto const name = textOf (parameters[i], "n"); ! name.empty())
                checkParameter (name, parameters[i], getMember (known, "p"));
            else if (! getMemberOr (parameters[i], "hidden", false))
                add (fmt::format ("parameter {} lacks its \"n\"", i));
    }

    std::vector<std::string> mistakes;

private:
    void checkParameter (std::string const& name, picojson::value const& json, picojson::value const& known)
    {
        int const page = Ostrak::getIntegerLiteralOr (json, "pg", -1);

        // Each page may have its own "Level", as hosts show a page as a group.
        if (++uses[fmt::format ("{}/{}", page, name)] == 2)
            add (fmt::format ("two parameters have the name \"{}\"", name));

        checkAllWords (name, "a parameter", json, known);

        if (page >= numPages && numPages > 0)
            add (name, fmt::format (R"("pg" names page {}, and the last is {})", page, numPages - 1));

        if (auto const& value = getMember (json, "d"); Ostrak::isNumber (value) && Ostrak::toDouble (value) > 1)
            add (name, fmt::format (R"("d" takes 0 to 1, not {})", toText (value)));

        auto const& mappings = getMember (json, "m");

        for (auto const& mapping :
             mappings.is<picojson::array>() ? getElements (mappings) : picojson::array { mappings })
            checkAllWords (name, "\"m\"", mapping, getMember (known, "m"));
    }

    void checkPlugin (picojson::value const& json, std::string const& key)
    {
        auto const uid = textOf (json, "uid"), type = textOf (json, "path");
        auto* const plugin = instrument.findPlugin (uid);

        if (uses.count (uid) == 0)
            return; // it went with what holds it

        if (! getMember (json, "clonedFrom").is<picojson::null>())
            return; // a layer's copy says no more of itself

        if (! uid.empty() && uses[uid] > 1)
            return add (fmt::format ("two plug-ins have the uid \"{}\"", uid));

        if (uid.empty())
            return add (fmt::format ("{} in \"{}\" lacks its \"uid\"", type, key));

        if (type.empty())
            return add (fmt::format ("\"{}\" lacks its \"path\"", uid));

        if (plugin == nullptr || plugin->getPath() != type)
        {
            add (describeRefusal (json, key));
            return forgetAll (json);
        }

        checkState (json, *plugin);

        for (auto const& link : getList (uid, json, "links"))
            checkLink (uid, link);
        if (auto* const player = dynamic_cast<PlaysFiles*> (plugin))
            for (auto const* name : fileKeys)
                if (auto const path = textOf (json, name); ! path.empty())
                    if (auto const problem = player->findFileProblem (path); ! problem.empty())
                        add (uid, problem);
    }

    std::string describeRefusal (picojson::value const& json, std::string const& key)
    {
        auto const uid = textOf (json, "uid"), type = textOf (json, "path");

        if (typeInfo (type).id.empty() && type != "@VtoLayer")
            return fmt::format ("there is no type \"{}\"", type);
        if (auto const lack = describeLack (uid, json, blankEffect (type)); ! lack.empty())
            return lack;

        return fmt::format ("\"{}\" ({}) cannot stand in \"{}\"", uid, type, key);
    }

    /** Nothing more is said of a plug-in that is not there, and of those in it. */
    void forgetAll (picojson::value const& json)
    {
        uses.erase (textOf (json, "uid"));
        forEachPluginIn (json, {}, [this] (auto& member, auto&) { uses.erase (textOf (member, "uid")); });
    }

    /** What any plug-in has, the instrument included. */
    void checkState (picojson::value const& json, Ostrak::InternalPlugin& plugin)
    {
        picojson::value state;
        plugin.getState (state);

        for (auto const* word : optionalWords)
            Ostrak::makeObject (state).emplace (word, picojson::value());

        auto const& uid = plugin.getUid();
        auto const &outside = getMembers (state), &inside = getMembers (getMember (state, "pluginSettings"));
        checkWords (uid, json, outside, inside, R"(belongs in "pluginSettings")");
        checkWords (uid, getMember (json, "pluginSettings"), inside, outside, R"(belongs outside "pluginSettings")");

        for (auto const& [key, meaning] : references)
            if (auto const target = textOf (json, key); instrument.findPlugin (target) == nullptr)
                checkReference (uid, key, target);
            else if (textOf (state, key) != target) // which the plug-in has not taken
                add (uid, fmt::format ("\"{}\" joins {}, not to \"{}\"", key, meaning, target));

        for (auto const* rack : rackKeys)
            if (auto const& member = getMember (json, rack); getMember (member, "path").is<std::string>())
            {
                add (uid, fmt::format (R"("{}" takes a list in "[ ]")", rack));
                forgetAll (member);
            }

        auto const& values = getList (uid, json, "parameters");
        int const count = plugin.getNumParameters();

        if (values.size() > (size_t) count)
            add (fmt::format ("\"{}\" has {} parameters, not {}", uid, count, values.size()));

        for (int i = 0; i < std::min (count, (int) values.size()); ++i)
            if (auto const& value = values[(size_t) i]; ! isParameterValue (value))
                add (uid, fmt::format (R"(parameter {} ("{}") takes 0 to 1, or "-" for its default, not {})", i,
                                       plugin.getParameterName (i), toText (value)));
    }

    /** An unknown word is a mistake where it is known elsewhere, or where a known one comes near. */
    void checkWords (std::string const& uid, picojson::value const& json, picojson::object const& known,
                     picojson::object const& knownElsewhere, std::string const& advice)
    {
        for (auto const& [word, value] : getMembers (json))
        {
            if (auto const found = known.find (word); found != known.end())
                checkKind (uid, word, value, found->second);
            else if (olderWords.count (word) != 0)
                continue;
            else if (knownElsewhere.count (word) != 0)
                add (uid, fmt::format ("\"{}\" {}", word, advice));
            else if (auto const meant = findMeant (word, known); ! meant.empty() && countPlugins (value) == 0)
                add (uid, fmt::format ("\"{}\" should probably be \"{}\"", word, meant));
        }
    }

    /** Of what has the same words everywhere, so that any other is a mistake. */
    void checkAllWords (std::string const& uid, char const* what, picojson::value const& json,
                        picojson::value const& example)
    {
        auto const& known = getMembers (example);
        checkWords (uid, json, known, {}, {});

        for (auto const& [word, value] : getMembers (json))
            if (known.count (word) + olderWords.count (word) == 0 && findMeant (word, known).empty()
                && ! value.is<std::string>()) // which is a remark
                add (uid, fmt::format ("{} has no \"{}\"", what, word));
    }

    void checkKind (std::string const& uid, std::string const& word, picojson::value const& value,
                    picojson::value const& example)
    {
        auto const kind = kindOf (example), given = kindOf (value);

        if (kind != given && ! kind.empty() && ! value.is<picojson::null>() && word != "bp") // which was a switch once
            add (uid, fmt::format ("\"{}\" takes {}, not {}", word, kind, toText (value)));
    }

    void checkLink (std::string const& uid, picojson::value const& link)
    {
        for (auto const& [key, olderKey] : { std::pair ("uid", "d"), { "p", "p" } })
            if (getMember (link, key).is<picojson::null>() && getMember (link, olderKey).is<picojson::null>())
                return add (uid, fmt::format ("a link lacks its \"{}\"", key));

        checkAllWords (uid, "a link", link, exampleLink);

        auto const target = textOf (link, "uid");

        if (target == instrument.getUid())
            return add (describeUnmovable (uid, target));

        checkReference (uid, "links", target);

        auto const parameter = getMemberOr (link, "p", 0);

        if (auto const problem = describeMissing (parameter, target, instrument); ! problem.empty())
            return add (uid, "\"links\" " + problem);

        auto const* const source = dynamic_cast<VtoModulator*> (instrument.findPlugin (uid));

        if (auto* const plugin = instrument.findPlugin (target); source != nullptr && plugin != nullptr)
            if (auto const problem = describeUnreachable (*source, *plugin, parameter); ! problem.empty())
                add (problem);
    }

    void checkReference (std::string const& uid, std::string const& key, std::string const& target)
    {
        if (! target.empty() && instrument.findPlugin (target) == nullptr)
            add (uid, fmt::format ("\"{}\" names \"{}\", which is not there", key, target));
    }

    picojson::array const& getList (std::string const& uid, picojson::value const& json, std::string const& key)
    {
        auto const& list = getMember (json, key);

        if (! list.is<picojson::array>() && ! list.is<picojson::null>())
            add (uid, fmt::format (R"("{}" takes a list in "[ ]")", key));

        return getElements (list);
    }

    void add (std::string const& uid, std::string const& mistake)
    {
        add (uid.empty() ? mistake : "\"" + uid + "\": " + mistake);
    }

    void add (std::string const& mistake)
    {
        if (std::find (mistakes.begin(), mistakes.end(), mistake) == mistakes.end())
            mistakes.push_back (mistake);
    }

    static picojson::value makeExampleLink()
    {
        Ostrak::ModulationLinksModel links;
        links.addLink();
        picojson::value state;
        links.getState (state);
        return state.get (0);
    }

    Instrument& instrument;
    picojson::value const exampleLink = makeExampleLink();
    std::map<std::string, int> uses; // of each uid, or of each name on a page
    int numPages = 0;                // 0: a list may number its pages without naming them
};
} // namespace

std::vector<std::string> findPatchMistakes (picojson::value const& patch, Instrument& instrument)
{
    Search search (instrument);
    search.checkPatch (patch);
    return search.mistakes;
}

std::vector<std::string> findParameterMistakes (picojson::value const& file, ParametersDefinition const& parameters,
                                                Instrument& instrument)
{
    Search search (instrument);
    search.checkParameters (file);

    for (int index = 0; index < parameters.getNumParameters(); ++index)
        for (auto const& mapping : parameters[index].mappings)
            if (auto const problem = describeMissing (mapping.parameter, mapping.target, instrument);
                mapping.link < 0 && ! problem.empty())
                search.mistakes.push_back (fmt::format ("\"{}\" {}", parameters[index].name, problem));

    return search.mistakes;
}
} // namespace Vto
