#pragma once

#include "engine/framework/Descriptions.h"

namespace Vto
{
/** Why an instrument of this product would refuse the full patch; empty when it would not. */
std::string checkFullPatch (picojson::value const& patch, Ostrak::PluginDescription const& description);
} // namespace Vto
