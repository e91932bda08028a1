#pragma once

#include "wrapper/threading/Tracking.h"

#include <list>

/** Watches the lifetime of any number of objects. */
class MultiTracker
{
public:
    MultiTracker() = default;
    MultiTracker (const MultiTracker&) = delete;
    MultiTracker& operator= (const MultiTracker&) = delete;
    virtual ~MultiTracker() = default;

protected:
    /** Watches an object once, however often it is handed in. */
    void StartTracking (Trackable* object)
    {
        StopTracking (object);
        connections.emplace_back (*this, object);
    }

    void StopTracking (Trackable* object)
    {
        connections.remove_if ([object] (const Connection& connection) { return connection.watched == object; });
    }

    bool IsTrackingAny() const { return ! connections.empty(); }

    /** The object is no longer watched when this is called. */
    virtual void OnTrackableDestroyed (Trackable*) {}

private:
    struct Connection : Tracker
    {
        Connection (MultiTracker& tracker, Trackable* object) : Tracker (object), owner (tracker), watched (object) {}

        void OnTrackedDestroyed() override
        {
            auto& tracker = owner;
            auto* const gone = watched;
            tracker.StopTracking (gone); // deletes this connection
            tracker.OnTrackableDestroyed (gone);
        }

        MultiTracker& owner;
        Trackable* const watched;
    };

    std::list<Connection> connections;
};
