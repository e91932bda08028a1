// The list behind every signal and property: connections, and walks over them that survive any change.
#pragma once

#include "wrapper/threading/Tracking.h"

#include <atomic>
#include <memory>
#include <mutex>

namespace Detail
{
enum class Locking
{
    None,
    WholeWalk
};

class ListenerList;
} // namespace Detail

namespace LockingPolicies
{
struct UIThreadOnly
{
    static constexpr auto locking = Detail::Locking::None;
};

// Listeners run under the mutex, so the emission of another thread waits for them.
struct RecursiveMutexLocking
{
    static constexpr auto locking = Detail::Locking::WholeWalk;
};

// For notifiers that the audio thread uses as well. It gets by without a lock, since no lock is short enough there.
struct SpinLockLocking
{
};
} // namespace LockingPolicies

// One connection. It ends with its owner, which it tracks.
class ListenerBase : public Tracker, public Detail::Link<ListenerBase>
{
public:
    virtual bool IsBlocked() const { return blocked; }
    virtual void SetBlocked (bool shouldBeBlocked) { blocked = shouldBeBlocked; }

    bool IsConnected() const { return ! removed; }
    void Disconnect();

private:
    friend class Detail::ListenerList;

    void OnTrackedDestroyed() override { Disconnect(); }

    Detail::ListenerList* list = nullptr;
    std::shared_ptr<ListenerBase> whileListed; // the list's share in this connection
    std::atomic<bool> removed { false };
    std::atomic<bool> blocked { false };
};

namespace Detail
{
class ListenerList
{
public:
    explicit ListenerList (Locking lockingToUse) : locking (lockingToUse) {}

    void Add (std::shared_ptr<ListenerBase>, Trackable& owner);

    // These return only when no other thread is inside a callback of what they end.
    void End (ListenerBase&);
    void EndOwnedBy (const Trackable&);
    void EndAll();

    void lock();
    void unlock();

    // One pass over the listeners. It shares the list, so a callback may even destroy the signal.
    class Walk : public Link<Walk>
    {
    public:
        explicit Walk (std::shared_ptr<ListenerList>);
        ~Walk();

        // The next listener that is neither removed nor blocked; null at the end.
        ListenerBase* Next();

    private:
        friend class ListenerList;

        void MoveTo (ListenerBase*);

        const std::shared_ptr<ListenerList> list;
        ListenerBase* current = nullptr;
        bool started = false;
    };

private:
    template <class Predicate>
    std::shared_ptr<ListenerBase> Find (Predicate);

    bool IsVisited (const ListenerBase&) const;
    std::shared_ptr<ListenerBase> TakeIfEnded (ListenerBase&);

    const Locking locking;
    std::recursive_mutex mutex;
    LinkList<ListenerBase> listeners;
    LinkList<Walk> walks;
};

// Holds a list for its signal, and ends all connections with it.
class OwnedListenerList
{
public:
    explicit OwnedListenerList (Locking locking) : list (std::make_shared<ListenerList> (locking)) {}
    OwnedListenerList (const OwnedListenerList&) = delete;
    OwnedListenerList& operator= (const OwnedListenerList&) = delete;
    ~OwnedListenerList() { list->EndAll(); }

    ListenerList* operator->() const { return list.get(); }
    ListenerList& operator*() const { return *list; }
    std::shared_ptr<ListenerList> Share() const { return list; }

private:
    const std::shared_ptr<ListenerList> list;
};
} // namespace Detail
