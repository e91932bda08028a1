/*
 * Each conversion takes v either as a tempo division or through the given law. The values go by
 * the plug-in's tempoSyncOn, the texts by the parameter itself.
 */
#include "engine/plugins/Tempo.h"

namespace Vto
{

float hzAt (VtoPlugin& plugin, float v, PowerLaw hz)
{
    return plugin.tempoSyncOn ? plugin.getTempoSyncedHz (v) : hz.at (v);
}

float secondsAt (VtoPlugin& plugin, float v, PowerLaw ms)
{
    return plugin.tempoSyncOn ? plugin.getTempoSyncedSeconds (v) : ms.at (v) * 0.001f;
}

bool showsTempoDivisions (VtoPlugin& plugin) { return plugin.getParameter (VtoPlugin::tempoSync) > 0.5f; }

std::string hzText (VtoPlugin& plugin, float v, PowerLaw hz, float factor)
{
    return showsTempoDivisions (plugin) ? plugin.getTempoDivisionText (v)
                                        : Ostrak::formatTwoDecimals (factor * hz.at (v)) + " Hz";
}

std::string secondsText (VtoPlugin& plugin, float v, PowerLaw ms)
{
    if (! showsTempoDivisions (plugin))
        return Ostrak::formatTime (ms.at (v) * 0.001f);

    // With the flip on, v = 0.2 shows the division of 0.8; the free time above is not flipped.
    return plugin.getTempoDivisionText (plugin.project().flipTempoSyncDelays ? 1 - v : v);
}

} // namespace Vto
