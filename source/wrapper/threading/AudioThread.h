#pragma once

#include "wrapper/threading/ThreadQueues.h"

#include <thread>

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
        explicit ScopedBlock (AudioThread& owner) : gate (owner) { owner.NoteBlock(); }

    private:
        const ScopedGate gate;
    };

    // False once the host has paused for longer than it does between two blocks.
    bool ExpectsBlocks() const { return GetPatienceMs() > 0; }

private:
    static double GetNowMs() { return juce::Time::getMillisecondCounterHiRes(); }
    void NoteBlock();
    double GetPatienceMs() const;
    void StandIn();

    ThreadQueues& queues;
    OutboundQueue outbound { "Audio Processing", 10240 };
    std::atomic<double> lastBlockMs { 0 }, usualPauseMs { 0 };
    std::atomic<bool> gateTaken { false };
    juce::WaitableEvent ending;
    std::thread standIn;
};
