// Rates and times that follow the host's tempo while "Tempo sync" is on, and a law of their own otherwise.
#pragma once

#include "engine/plugins/Plugin.h"

namespace Vto
{

/** Rendering thread. */
float hzAt (VtoPlugin& plugin, float v, PowerLaw hz);
float secondsAt (VtoPlugin& plugin, float v, PowerLaw ms);

/** Whether "Tempo sync" is on, for texts: the voices follow it only from the next control tick. */
bool showsTempoDivisions (VtoPlugin& plugin);

/** The factor scales the free rate only; a division keeps its label. */
std::string hzText (VtoPlugin& plugin, float v, PowerLaw hz, float factor = 1);
std::string secondsText (VtoPlugin& plugin, float v, PowerLaw ms);

} // namespace Vto
