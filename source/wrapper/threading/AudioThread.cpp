#include "wrapper/threading/AudioThread.h"

namespace
{
constexpr double standInPeriodMs = 20;

// A host that plays nothing may restore an older state before its next block, so it has to hear of an edit soon. One
// that plays pauses as it did before, for 740 ms where it renders 32768 frames ahead, and may be late by this.
constexpr double longestDelayMs = 240;
constexpr double longestPauseMs = 1000; // a longer one was a stop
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

    standIn = std::thread ([this] { StandIn(); });
}

AudioThread::~AudioThread()
{
    ending.signal();
    standIn.join();
}

void AudioThread::NoteBlock()
{
    const auto now = GetNowMs();
    const auto pause = now - lastBlockMs.exchange (now);

    // Between two pauses there may be many blocks at once, so one is remembered for as long as it took.
    usualPauseMs = pause < longestPauseMs ? std::max (pause, usualPauseMs - pause) : 0;
}

double AudioThread::GetPatienceMs() const { return lastBlockMs + usualPauseMs + longestDelayMs - GetNowMs(); }

void AudioThread::StandIn()
{
    juce::Thread::setCurrentThreadName ("Audio Processing (Offline)");

    while (! ending.wait (int (std::max (standInPeriodMs, GetPatienceMs()))))
        if (! ExpectsBlocks())
            const ScopedGate runsTheQueues (*this);
}
