#include "engine/plugins/Rack.h"

#include "engine/plugins/Copies.h"

#include <numeric>

namespace Vto
{
namespace
{
std::string cloneSuffix (int64_t cloneIndex) { return "[" + std::to_string (cloneIndex + 1) + "]"; }

/** Turns the state of the clone before (or of the original) into that of the next. */
void advanceClone (picojson::value& state, int64_t cloneIndex)
{
    auto const oldSuffix = cloneSuffix (cloneIndex - 1), newSuffix = cloneSuffix (cloneIndex);

    auto const renumber = [&] (std::string& name)
    {
        if (auto const position = name.find (oldSuffix); position != std::string::npos)
            name.replace (position, oldSuffix.size(), newSuffix);
        else
            name += newSuffix;
    };

    renameCopies (state, { "uid", "mainEnv", "self", "instanceName" }, renumber);
    Ostrak::makeObject (state)["cloneIndex_"] = picojson::value (cloneIndex);
}
} // namespace

void forEachMemberState (picojson::array const& elements, std::function<void (picojson::value const&)> const& call)
{
    // A patch beyond the limit never gets here, but the program of a layer or a group may: it loses its clones.
    auto const add = [] (double sum, picojson::value const& element) { return sum + countPlugins (element); };
    bool const hasRoom = std::accumulate (elements.begin(), elements.end(), 0.0, add) <= mostPluginsInPatch;

    for (auto const& element : elements)
    {
        if (Ostrak::getMember (element, "path").is<picojson::null>())
            continue;

        call (element);

        auto const numClones = hasRoom ? numClonesOf (element) : 0;
        auto const& uid = Ostrak::getMember (element, "uid");

        if (numClones < 1 || ! uid.is<std::string>())
            continue;

        auto clone = element;
        Ostrak::makeObject (clone)["clonedFrom_"] = uid;
        Ostrak::makeObject (clone)["editorCollapsed"] = picojson::value (true);

        for (int64_t index = 1; index <= numClones; ++index)
        {
            advanceClone (clone, index);
            call (clone);
        }
    }
}

} // namespace Vto
