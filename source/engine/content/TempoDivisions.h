// The note lengths that a tempo-synced parameter steps through.

#pragma once

#include "engine/framework/Json.h"

#include <string>
#include <vector>

namespace Vto
{
class VtoProject;

struct TempoSyncDivision
{
    float ratio = 1; // divisions per beat
    float beats = 1; // its length, 0 for the off marker
};

/** A value of 0 selects the shortest division and 1 the longest, unless the project flips them. Any thread. */
class TempoSyncDivisionsManager
{
public:
    static constexpr float offMarker = 1e14f; // the ratio of "OFF"

    std::vector<TempoSyncDivision> entries;

    void addDivision (float ratio); // keeps the list sorted
    void getState (picojson::value& out) const;
    bool setState (picojson::value const& in);
    TempoSyncDivision select (VtoProject const& project, float v) const; // one beat when the list is empty
    float getRateHz (VtoProject const& project, float tempo, float v) const;
    float getDurationSeconds (VtoProject const& project, float inverseTempo, float v) const;
    std::string getLabel (VtoProject const& project, float v) const;
    float getValueForLabel (VtoProject const& project, std::string const& label) const;
};
} // namespace Vto
