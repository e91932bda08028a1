#include "wrapper/threading/MessageThread.h"

#include <atomic>
#include <cmath>
#include <future>

bool IsOnMessageThread() { return juce::MessageManager::existsAndIsLockedByCurrentThread(); }

void CallOnMessageThread (std::function<void()> call, int timeoutMs)
{
    if (IsOnMessageThread() || juce::MessageManager::getInstanceWithoutCreating() == nullptr)
        return call();

    struct Errand
    {
        void RunUnlessTaken()
        {
            if (! taken.exchange (true))
                task();
        }

        std::packaged_task<void()> task;
        std::atomic<bool> taken { false };
    };

    // The message may outlive this function, so it gets only a reference: what the call captured dies here.
    const auto errand = std::make_shared<Errand>();
    errand->task = std::packaged_task<void()> (std::ref (call));
    auto done = errand->task.get_future();

    if (juce::MessageManager::callAsync ([errand] { errand->RunUnlessTaken(); }))
        done.wait_for (std::chrono::milliseconds (timeoutMs));

    errand->RunUnlessTaken();
    done.get();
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
