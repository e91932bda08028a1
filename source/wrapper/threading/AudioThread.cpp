#include "wrapper/threading/AudioThread.h"

namespace
{
constexpr int checkPeriodMs = 1000; // longer than any block, and than the pauses of a host that renders ahead
constexpr int standInPeriodMs = 20;
constexpr int untilWoken = -1;
} // namespace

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

void AudioThread::ExpectBlocks (bool expected)
{
    processWatchdog.Beat(); // the first block may take its time
    blocksAreExpected = expected;
    wakeStandIn.signal();
}

void AudioThread::Watch()
{
    juce::Thread::setCurrentThreadName ("AudioWatchdog");

    while (! wakeWatcher.wait (checkPeriodMs))
    {
        processWatchdog.Check();

        if (IsStalled())
            wakeStandIn.signal();
    }
}

void AudioThread::StandIn()
{
    juce::Thread::setCurrentThreadName ("Audio Processing (Offline)");

    while (! ending)
    {
        const auto stalled = IsStalled();

        if (stalled)
            const ScopedGate runsTheQueues (*this);

        wakeStandIn.wait (stalled ? standInPeriodMs : untilWoken);
    }
}
