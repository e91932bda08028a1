#include "wrapper/threading/AudioThread.h"

namespace
{
constexpr double standInPeriodMs = 20;

// A host that plays nothing may restore an older state before its next block, so it has to hear of an edit soon. Blocks
// of 8192 frames come every 186 ms; the edits of a host that pauses for longer only arrive a little earlier.
constexpr double longestPauseMs = 240;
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

double AudioThread::GetPatienceMs() const { return lastBlockMs + longestPauseMs - GetNowMs(); }

void AudioThread::StandIn()
{
    juce::Thread::setCurrentThreadName ("Audio Processing (Offline)");

    while (! ending.wait (int (std::max (standInPeriodMs, GetPatienceMs()))))
        if (! ExpectsBlocks())
            const ScopedGate runsTheQueues (*this);
}
