// The queues of one plug-in instance. Work crosses between the audio thread and the message thread only as their items.
#pragma once

#include "wrapper/threading/QueueItem.h"

#include <juce_events/juce_events.h>

#include <atomic>
#include <cstdint>
#include <memory>
#include <vector>

class PerThreadQueues;
class ThreadEnqueuer;

namespace Detail
{
class ItemRing;
}

// Names the ThreadEnqueuer that posted an item; 0 is nobody.
using OwnerTag = std::uintptr_t;

class Enqueuer
{
public:
    virtual ~Enqueuer() = default;

    // False when the queue is full or stopped; the item is lost then.
    virtual bool Enqueue (ThreadEnqueuer* owner, QueueItem call) = 0;
};

// Any thread posts, and none waits for another.
class LockingQueue : public Enqueuer
{
public:
    LockingQueue (const char* name, int capacity);
    ~LockingQueue() override;

    bool Enqueue (ThreadEnqueuer* owner, QueueItem call) override;

    const char* const name;

private:
    friend class PerThreadQueues;
    friend class ThreadQueues;

    const std::unique_ptr<Detail::ItemRing> ring;
};

// One thread at a time posts, the message thread reads. It ends before the queues it was bound to.
class OutboundQueue : public Enqueuer
{
public:
    OutboundQueue (const char* name, int capacity);
    ~OutboundQueue() override;

    bool Enqueue (ThreadEnqueuer* owner, QueueItem call) override;

    const char* const name;

private:
    friend class PerThreadQueues;

    const std::shared_ptr<Detail::ItemRing> ring; // shared with the reader, who empties it after this queue is gone
    PerThreadQueues* reader = nullptr;
};

// The queues that the message thread reads.
class PerThreadQueues
{
public:
    // Runs what waits now. What is posted during a queue's turn waits for the next call.
    void RunQueues();

    // The outbound queue that is bound to the calling thread, else the default queue.
    Enqueuer& GetMessageThreadEnqueuer();

    // Runs what waits and refuses all later posts.
    void Stop();

    // Marks the calling thread as one that renders, and binds its outbound queue, for one block: hosts process one
    // instance on changing threads and several instances on one thread.
    class ScopedThread
    {
    public:
        ScopedThread (PerThreadQueues&, OutboundQueue&);
        explicit ScopedThread (PerThreadQueues&); // posts go to the default queue
        ~ScopedThread();

    private:
        friend class PerThreadQueues;

        PerThreadQueues& queues;
        OutboundQueue* queue = nullptr;
        const ScopedThread* const outer;

        JUCE_DECLARE_NON_COPYABLE (ScopedThread)
    };

protected:
    int CancelMessageThreadItems (OwnerTag);

private:
    friend class OutboundQueue;
    friend class QueueRunner;

    struct DefaultQueue : LockingQueue
    {
        using LockingQueue::LockingQueue;
        bool Enqueue (ThreadEnqueuer* owner, QueueItem call) override;

        std::atomic<juce::AsyncUpdater*> runner { nullptr };
    };

    void Register (OutboundQueue&);
    void Deregister (OutboundQueue&);

    LockingQueue registrations { "Thread registration queue", 512 };
    LockingQueue deregistrations { "Thread deregistration queue", 512 };
    DefaultQueue defaultQueue { "Default locking queue", 10240 };
    std::vector<std::shared_ptr<Detail::ItemRing>> outboundRings;
    int runDepth = 0;
};

class ThreadQueues : public PerThreadQueues
{
public:
    // Its items capture numbers and raw pointers only, so that the audio thread frees nothing.
    Enqueuer& GetAudioEnqueuer() { return audioQueue; }

    // Never waits: what lies behind an item that is only half posted is left for the next block, and the answer is
    // false.
    bool RunAudioQueues();

    // Any other thread takes the audio thread's turn, in the middle of a block or while the host processes none.
    void DeliverAudioItems();

    // Runs what waits on the calling thread and refuses all later posts.
    void StopAudioQueues();

    // Message thread. Removes the owner's waiting items and answers their number. It waits for an item that runs on
    // another thread; one that runs on this thread counts as removed, so an item may destroy its owner.
    int CancelItemsOwnedBy (OwnerTag owner);

private:
    LockingQueue audioQueue { "audio locking queue", 4096 };
    std::atomic<bool> audioQueueIsBeingRead { false };
};

// Runs the message thread's queues: soon after a post, and by a timer for the audio thread, which must not wake anyone.
class QueueRunner : private juce::Timer, private juce::AsyncUpdater
{
public:
    explicit QueueRunner (PerThreadQueues&);
    ~QueueRunner() override;

private:
    void timerCallback() override { queues.RunQueues(); }
    void handleAsyncUpdate() override { queues.RunQueues(); }

    PerThreadQueues& queues;
};

// An object that posts items; none of them runs after its end. It is destroyed on the message thread.
class ThreadEnqueuer
{
public:
    explicit ThreadEnqueuer (ThreadQueues& queuesToUse) : queues (queuesToUse) {}
    ~ThreadEnqueuer() { CancelPendingItems(); }

    bool PostToMessageThread (QueueItem call)
    {
        return queues.GetMessageThreadEnqueuer().Enqueue (this, std::move (call));
    }
    bool PostToAudioThread (QueueItem call) { return queues.GetAudioEnqueuer().Enqueue (this, std::move (call)); }
    OwnerTag GetOwnerTag() const { return reinterpret_cast<OwnerTag> (this) & ~OwnerTag { 3 }; }

protected:
    // An owner whose items touch its members calls this first in its destructor, while they are still there.
    void CancelPendingItems();

    ThreadQueues& queues;
    std::atomic<int> pendingItems { 0 };

private:
    friend class Detail::ItemRing;
};

// Sets a property at once or, while there is a target, on the audio thread.
template <class T, class PropertyType>
class AudioThreadForwardingPropertyValueConnector
{
public:
    explicit AudioThreadForwardingPropertyValueConnector (PropertyType& propertyToSet) : property (propertyToSet) {}

    void SetAudioThreadTarget (ThreadEnqueuer* newTarget) { target = newTarget; }

    void SetValue (T value)
    {
        if (target != nullptr)
            target->PostToAudioThread ([destination = &property, value] { destination->Set (value); });
        else
            property.Set (value);
    }

private:
    PropertyType& property;
    ThreadEnqueuer* target = nullptr;
};
