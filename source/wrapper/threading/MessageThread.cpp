#include "wrapper/threading/MessageThread.h"

#include <cmath>

bool IsOnMessageThread() { return juce::MessageManager::existsAndIsLockedByCurrentThread(); }

// Not with the timer itself, which only the message thread may start.
void LateCall::Start (int delayMs)
{
    dueTime = juce::Time::getMillisecondCounterHiRes() + delayMs;
    triggerAsyncUpdate();
}

void LateCall::Cancel()
{
    dueTime = never;
    cancelPendingUpdate();
    stopTimer();
}

// After the message thread has been busy, JUCE charges that time to a timer that has only just started.
void LateCall::CallWhenDue()
{
    if (! IsDue())
        return;

    if (const auto rest = dueTime - juce::Time::getMillisecondCounterHiRes(); rest > 0)
        return startTimer (int (rest) + 1);

    Cancel();
    call();
}

void ThrottledCall::Enqueue (std::function<void()> call, double delaySeconds)
{
    waiting = std::move (call);
    const auto remainingMs =
        lastRunMs ? *lastRunMs + 1000.0 * delaySeconds - juce::Time::getMillisecondCounterHiRes() : 0.0;

    if (remainingMs > 0.0)
        startTimer (static_cast<int> (std::ceil (remainingMs)));
    else
        timerCallback();
}

void ThrottledCall::timerCallback()
{
    stopTimer();
    lastRunMs = juce::Time::getMillisecondCounterHiRes();

    if (const auto call = std::exchange (waiting, nullptr))
        call();
}
