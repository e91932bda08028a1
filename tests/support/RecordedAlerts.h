#pragma once

#include "engine/framework/Alerts.h"

#include <string>
#include <vector>

/** The engine's alerts as "title: message", instead of boxes, for as long as this object lives. */
struct RecordedAlerts
{
    RecordedAlerts()
    {
        Ostrak::setAlertHandler (
            [this] (std::string const& title, std::string const& message, int, bool)
            {
                shown.push_back (title + ": " + message);
                return true;
            });
    }

    RecordedAlerts (RecordedAlerts const&) = delete;
    ~RecordedAlerts() { Ostrak::setAlertHandler ({}); }

    std::vector<std::string> shown;
};
