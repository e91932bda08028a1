/*
 * Keeps the trackers of an object in a list that starts in the object itself, and empties it when
 * the object dies.
 */
#include "wrapper/threading/Tracking.h"

Trackable::~Trackable()
{
    while (auto* tracker = firstTracker)
    {
        // Unlinking first moves the head on, so the callback may destroy the tracker or others in
        // the list.
        tracker->Track (nullptr);
        tracker->OnTrackedDestroyed();
    }
}

void Tracker::Track (Trackable* watched)
{
    if (trackedObject != nullptr)
    {
        (previousTracker != nullptr ? previousTracker->nextTracker : trackedObject->firstTracker) = nextTracker;

        if (nextTracker != nullptr)
            nextTracker->previousTracker = previousTracker;
    }

    trackedObject = watched;
    previousTracker = nullptr;
    nextTracker = watched != nullptr ? std::exchange (watched->firstTracker, this) : nullptr;

    if (nextTracker != nullptr)
        nextTracker->previousTracker = this;
}
