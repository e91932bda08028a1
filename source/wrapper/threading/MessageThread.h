// Calls that come later, on the message thread. Which thread that is changes when the host attaches the first editor.
#pragma once

#include <juce_events/juce_events.h>

#include <atomic>
#include <functional>
#include <optional>
#include <utility>

// True on the thread that runs the message loop or holds its lock.
bool IsOnMessageThread();

// Makes its call once, after a delay and never earlier.
class LateCall : private juce::Timer, private juce::AsyncUpdater
{
public:
    explicit LateCall (std::function<void()> late) : call (std::move (late)) {}
    ~LateCall() override { Cancel(); }

    void Start (int delayMs); // any thread but the audio thread
    void Cancel();
    bool IsDue() const { return dueTime != never; }

private:
    static constexpr double never = 0;

    void timerCallback() override { CallWhenDue(); }
    void handleAsyncUpdate() override { CallWhenDue(); }
    void CallWhenDue();

    std::function<void()> call;
    std::atomic<double> dueTime { never };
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
