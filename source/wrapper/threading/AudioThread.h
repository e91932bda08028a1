#pragma once

#include "wrapper/threading/ThreadQueues.h"

#include <thread>

// Notices that something which should happen regularly has stopped happening.
class Watchdog
{
public:
    void Beat() { checksSinceBeat = 0; }
    void Check() { ++checksSinceBeat; }

    // The first check may come right behind a beat.
    bool IsRunning() const { return checksSinceBeat < 2; }

private:
    std::atomic<int> checksSinceBeat { 0 };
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

    // A host says ahead whether it will process. One that does not may restore an older state before its next block, so
    // it has to hear of an edit at once.
    void ExpectBlocks (bool expected);

private:
    bool IsStalled() const { return ! blocksAreExpected || ! processWatchdog.IsRunning(); }
    void Watch();
    void StandIn();

    ThreadQueues& queues;
    OutboundQueue outbound { "Audio Processing", 10240 };
    Watchdog processWatchdog;
    std::atomic<bool> blocksAreExpected { false };
    std::atomic<bool> gateTaken { false };
    std::atomic<bool> ending { false };
    juce::WaitableEvent wakeWatcher, wakeStandIn;
    std::thread watcher, standIn;
};
