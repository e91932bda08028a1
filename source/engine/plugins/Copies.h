// What the states of plug-ins need when they are copied: new names, and a limit on how many they become.
#pragma once

#include "engine/framework/Plugin.h"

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

/** Points the links and sources of a copied state at what its plug-ins will be called where their names are taken. They
    keep those names themselves, since those of their clones are made from them. */
void followTakenNames (picojson::value& state, Ostrak::InternalPlugin::UidRegistry const& names);

} // namespace Vto
