#include "wrapper/threading/ListenerList.h"

void ListenerBase::Disconnect()
{
    if (! removed)
        list->End (*this);
}

namespace Detail
{
ListenerList::~ListenerList() { DeleteEnded(); }

void ListenerList::lock()
{
    if (locking == Locking::WholeWalk)
        mutex.lock();
    else if (locking == Locking::EachStep)
        spinLock.enter();
}

void ListenerList::unlock()
{
    if (locking == Locking::WholeWalk)
        mutex.unlock();
    else if (locking == Locking::EachStep)
        spinLock.exit();
}

template <class Predicate>
std::shared_ptr<ListenerBase> ListenerList::Find (Predicate matches)
{
    const std::lock_guard guard (*this);

    for (auto* listener = listeners.GetFirst(); listener != nullptr; listener = listeners.GetNext (*listener))
        if (matches (*listener))
            return listener->whileListed;

    return {};
}

void ListenerList::Add (std::shared_ptr<ListenerBase> listener, Trackable& owner, bool atFront)
{
    if (locking == Locking::EachStep)
        DeleteEnded();

    const std::lock_guard guard (*this);
    listener->list = this;
    listener->whileListed = listener;
    listener->Track (&owner);

    if (atFront)
        listeners.PushFront (*listener);
    else
        listeners.PushBack (*listener);
}

bool ListenerList::HasOwner (const Trackable& owner)
{
    return Find ([&] (ListenerBase& listener) { return listener.GetTracked() == &owner; }) != nullptr;
}

void ListenerList::End (ListenerBase& listener)
{
    std::shared_ptr<ListenerBase> ended; // dies after the lock: what a listener captured may end other connections
    std::unique_lock guard (*this);
    ended = listener.whileListed;
    listener.removed = true;
    listener.Track (nullptr);

    while (IsVisited (listener, true))
    {
        guard.unlock();
        std::this_thread::yield();
        guard.lock();
    }

    TakeIfEnded (listener);
}

void ListenerList::EndOwnedBy (const Trackable& owner)
{
    while (const auto found = Find ([&] (ListenerBase& listener) { return listener.GetTracked() == &owner; }))
        End (*found);
}

void ListenerList::EndAll()
{
    while (const auto found = Find ([] (ListenerBase& listener) { return listener.IsConnected(); }))
        End (*found);
}

bool ListenerList::IsVisited (const ListenerBase& listener, bool byOtherThreadsOnly) const
{
    for (auto* walk = walks.GetFirst(); walk != nullptr; walk = walks.GetNext (*walk))
        if (walk->current == &listener && ! (byOtherThreadsOnly && walk->thread == std::this_thread::get_id()))
            return true;

    return false;
}

// An ended connection stays listed while a walk stands on it: the walk needs its successor, and its code may be
// running.
std::shared_ptr<ListenerBase> ListenerList::TakeIfEnded (ListenerBase& listener)
{
    if (listener.IsConnected() || IsVisited (listener))
        return {};

    listener.Unlink();
    return std::move (listener.whileListed);
}

void ListenerList::DeleteEnded()
{
    while (const auto found =
               Find ([this] (ListenerBase& listener) { return ! listener.IsConnected() && ! IsVisited (listener); }))
    {
        const std::lock_guard guard (*this);
        TakeIfEnded (*found);
    }
}

ListenerList::Walk::Walk (std::shared_ptr<ListenerList> listToWalk) : list (std::move (listToWalk))
{
    list->lock();
    list->walks.PushBack (*this);

    if (list->locking == Locking::EachStep)
        list->unlock();
}

ListenerList::Walk::~Walk()
{
    if (list->locking == Locking::EachStep)
        list->lock();

    MoveTo (nullptr);
    Unlink();
    list->unlock();
}

ListenerBase* ListenerList::Walk::Next()
{
    std::unique_lock guard (*list, std::defer_lock);

    if (list->locking == Locking::EachStep)
        guard.lock();

    if (! std::exchange (started, true))
        MoveTo (list->listeners.GetFirst());
    else if (current != nullptr)
        MoveTo (list->listeners.GetNext (*current));

    while (current != nullptr && (! current->IsConnected() || current->IsBlocked()))
        MoveTo (list->listeners.GetNext (*current));

    return current;
}

void ListenerList::Walk::MoveTo (ListenerBase* listener)
{
    auto* left = std::exchange (current, listener);

    if (left != nullptr && list->locking != Locking::EachStep)
        list->TakeIfEnded (*left);
}
} // namespace Detail
