#include "engine/shell/PatchMistakes.h"

#include "engine/plugins/PluginFactory.h"

#include <fmt/format.h>

#include <algorithm>

namespace Vto
{
namespace
{
using Ostrak::getElements;
using Ostrak::getMember;
using Ostrak::getMemberOr;

constexpr char const* referenceKeys[] { "bus",          "layerGroupSource", "mainEnv",     "qmodSourcePlugin",
                                        "sidechainUid", "sourcePlugin",     "targetPlugin" };
constexpr char const* sampleKeys[] { "sample", "impulse1", "impulse2" };

std::string textOf (picojson::value const& json, std::string const& key)
{
    return getMemberOr<std::string> (json, key, {});
}

bool endsWith (std::string const& text, std::string const& end)
{
    return text.size() >= end.size() && text.compare (text.size() - end.size(), end.size(), end) == 0;
}

class Search
{
public:
    explicit Search (Instrument const& instrument) : instrument (instrument) {}

    /** The key is the one under which the JSON stands. */
    void visit (picojson::value const& json, std::string const& key)
    {
        if (getMember (json, "path").is<std::string>())
            checkPlugin (json, key);

        for (auto const& element : getElements (json))
            visit (element, key);

        if (json.is<picojson::object>())
            for (auto const& [name, member] : json.get<picojson::object>())
                visit (member, name);
    }

    std::vector<std::string> mistakes;

private:
    void checkPlugin (picojson::value const& json, std::string const& key)
    {
        auto const uid = textOf (json, "uid"), type = textOf (json, "path");
        auto* const plugin = instrument.findPlugin (uid);

        if (plugin == nullptr || plugin->getPath() != type)
        {
            bool const isKnown = ! typeInfo (type).id.empty() || type == "@VtoLayer";
            return add (isKnown ? fmt::format ("\"{}\" ({}) cannot stand in \"{}\"", uid, type, key)
                                : fmt::format ("there is no type \"{}\"", type));
        }

        if (auto const count = getElements (getMember (json, "parameters")).size();
            count > (size_t) plugin->getNumParameters())
            add (fmt::format ("\"{}\" has {} parameters, not {}", uid, plugin->getNumParameters(), count));

        for (auto const& link : getElements (getMember (json, "links")))
            checkReference (uid, "links", textOf (link, "uid"));
        for (auto const* name : referenceKeys)
            checkReference (uid, name, textOf (json, name));
        for (auto const* name : sampleKeys)
            checkSample (uid, textOf (json, name));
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

    Instrument const& instrument;
};
} // namespace

std::vector<std::string> findPatchMistakes (picojson::value const& patch, Instrument const& instrument)
{
    Search search (instrument);
    for (auto const& [key, member] : patch.is<picojson::object>() ? patch.get<picojson::object>() : picojson::object())
        search.visit (member, key);
    return search.mistakes;
}
} // namespace Vto
