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
        : ring (source), entry (std::move (taken)), outer (std::exchange (innermostRunning, this))
    {
        ring.runningOwner = TagOf (entry.owner);
    }

    ~RunningItem()
    {
        entry.call.Reset(); // what it captured may be the last hold on its owner
        Release (entry.owner);
        ring.runningOwner = 0;
        innermostRunning = outer;
    }

    void Run()
    {
        try
        {
            if (! entry.call.IsEmpty())
                entry.call.Run();
        }
        catch (...)
        {
            // One failing item must neither reach the host nor keep the others from running.
        }
    }

    ItemRing& ring;
    Entry entry;
    RunningItem* const outer;
};

thread_local ItemRing::RunningItem* ItemRing::innermostRunning = nullptr;

ItemRing::ItemRing (int capacity, Posters postersToServe)
    : posters (postersToServe), entries (static_cast<size_t> (capacity))
{
}

std::unique_lock<std::mutex> ItemRing::Lock (WhenLocked whenLocked)
{
    if (posters == Posters::One)
        return {};

    return whenLocked == WhenLocked::Wait ? std::unique_lock (mutex) : std::unique_lock (mutex, std::try_to_lock);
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

    const auto lock = Lock();

    if (closed || writePosition - readPosition >= entries.size())
    {
        Release (owner);
        return false;
    }

    auto& entry = At (writePosition);
    entry.call = std::move (call);
    entry.owner = owner;
    ++writePosition;
    return true;
}

void ItemRing::RunWaiting (WhenLocked whenLocked)
{
    for (const auto end = writePosition.load(); readPosition < end;)
    {
        auto lock = Lock (whenLocked);

        if ((posters == Posters::Many && ! lock.owns_lock()) || readPosition >= end)
            return;

        RunningItem item (*this, At (readPosition));
        ++readPosition;
        lock = {};
        item.Run();
    }
}

void ItemRing::Close()
{
    const auto lock = Lock();
    closed = true;
}

bool ItemRing::TakeOwnedBy (OwnerTag owner, std::uint64_t& position, Entry& taken)
{
    const auto lock = Lock();

    for (position = std::max (position, readPosition.load()); position < writePosition; ++position)
    {
        if (TagOf (At (position).owner) != owner)
            continue;

        std::swap (taken, At (position));

        while (readPosition < writePosition && At (readPosition).call.IsEmpty())
            ++readPosition;

        return true;
    }

    return false;
}

int ItemRing::Cancel (OwnerTag owner)
{
    int removed = 0;
    std::uint64_t position = 0;

    // Each item dies outside the lock, since what it captured may cancel items of its own.
    for (Entry taken; TakeOwnedBy (owner, position, taken); ++removed)
    {
        Release (taken.owner);
        taken.call.Reset();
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
        if (TagOf (item->entry.owner) != owner)
            continue;

        Release (item->entry.owner);
        item->ring.runningOwner = 0;
        ++disowned;
    }

    return disowned;
}
} // namespace Detail
