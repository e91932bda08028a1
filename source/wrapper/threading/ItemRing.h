#pragma once

#include "wrapper/threading/ThreadQueues.h"

#include <mutex>

namespace Detail
{
// The storage of a queue: a ring of fixed size with one reader. It keeps the owners' counts of pending items.
class ItemRing
{
public:
    enum class Posters
    {
        One,
        Many
    };

    enum class WhenLocked
    {
        Wait,
        GiveUp
    };

    ItemRing (int capacity, Posters);

    bool Push (ThreadEnqueuer* owner, QueueItem call);
    void RunWaiting (WhenLocked = WhenLocked::Wait);
    void Close();

    // Removes the owner's waiting items, and waits for one that another thread is running.
    int Cancel (OwnerTag);

    // Cuts the items that the calling thread is inside of, in whichever ring, loose from their owner.
    static int DisownRunning (OwnerTag);

private:
    struct Entry
    {
        QueueItem call; // empty when cancelled
        ThreadEnqueuer* owner = nullptr;
    };

    struct RunningItem;

    std::unique_lock<std::mutex> Lock (WhenLocked = WhenLocked::Wait);
    Entry& At (std::uint64_t position) { return entries[position % entries.size()]; }
    bool TakeOwnedBy (OwnerTag, std::uint64_t& position, Entry& taken);
    static void Release (ThreadEnqueuer*& owner);

    static thread_local RunningItem* innermostRunning;

    const Posters posters;
    std::vector<Entry> entries;
    std::mutex mutex;
    std::atomic<std::uint64_t> readPosition { 0 }, writePosition { 0 };
    std::atomic<OwnerTag> runningOwner { 0 };
    std::atomic<bool> closed { false };
};
} // namespace Detail
