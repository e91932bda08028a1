/*
 * Maps a control value from 0 to 1 to a length in beats, and back. addDivision keeps the entries
 * by rising ratio, in divisions per beat, so the longest length comes first; select() takes the
 * entry nearest to the value's position, and rate, duration and label follow from it. The labels
 * belong to the project and are found by exact ratio.
 */
#include "engine/content/TempoDivisions.h"

#include "engine/content/Project.h"

#include <algorithm>
#include <cmath>

namespace Vto
{
namespace
{
constexpr float minutesPerSecond = 0.016666668f;

// The off marker survives any number of trips through a state; a ratio that is no length at all is taken for it.
TempoSyncDivision makeDivision (float ratio)
{
    // isnormal turns away NaN, infinity and ratios so tiny that their inverse could overflow. A
    // ratio of 4 makes a length of 0.25 beats.
    constexpr float off = TempoSyncDivisionsManager::offMarker;
    return ratio != off && ratio > 0 && std::isnormal (ratio) ? TempoSyncDivision { ratio, 1 / ratio }
                                                              : TempoSyncDivision { off, 0 };
}

std::string labelOf (VtoProject const& project, TempoSyncDivision division)
{
    auto const found = project.divisionLabels.find (division.ratio);
    return found != project.divisionLabels.end() ? found->second : std::string();
}
} // namespace

void TempoSyncDivisionsManager::addDivision (float ratio)
{
    entries.push_back (makeDivision (ratio));
    std::sort (entries.begin(), entries.end(), [] (auto a, auto b) { return a.ratio < b.ratio; });
}

void TempoSyncDivisionsManager::getState (picojson::value& out) const
{
    picojson::array ratios;
    for (auto const& entry : entries)
        ratios.emplace_back ((double) entry.ratio);
    out = picojson::value (std::move (ratios));
}

bool TempoSyncDivisionsManager::setState (picojson::value const& in)
{
    if (! in.is<picojson::array>())
        return false;

    entries.clear();
    // The order of the list is kept without sorting, and an element that is no number holds its
    // place as off.
    for (auto const& ratio : Ostrak::getElements (in))
        entries.push_back (makeDivision (Ostrak::isReal (ratio) ? Ostrak::toFloat (ratio) : offMarker));
    return true;
}

TempoSyncDivision TempoSyncDivisionsManager::select (VtoProject const& project, float v) const
{
    if (entries.empty())
        return {};

    // Unflipped, a v of 0 picks the last entry, the shortest length. With the 26 built-in ones,
    // 0.5 gives 25 * 0.5 = 12.5, which lrint rounds to the even 12 by default: "1 1/4".
    float const position = project.flipTempoSyncTimes ? v : 1 - v;
    return entries[position > 0 ? (size_t) std::lrint ((float) (entries.size() - 1) * std::min (position, 1.0f)) : 0];
}

float TempoSyncDivisionsManager::getRateHz (VtoProject const& project, float tempo, float v) const
{
    return tempo * minutesPerSecond * select (project, v).ratio;
}

// At 120 beats a minute, 0.25 beats last 0.25 * 60 / 120 = 0.125 seconds, and off lasts 0.
// select() applies the flip for times on top of the one for delays, so the two together cancel
// out.
float TempoSyncDivisionsManager::getDurationSeconds (VtoProject const& project, float inverseTempo, float v) const
{
    return select (project, project.flipTempoSyncDelays ? 1 - v : v).beats * 60 * inverseTempo;
}

std::string TempoSyncDivisionsManager::getLabel (VtoProject const& project, float v) const
{
    return labelOf (project, select (project, v));
}

float TempoSyncDivisionsManager::getValueForLabel (VtoProject const& project, std::string const& label) const
{
    for (size_t i = 0; i < entries.size(); ++i)
    {
        if (labelOf (project, entries[i]) != label)
            continue;

        // Undoes select(), flip included. The first entry is set apart because a table of one
        // would divide by zero.
        float const position = i == 0 ? 0.0f : (float) i / (float) (entries.size() - 1);
        return project.flipTempoSyncTimes ? position : 1 - position;
    }

    return 0;
}
} // namespace Vto
