#pragma once

#include "wrapper/threading/ThreadQueues.h"

namespace Detail
{
// The storage of a queue: a ring of fixed size with one reader. It keeps the owners' counts of pending items.
// There is no lock, so a thread that is interrupted while it posts or cancels an item holds up nobody: the reader
// leaves that item, and what lies behind it, for the next time.
class ItemRing
{
public:
    explicit ItemRing (int capacity);

    bool Push (ThreadEnqueuer* owner, QueueItem call);

    // True when all that waited has run.
    bool RunWaiting();

    // Refuses all later items, and waits for those that are being posted.
    void Close();

    // Removes the owner's waiting items, and waits for one that another thread is running.
    int Cancel (OwnerTag);

    // Cuts the items that the calling thread is inside of, in whichever ring, loose from their owner.
    static int DisownRunning (OwnerTag);

private:
    // What happens to an entry in each round of the ring.
    enum Stage : std::uint64_t
    {
        Free,
        Waiting,
        Taken,
        numStages
    };

    struct Entry
    {
        std::atomic<std::uint64_t> stage;
        std::atomic<ThreadEnqueuer*> owner { nullptr };
        QueueItem call; // empty when cancelled
    };

    struct RunningItem;

    // Of the item at that position, so that no entry is mistaken for itself a round earlier.
    static std::uint64_t StageAt (std::uint64_t position, Stage stage) { return position * numStages + stage; }

    Entry& At (std::uint64_t position) { return entries[position % entries.size()]; }
    bool Take (std::uint64_t position);
    static void Release (ThreadEnqueuer*& owner);

    static thread_local RunningItem* innermostRunning;

    std::vector<Entry> entries;
    std::atomic<std::uint64_t> readPosition { 0 }, writePosition { 0 };
    std::atomic<OwnerTag> runningOwner { 0 };
    std::atomic<int> numPosting { 0 };
    std::atomic<bool> closed { false };
};
} // namespace Detail
