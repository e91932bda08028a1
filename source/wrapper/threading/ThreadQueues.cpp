/*
 * Carries items to the message thread and the audio thread of one plug-in instance. A post lands
 * in a ring: that of the outbound queue bound to the posting thread, the default one or the audio
 * one. RunQueues drains the first two kinds and also applies waiting registrations and
 * deregistrations, so the list of outbound rings changes only where those items run. The audio
 * ring may be read from changing threads, one at a time, under a flag.
 */
#include "wrapper/threading/ThreadQueues.h"

#include "wrapper/threading/ItemRing.h"

#include <algorithm>
#include <thread>

using Detail::ItemRing;

namespace
{
constexpr int queueRunnerPeriodMs = 50;
constexpr double patienceMs = 100; // with a thread that was interrupted while it posted

thread_local const PerThreadQueues::ScopedThread* currentBinding = nullptr;
} // namespace

LockingQueue::LockingQueue (const char* queueName, int capacity)
    : name (queueName), ring (std::make_unique<ItemRing> (capacity))
{
}

LockingQueue::~LockingQueue() = default;

bool LockingQueue::Enqueue (ThreadEnqueuer* owner, QueueItem call) { return ring->Push (owner, std::move (call)); }

OutboundQueue::OutboundQueue (const char* queueName, int capacity)
    : name (queueName), ring (std::make_shared<ItemRing> (capacity))
{
}

OutboundQueue::~OutboundQueue()
{
    if (reader != nullptr)
        reader->Deregister (*this);
}

bool OutboundQueue::Enqueue (ThreadEnqueuer* owner, QueueItem call) { return ring->Push (owner, std::move (call)); }

PerThreadQueues::ScopedThread::ScopedThread (PerThreadQueues& boundQueues)
    : queues (boundQueues), outer (std::exchange (currentBinding, this))
{
}

PerThreadQueues::ScopedThread::ScopedThread (PerThreadQueues& boundQueues, OutboundQueue& outbound)
    : ScopedThread (boundQueues)
{
    // A refused registration leaves the reader null, so the next block tries again. Until then
    // this binding has no queue, and the lookup passes over it.
    if (outbound.reader == nullptr)
        queues.Register (outbound);

    if (outbound.reader == &queues)
        queue = &outbound;
}

PerThreadQueues::ScopedThread::~ScopedThread() { currentBinding = outer; }

bool PerThreadQueues::DefaultQueue::Enqueue (ThreadEnqueuer* owner, QueueItem call)
{
    if (! LockingQueue::Enqueue (owner, std::move (call)))
        return false;

    // A thread with a binding wakes nobody. Its item waits until the queues run for another
    // reason, at the latest with the runner's timer.
    if (auto* updater = runner.load(); updater != nullptr && currentBinding == nullptr)
        updater->triggerAsyncUpdate();

    return true;
}

void PerThreadQueues::Register (OutboundQueue& queue)
{
    if (registrations.Enqueue (nullptr, [this, ring = queue.ring] { outboundRings.push_back (ring); }))
        queue.reader = this;
}

void PerThreadQueues::Deregister (OutboundQueue& queue)
{
    deregistrations.Enqueue (nullptr,
                             [this, ring = queue.ring]
                             {
                                 // The ring's own registration may still be waiting. Without this
                                 // loop the search below could miss the ring, and erase would get
                                 // the end iterator.
                                 while (! registrations.ring->RunWaiting())
                                     std::this_thread::yield();

                                 // What was posted before the queue ended still runs.
                                 ring->RunWaiting();
                                 outboundRings.erase (std::find (outboundRings.begin(), outboundRings.end(), ring));
                             });
}

Enqueuer& PerThreadQueues::GetMessageThreadEnqueuer()
{
    // Bindings nest when one instance renders inside another's block. With B bound inside A, a
    // lookup for A passes over B's binding and returns A's outbound queue.
    for (auto* binding = currentBinding; binding != nullptr; binding = binding->outer)
        if (&binding->queues == this && binding->queue != nullptr)
            return *binding->queue;

    return defaultQueue;
}

void PerThreadQueues::RunQueues()
{
    const juce::ScopedValueSetter<int> nesting (runDepth, runDepth + 1);
    registrations.ring->RunWaiting();

    // An outer call may be in the middle of the queue that would go.
    if (runDepth == 1)
        deregistrations.ring->RunWaiting();

    defaultQueue.ring->RunWaiting();

    // By index, since an item may run the queues again, and a registration may then grow the
    // vector.
    for (size_t i = 0; i < outboundRings.size(); ++i)
        outboundRings[i]->RunWaiting();
}

void PerThreadQueues::Stop()
{
    for (auto* queue : std::initializer_list<LockingQueue*> { &registrations, &deregistrations, &defaultQueue })
        queue->ring->Close();

    // Brings in rings whose registration still waits, so that the loop below closes them too.
    registrations.ring->RunWaiting();

    for (const auto& ring : outboundRings)
        ring->Close();

    RunQueues();
}

int PerThreadQueues::CancelMessageThreadItems (OwnerTag owner)
{
    // Otherwise the owner's items in a ring not yet listed would be missed.
    registrations.ring->RunWaiting();
    auto removed = defaultQueue.ring->Cancel (owner);

    for (size_t i = 0; i < outboundRings.size(); ++i)
        removed += outboundRings[i]->Cancel (owner);

    return removed;
}

bool ThreadQueues::RunAudioQueues()
{
    if (audioQueueIsBeingRead.exchange (true))
        return false;

    const auto ranAll = audioQueue.ring->RunWaiting();
    // Release lets the next reader's exchange see all that this one did.
    audioQueueIsBeingRead.store (false, std::memory_order_release);
    return ranAll;
}

void ThreadQueues::DeliverAudioItems()
{
    const auto end = juce::Time::getMillisecondCounterHiRes() + patienceMs;

    while (! RunAudioQueues() && juce::Time::getMillisecondCounterHiRes() < end)
        std::this_thread::yield();
}

void ThreadQueues::StopAudioQueues()
{
    audioQueue.ring->Close();

    while (audioQueueIsBeingRead.exchange (true))
        std::this_thread::yield();

    audioQueue.ring->RunWaiting();
    audioQueueIsBeingRead = false;
}

int ThreadQueues::CancelItemsOwnedBy (OwnerTag owner)
{
    if (owner == 0)
        return 0;

    // The audio side goes first: its items post to the message thread.
    auto removed = ItemRing::DisownRunning (owner);
    removed += audioQueue.ring->Cancel (owner);
    return removed + CancelMessageThreadItems (owner);
}

QueueRunner::QueueRunner (PerThreadQueues& queuesToRun) : queues (queuesToRun)
{
    queues.defaultQueue.runner = this;
    startTimer (queueRunnerPeriodMs);
}

QueueRunner::~QueueRunner()
{
    queues.defaultQueue.runner = nullptr;
    stopTimer();
    cancelPendingUpdate();
}

void ThreadEnqueuer::CancelPendingItems()
{
    // A pass that removes nothing while items still count leaves the rest to another thread, so
    // this one yields and tries again.
    while (pendingItems > 0)
        if (queues.CancelItemsOwnedBy (GetOwnerTag()) == 0)
            std::this_thread::yield();
}
