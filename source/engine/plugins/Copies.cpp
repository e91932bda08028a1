#include "engine/plugins/Copies.h"

#include "engine/framework/Serializable.h"

#include <algorithm>
#include <set>

namespace Vto
{
namespace
{
using Ostrak::getMember;
using Ostrak::getMemberOr;

/** Under which a state names a plug-in that it works with. */
std::vector<std::string> const sourceKeys { "sidechainUid", "sourcePlugin", "qmodSourcePlugin", "layerGroupSource",
                                            "bus" };

/** A link's target has no "path" beside its uid. */
bool isPlugin (picojson::value const& state)
{
    return getMember (state, "uid").is<std::string>() && state.contains ("path");
}

template <class F>
void forEachChild (picojson::value const& state, F call)
{
    for (auto const& element : Ostrak::getElements (state))
        call (element);

    if (state.is<picojson::object>())
        for (auto const& member : state.get<picojson::object>())
            call (member.second);
}

void collectPluginUids (picojson::value const& state, std::set<std::string>& uids)
{
    if (isPlugin (state))
        uids.insert (state.get ("uid").get<std::string>());

    forEachChild (state, [&] (picojson::value const& child) { collectPluginUids (child, uids); });
}

/** Calls with every text by which a state names another plug-in. */
void forEachReference (picojson::value& state, std::function<void (std::string&)> const& call)
{
    if (state.is<picojson::array>())
        for (auto& element : state.get<picojson::array>())
            forEachReference (element, call);

    if (! state.is<picojson::object>())
        return;

    bool const isOwner = isPlugin (state);

    for (auto& [key, member] : state.get<picojson::object>())
    {
        bool const names = key == "mainEnv" || (key == "uid" && ! isOwner)
                           || std::find (sourceKeys.begin(), sourceKeys.end(), key) != sourceKeys.end();

        if (! member.is<std::string>())
            forEachReference (member, call);
        else if (names)
            call (member.get<std::string>());
    }
}
} // namespace

int64_t numClonesOf (picojson::value const& element)
{
    auto const layerClones = getMemberOr<int64_t> (element, "numClones", 0); // as a layer saves it
    return std::max<int64_t> (getMemberOr (element, "numClone", layerClones), 0);
}

double countPlugins (picojson::value const& state)
{
    double count = isPlugin (state) ? 1 : 0;
    forEachChild (state, [&] (picojson::value const& child) { count += countPlugins (child); });

    if (! isPlugin (state))
        return count;

    // An animator's steps and a modulator's links are small, but there may be any number, and every clone has them all.
    constexpr double partsPerPlugin = 32;

    for (auto const* key : { "steps", "links" })
        for (auto const& part : Ostrak::getElements (getMember (state, key)))
            count += part.is<picojson::object>() ? 1 / partsPerPlugin : 0;

    // A layer's setting makes its clones only after the next save, and that must load, too.
    auto const clones = std::max (numClonesOf (state), numClonesOf (getMember (state, "pluginSettings")));
    return count * (1 + (double) clones);
}

void renameCopies (picojson::value& state, std::vector<std::string> const& keys,
                   std::function<void (std::string&)> const& rename)
{
    std::set<std::string> copied;
    collectPluginUids (state, copied);

    // The steps of an animator have no states of their own, and are named after it.
    auto const renameWithOwner = [&] (std::string& name)
    {
        auto owner = name.substr (0, name.rfind ("-step"));

        if (copied.count (name) != 0 || copied.count (owner) == 0)
            return rename (name);

        auto const step = name.substr (owner.size());
        rename (owner);
        name = owner + step;
    };

    auto const renameWhenCopied = [&] (std::string& name)
    {
        if (copied.count (name) != 0)
            rename (name);
    };

    using Ostrak::Serializable;
    Serializable::updateValueForKeys (state, keys, renameWithOwner);
    Serializable::updateValueForKeys (state, sourceKeys, renameWhenCopied);
}

void followTakenNames (picojson::value& state, Ostrak::InternalPlugin::UidRegistry const& names)
{
    std::set<std::string> copied;
    collectPluginUids (state, copied);

    auto const follow = [&] (std::string& name)
    {
        auto owner = copied.count (name) != 0 ? name : name.substr (0, name.rfind ("-step"));
        auto const step = name.substr (owner.size());

        if (copied.count (owner) == 0)
            return;

        while (names.find (owner) != nullptr)
            owner = names.rename (owner);

        name = owner + step;
    };

    forEachReference (state, follow);
}

} // namespace Vto
