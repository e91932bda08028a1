#include "wrapper/threading/ListenerList.h"

void ListenerBase::Disconnect()
{
    if (! removed)
        list->End (*this);
}

namespace Detail
{
void ListenerList::lock()
{
    if (locking == Locking::WholeWalk)
        mutex.lock();
}

void ListenerList::unlock()
{
    if (locking == Locking::WholeWalk)
        mutex.unlock();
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

void ListenerList::Add (std::shared_ptr<ListenerBase> listener, Trackable& owner)
{
    const std::lock_guard guard (*this);
    listener->list = this;
    listener->whileListed = listener;
    listener->Track (&owner);
    listeners.PushBack (*listener);
}

void ListenerList::End (ListenerBase& listener)
{
    std::shared_ptr<ListenerBase> ended; // dies after the lock: what a listener captured may end other connections
    const std::lock_guard guard (*this);
    ended = listener.whileListed;
    listener.removed = true;
    listener.Track (nullptr);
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

bool ListenerList::IsVisited (const ListenerBase& listener) const
{
    for (auto* walk = walks.GetFirst(); walk != nullptr; walk = walks.GetNext (*walk))
        if (walk->current == &listener)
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

ListenerList::Walk::Walk (std::shared_ptr<ListenerList> listToWalk) : list (std::move (listToWalk))
{
    list->lock();
    list->walks.PushBack (*this);
}

ListenerList::Walk::~Walk()
{
    MoveTo (nullptr);
    Unlink();
    list->unlock();
}

ListenerBase* ListenerList::Walk::Next()
{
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

    if (left != nullptr)
        list->TakeIfEnded (*left);
}
} // namespace Detail
