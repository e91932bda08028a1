#include "wrapper/threading/MessageThread.h"

#include <atomic>
#include <cmath>
#include <future>
#include <mutex>

namespace
{
constexpr int patienceWithHostMs = 25;

std::recursive_mutex standInMutex; // held by a thread that stands in for the message thread while that is in the host
std::atomic<unsigned> hostCallUnderWay { 0 }; // its serial number
} // namespace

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

    const auto isPosted = juce::MessageManager::callAsync ([errand] { errand->RunUnlessTaken(); });

    for (int leftMs = timeoutMs; isPosted && leftMs > 0 && ! errand->taken; leftMs -= patienceWithHostMs)
    {
        const auto hostCall = hostCallUnderWay.load();
        done.wait_for (std::chrono::milliseconds (std::min (leftMs, patienceWithHostMs)));

        if (hostCall != 0 && ! errand->taken)
            if (const std::lock_guard lock (standInMutex); hostCall == hostCallUnderWay)
                errand->RunUnlessTaken();
    }

    errand->RunUnlessTaken();
    done.get();
}

void CallIntoHost (const std::function<void()>& call)
{
    static std::atomic<unsigned> numCalls { 0 };

    hostCallUnderWay = ++numCalls;
    call();

    const std::lock_guard lock (standInMutex);
    hostCallUnderWay = 0;
}

void LateCall::Start (int delayMs)
{
    dueTime = juce::Time::getMillisecondCounterHiRes() + delayMs;
    startTimer (delayMs);
}

// After the message thread has been busy, JUCE charges that time to a timer that has only just started.
void LateCall::timerCallback()
{
    if (const auto rest = dueTime - juce::Time::getMillisecondCounterHiRes(); rest > 0)
        return startTimer (int (rest) + 1);

    stopTimer();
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
