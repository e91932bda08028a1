#include "engine/shell/PatchMistakes.h"

#include "engine/plugins/Copies.h"
#include "engine/plugins/PluginFactory.h"

#include <fmt/format.h>

#include <algorithm>
#include <cctype>
#include <map>
#include <numeric>

namespace Vto
{
namespace
{
using Ostrak::getElements;
using Ostrak::getMember;
using Ostrak::getMemberOr;

constexpr char const* referenceKeys[] { "bus",          "layerGroupSource", "mainEnv",     "qmodSourcePlugin",
                                        "sidechainUid", "sourcePlugin",     "targetPlugin" };
constexpr char const* rackKeys[] { "a", "fxs", "layers", "midiPlayers", "mods", "oscs", "utilities" };
constexpr char const* sampleKeys[] { "sample", "impulse1", "impulse2" };

// What a plug-in's own state holds only where there is something to store.
std::vector<std::string> const optionalWords { "customFeedbackPlugin", "links", "numClones", "stash",
                                               "timeDivManager" };

std::string textOf (picojson::value const& json, std::string const& key)
{
    return getMemberOr<std::string> (json, key, {});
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

/** Empty where the plug-in has the parameter, or is not there itself. */
std::string describeMissing (int parameter, std::string const& uid, Instrument& instrument)
{
    auto* const plugin = instrument.plugins.find (uid);

    if (plugin == nullptr || (parameter >= 0 && parameter < plugin->getNumParameters()))
        return {};

    return fmt::format ("names parameter {} of \"{}\", which has {}", parameter, uid, plugin->getNumParameters());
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
        picojson::value state;
        instrument.getState (state);
        checkWords (instrument.getUid(), patch, state);

        forEachPluginIn (patch, {}, [this] (auto& plugin, auto&) { ++uses[textOf (plugin, "uid")]; });
        forEachPluginIn (patch, {}, [this] (auto& plugin, auto& key) { checkPlugin (plugin, key); });
    }

    std::vector<std::string> mistakes;

private:
    void checkPlugin (picojson::value const& json, std::string const& key)
    {
        auto const uid = textOf (json, "uid"), type = textOf (json, "path");
        auto* const plugin = instrument.findPlugin (uid);

        if (! uid.empty() && uses[uid] > 1)
            return add (fmt::format ("two plug-ins have the uid \"{}\"", uid));

        if (type.empty())
            return add (fmt::format ("\"{}\" lacks its \"path\"", uid));

        if (plugin == nullptr || plugin->getPath() != type)
        {
            bool const isKnown = ! typeInfo (type).id.empty() || type == "@VtoLayer";
            return add (isKnown ? fmt::format ("\"{}\" ({}) cannot stand in \"{}\"", uid, type, key)
                                : fmt::format ("there is no type \"{}\"", type));
        }

        if (auto const count = getElements (getMember (json, "parameters")).size();
            count > (size_t) plugin->getNumParameters())
            add (fmt::format ("\"{}\" has {} parameters, not {}", uid, plugin->getNumParameters(), count));

        picojson::value state;
        plugin->getState (state);
        checkWords (uid, json, state);
        checkWords (uid, getMember (json, "pluginSettings"), getMember (state, "pluginSettings"));

        for (auto const& link : getElements (getMember (json, "links")))
            checkLink (uid, link);
        for (auto const* name : referenceKeys)
            checkReference (uid, name, textOf (json, name));
        for (auto const* name : sampleKeys)
            checkSample (uid, textOf (json, name));
    }

    /** A word that the plug-in does not know is a mistake where a word that it knows comes near. */
    void checkWords (std::string const& uid, picojson::value const& json, picojson::value const& known)
    {
        if (! json.is<picojson::object>() || ! known.is<picojson::object>())
            return;

        auto words = optionalWords;
        for (auto const& [word, value] : known.get<picojson::object>())
            words.push_back (word);

        for (auto const& [word, value] : json.get<picojson::object>())
        {
            if (word.empty())
                continue;

            auto const asEnd = (char) std::toupper (word[0]) + word.substr (1); // as "settings" in "pluginSettings"
            auto const distance = [&written = word, &asEnd] (std::string const& other)
            { return endsWith (other, asEnd) ? 1 : countDifferences (written, other); };

            auto const nearest = *std::min_element (words.begin(), words.end(),
                                                    [&] (auto& a, auto& b) { return distance (a) < distance (b); });
            auto const differences = distance (nearest);

            if (differences > 0 && differences <= std::max<size_t> (1, word.size() / 3) && countPlugins (value) == 0)
                add (fmt::format ("\"{}\": \"{}\" should probably be \"{}\"", uid, word, nearest));
        }
    }

    void checkLink (std::string const& uid, picojson::value const& link)
    {
        if (getMember (link, "p").is<picojson::null>())
            return add (fmt::format ("\"{}\": a link lacks its \"p\"", uid));

        auto const target = textOf (link, "uid");
        checkReference (uid, "links", target);

        if (auto const problem = describeMissing (Ostrak::getIntegerLiteralOr (link, "p", 0), target, instrument);
            ! problem.empty())
            add (fmt::format ("\"{}\": \"links\" {}", uid, problem));
    }

    void checkReference (std::string const& uid, std::string const& key, std::string const& target)
    {
        if (! target.empty() && instrument.findPlugin (target) == nullptr)
            add (fmt::format ("\"{}\": \"{}\" names \"{}\", which is not there", uid, key, target));
    }

    void checkSample (std::string const& uid, std::string path)
    {
        if (! endsWith (path, ".wav") && ! endsWith (path, ".flac"))
            return; // a wave with a name of its own

        auto const* const expansion = instrument.project.findExpansionForPath (path);
        if (expansion == nullptr || expansion->files == nullptr)
            return;

        bool found = false;
        expansion->files->enumerate ([&] (auto& file) { found |= endsWith ("/" + file, "/" + path); }, "", -1);
        if (! found)
            add (fmt::format ("\"{}\": there is no file \"{}\"", uid, path));
    }

    void add (std::string const& mistake)
    {
        if (std::find (mistakes.begin(), mistakes.end(), mistake) == mistakes.end())
            mistakes.push_back (mistake);
    }

    Instrument& instrument;
    std::map<std::string, int> uses; // of each uid
};
} // namespace

std::vector<std::string> findPatchMistakes (picojson::value const& patch, Instrument& instrument)
{
    Search search (instrument);
    search.checkPatch (patch);
    return search.mistakes;
}

std::vector<std::string> findParameterMistakes (ParametersDefinition const& parameters, Instrument& instrument)
{
    std::vector<std::string> mistakes;

    for (int index = 0; index < parameters.getNumParameters(); ++index)
        for (auto const& mapping : parameters[index].mappings)
            if (auto const problem = describeMissing (mapping.parameter, mapping.target, instrument);
                mapping.link < 0 && ! problem.empty())
                mistakes.push_back (fmt::format ("\"{}\" {}", parameters[index].name, problem));

    return mistakes;
}
} // namespace Vto
