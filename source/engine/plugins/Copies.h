// What the states of plug-ins need when they are copied: new names, and a limit on how many they become.
#pragma once

#include "engine/framework/Json.h"

#include <functional>
#include <vector>

namespace Vto
{

/** Each plug-in may bring hundreds of voices, and clones inside clones multiply. */
constexpr int mostPluginsInPatch = 2048;

/** How many copies follow this element of a rack. */
int64_t numClonesOf (picojson::value const& element);

/** The plug-ins that this state stands for at any depth, clones included. A double, so that no product overflows. */
double countPlugins (picojson::value const& state);

/** Renames the texts under these keys at any depth. A send, a side chain or a source moves with the copy only when its
    other end is copied, too. */
void renameCopies (picojson::value& state, std::vector<std::string> const& keys,
                   std::function<void (std::string&)> const& rename);

} // namespace Vto
