/*
 * Queues the repaints of components, one entry for each, and passes them on when a timer fires.
 * Flush has the window paint what is pending, so that areas far apart are not merged into a large
 * one.
 */
#include "ui/widgets/RepaintManager.h"

namespace
{
constexpr int periodMs = 50;

// A window may merge its dirty areas into one. Beyond this size that would paint much that has not changed.
constexpr int largestBatch = 150;
} // namespace

void RepaintManager::RequestRepaint (juce::Component& component, juce::Rectangle<int> area)
{
    if (! enabled)
        return component.repaint (area);

    const auto isSame = [&] (const Request& request) { return request.component == &component; };
    if (const auto queued = std::find_if (queue.begin(), queue.end(), isSame); queued != queue.end())
        queued->area = queued->area.getUnion (area);
    else
        queue.push_back ({ &component, area });

    if (! isTimerRunning())
        startTimer (periodMs);
}

void RepaintManager::timerCallback()
{
    stopTimer();
    Flush();

    juce::Rectangle<int> dirty;
    // The queue is emptied first, so a request made during the loop goes into a new one and starts
    // the timer again.
    for (const auto& [component, area] : std::exchange (queue, {}))
    {
        // The component was deleted while its request waited.
        if (component == nullptr)
            continue;

        dirty = dirty.getUnion (getLocalArea (component, area));
        if (dirty.getWidth() > largestBatch || dirty.getHeight() > largestBatch)
            Flush();
        component->repaint (area);
    }
    Flush();
}

void RepaintManager::Flush()
{
    if (auto* peer = getPeer())
        peer->performAnyPendingRepaintsNow();
}
