#pragma once

#include "wrapper/threading/ThreadQueues.h"

#include <thread>

// Notices that something which should happen regularly has stopped happening.
class Watchdog
{
public:
    explicit Watchdog (juce::String name, juce::int64 nowMs = GetNowMs());

    static juce::int64 GetNowMs();

    void Beat() { beaten.store (true, std::memory_order_relaxed); }
    void Check (juce::int64 nowMs);

    // As of the last check: it was beaten since the check before, or is too young to tell.
    bool IsRunning() const { return running; }

    const juce::String name;

private:
    const juce::int64 birthMs;
    std::atomic<bool> beaten { false };
    std::atomic<bool> running { true };
};

// Runs the audio-side queues: at the start of each block, or on a thread of its own while the host does not process.
class AudioThread
{
public:
    explicit AudioThread (ThreadQueues&);
    ~AudioThread();

private:
    // The right to run the audio-side queues and to post into the outbound queue. It is tried, never waited for.
    class ScopedGate
    {
    public:
        explicit ScopedGate (AudioThread&);
        ~ScopedGate();

    private:
        AudioThread& owner;
        const bool held;
        const PerThreadQueues::ScopedThread binding;
    };

public:
    // Lives for one audio block.
    class ScopedBlock
    {
    public:
        explicit ScopedBlock (AudioThread& owner) : gate (owner) { owner.processWatchdog.Beat(); }

    private:
        const ScopedGate gate;
    };

    // The time is that of Watchdog::GetNowMs.
    void CheckWatchdogs (juce::int64 nowMs);

private:
    void Watch();
    void StandIn();

    ThreadQueues& queues;
    OutboundQueue outbound { "Audio Processing", 10240 };
    Watchdog processWatchdog { "Process" };
    std::atomic<bool> gateTaken { false };
    std::atomic<bool> ending { false };
    juce::WaitableEvent wakeWatcher, wakeStandIn;
    std::thread watcher, standIn;
};
