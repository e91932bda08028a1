#include "wrapper/threading/ItemRing.h"

#include <thread>

namespace Detail
{
namespace
{
OwnerTag TagOf (const ThreadEnqueuer* owner) { return owner != nullptr ? owner->GetOwnerTag() : 0; }
} // namespace

// An item from the moment it is taken until it has run. Items nest when one of them runs the queues.
struct ItemRing::RunningItem
{
    RunningItem (ItemRing& source, Entry& taken)
        : ring (source), owner (taken.owner.exchange (nullptr)), call (std::move (taken.call)),
          outer (std::exchange (innermostRunning, this))
    {
    }

    ~RunningItem()
    {
        call.Reset(); // what it captured may be the last hold on its owner
        Release (owner);
        ring.runningOwner = 0;
        innermostRunning = outer;
    }

    void Run()
    {
        try
        {
            if (! call.IsEmpty())
                call.Run();
        }
        catch (...)
        {
            // One failing item must neither reach the host nor keep the others from running.
        }
    }

    ItemRing& ring;
    ThreadEnqueuer* owner;
    QueueItem call;
    RunningItem* const outer;
};

thread_local ItemRing::RunningItem* ItemRing::innermostRunning = nullptr;

ItemRing::ItemRing (int capacity) : entries (static_cast<size_t> (capacity))
{
    for (size_t i = 0; i < entries.size(); ++i)
        entries[i].stage = StageAt (i, Free);
}

void ItemRing::Release (ThreadEnqueuer*& owner)
{
    if (owner != nullptr)
        --std::exchange (owner, nullptr)->pendingItems;
}

bool ItemRing::Push (ThreadEnqueuer* owner, QueueItem call)
{
    if (owner != nullptr)
        ++owner->pendingItems;

    ++numPosting;
    auto position = writePosition.load();
    bool posted = false;

    while (! posted && ! closed)
    {
        const auto isFree = At (position).stage == StageAt (position, Free);

        if (isFree)
            posted = writePosition.compare_exchange_strong (position, position + 1);
        else if (const auto tried = std::exchange (position, writePosition.load()); tried == position)
            break; // full
    }

    if (posted)
    {
        auto& entry = At (position);
        entry.call = std::move (call);
        entry.owner = owner;
        entry.stage = StageAt (position, Waiting);
    }

    --numPosting;

    if (! posted)
        Release (owner);

    return posted;
}

bool ItemRing::Take (std::uint64_t position)
{
    auto expected = StageAt (position, Waiting);
    return At (position).stage.compare_exchange_strong (expected, StageAt (position, Taken));
}

bool ItemRing::RunWaiting()
{
    for (const auto end = writePosition.load(); readPosition < end;)
    {
        const auto position = readPosition.load();
        auto& entry = At (position);

        if (entry.stage != StageAt (position, Waiting))
            return false;

        // Set ahead: who cancels the owner's items either finds this one or waits for it.
        runningOwner = TagOf (entry.owner);

        if (! Take (position))
        {
            runningOwner = 0;
            return false;
        }

        RunningItem item (*this, entry);
        entry.stage = StageAt (position + entries.size(), Free);
        ++readPosition;
        item.Run();
    }

    return true;
}

void ItemRing::Close()
{
    closed = true;

    while (numPosting > 0)
        std::this_thread::yield();
}

int ItemRing::Cancel (OwnerTag owner)
{
    int removed = 0;

    for (auto position = readPosition.load(); position < writePosition; ++position)
    {
        auto& entry = At (position);

        if (TagOf (entry.owner) != owner || ! Take (position))
            continue;

        // It dies after its entry is given back, since what it captured may cancel items of its own.
        const auto cancelled = std::move (entry.call);
        auto* poster = entry.owner.exchange (nullptr);
        entry.stage = StageAt (position, Waiting);
        Release (poster);
        ++removed;
    }

    while (runningOwner == owner)
        std::this_thread::yield();

    return removed;
}

int ItemRing::DisownRunning (OwnerTag owner)
{
    int disowned = 0;

    for (auto* item = innermostRunning; item != nullptr; item = item->outer)
    {
        if (TagOf (item->owner) != owner)
            continue;

        Release (item->owner);
        item->ring.runningOwner = 0;
        ++disowned;
    }

    return disowned;
}
} // namespace Detail
