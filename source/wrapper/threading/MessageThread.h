// Getting work onto the message thread. Which thread that is changes when the host attaches the first editor.
#pragma once

#include <juce_events/juce_events.h>

#include <functional>
#include <optional>
#include <utility>

// True on the thread that runs the message loop or holds its lock.
bool IsOnMessageThread();

// Runs the call exactly once and returns when it has run. A message thread that does not take it in time is most
// likely waiting for this very caller; the call then runs here. Never for the audio thread.
void CallOnMessageThread (std::function<void()> call, int timeoutMs = 2000);

// For a call from the message thread into the host, which may wait there for a lock that a caller of the function
// above holds. Such a caller then runs its call after a moment, and the message thread stays here until it is done.
void CallIntoHost (const std::function<void()>& call);

// Makes its call once, after a delay and never earlier.
class LateCall : private juce::Timer
{
public:
    explicit LateCall (std::function<void()> late) : call (std::move (late)) {}
    ~LateCall() override { stopTimer(); }

    void Start (int delayMs);
    void Cancel() { stopTimer(); }
    bool IsDue() const { return isTimerRunning(); }

private:
    void timerCallback() override;

    std::function<void()> call;
    double dueTime = 0;
};

// Keeps calls a least time apart. Of those that come too early the latest runs when the time is up.
class ThrottledCall : private juce::Timer
{
public:
    ~ThrottledCall() override { stopTimer(); }

    void Enqueue (std::function<void()> call, double delaySeconds);

private:
    void timerCallback() override;

    std::function<void()> waiting;
    std::optional<double> lastRunMs;
};
