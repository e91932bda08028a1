#include "wrapper/threading/AudioThread.h"

#include <chrono>

namespace
{
constexpr int graceMs = 4000; // hosts take their time between creating a plug-in and its first block
constexpr int checkPeriodMs = 1000;
constexpr int standInPeriodMs = 20;
constexpr int untilWoken = -1;
} // namespace

Watchdog::Watchdog (juce::String watchdogName, juce::int64 nowMs) : name (std::move (watchdogName)), birthMs (nowMs) {}

juce::int64 Watchdog::GetNowMs()
{
    using namespace std::chrono;
    return duration_cast<milliseconds> (steady_clock::now().time_since_epoch()).count();
}

void Watchdog::Check (juce::int64 nowMs) { running = beaten.exchange (false) || nowMs - birthMs < graceMs; }

AudioThread::ScopedGate::ScopedGate (AudioThread& audioThread)
    : owner (audioThread), held (! owner.gateTaken.exchange (true)),
      binding (held ? PerThreadQueues::ScopedThread (owner.queues, owner.outbound)
                    : PerThreadQueues::ScopedThread (owner.queues))
{
    if (held)
        owner.queues.RunAudioQueues();
}

AudioThread::ScopedGate::~ScopedGate()
{
    if (held)
        owner.gateTaken.store (false, std::memory_order_release);
}

AudioThread::AudioThread (ThreadQueues& queuesToRun) : queues (queuesToRun)
{
    {
        // The first binding registers the queue, which the first block is spared this way.
        const PerThreadQueues::ScopedThread firstBinding (queues, outbound);
    }

    watcher = std::thread ([this] { Watch(); });
    standIn = std::thread ([this] { StandIn(); });
}

AudioThread::~AudioThread()
{
    ending = true;
    wakeWatcher.signal();
    wakeStandIn.signal();
    watcher.join();
    standIn.join();
}

void AudioThread::CheckWatchdogs (juce::int64 nowMs)
{
    processWatchdog.Check (nowMs);

    if (! processWatchdog.IsRunning())
        wakeStandIn.signal();
}

void AudioThread::Watch()
{
    juce::Thread::setCurrentThreadName ("AudioWatchdog");

    while (! wakeWatcher.wait (checkPeriodMs))
        CheckWatchdogs (Watchdog::GetNowMs());
}

void AudioThread::StandIn()
{
    juce::Thread::setCurrentThreadName ("Audio Processing (Offline)");

    while (! ending)
    {
        const auto stalled = ! processWatchdog.IsRunning();

        if (stalled)
            const ScopedGate runsTheQueues (*this);

        wakeStandIn.wait (stalled ? standInPeriodMs : untilWoken);
    }
}
