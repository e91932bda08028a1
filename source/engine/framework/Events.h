// Events that call their subscribers at once, on the firing thread.

#pragma once

#include <atomic>
#include <functional>
#include <list>
#include <memory>
#include <string>
#include <vector>

namespace picoevents
{
struct ScopedCallbackIDBase
{
    virtual ~ScopedCallbackIDBase() = default;
};

/** Belongs to one thread at a time; only an event whose subscribers never change may be fired by several.
    A callback may subscribe, unsubscribe and fire again, and a subscription may outlive its event. */
template <class... Args>
class Event
{
public:
    using Callback = std::function<void (Args...)>;

private:
    struct Subscriber
    {
        Callback callback;
        bool active = true;
    };

    struct Subscribers
    {
        std::list<Subscriber> list;
        std::atomic<size_t> numActive { 0 };
        std::atomic<int> numFirings { 0 };

        // Those that left stay in the list while a firing walks it, or runs them.
        void sweep()
        {
            if (numFirings == 0 && list.size() != numActive)
                list.remove_if ([] (Subscriber const& subscriber) { return ! subscriber.active; });
        }
    };

    struct Firing
    {
        explicit Firing (std::shared_ptr<Subscribers> all) : subscribers (std::move (all))
        {
            ++subscribers->numFirings;
        }
        ~Firing()
        {
            --subscribers->numFirings;
            subscribers->sweep();
        }
        std::shared_ptr<Subscribers> const subscribers; // a callback may delete the event
    };

    std::shared_ptr<Subscribers> const subscribers = std::make_shared<Subscribers>();

public:
    /** One subscription, for as long as it lives. */
    class ScopedCallbackID : public ScopedCallbackIDBase
    {
    public:
        ScopedCallbackID (Event& event, Callback callback, bool front) : subscribers (event.subscribers)
        {
            auto& list = event.subscribers->list;
            subscriber = &*list.insert (front ? list.begin() : list.end(), Subscriber { std::move (callback) });
            ++event.subscribers->numActive;
        }

        ~ScopedCallbackID() override
        {
            if (auto const all = subscribers.lock())
            {
                subscriber->active = false;
                --all->numActive;
                all->sweep();
            }
        }

        ScopedCallbackID (ScopedCallbackID const&) = delete;
        ScopedCallbackID& operator= (ScopedCallbackID const&) = delete;

    private:
        std::weak_ptr<Subscribers> subscribers;
        Subscriber* subscriber;
    };

    Event() = default;
    Event (Event const&) = delete;
    Event& operator= (Event const&) = delete;

    void fire (Args... args)
    {
        if (! enabled)
            return;

        Firing const firing (subscribers);
        for (auto& subscriber : firing.subscribers->list)
            if (subscriber.active)
                subscriber.callback (args...);
    }

    size_t size() const { return subscribers->numActive; }
    std::weak_ptr<void> getLifetime() const { return subscribers; } // expires with the event

    bool enabled = true;
};

/** Keeps subscriptions, and drops them newest first. */
class ScopedCallbacksHolder
{
public:
    virtual ~ScopedCallbacksHolder() { clearCallbacks(); }
    template <class E>
    void add (E& event, typename E::Callback callback, bool front = false)
    {
        ids.push_back (std::make_unique<typename E::ScopedCallbackID> (event, std::move (callback), front));
    }
    void clearCallbacks()
    {
        while (! ids.empty())
            ids.pop_back();
    }

private:
    std::vector<std::unique_ptr<ScopedCallbackIDBase>> ids;
};
} // namespace picoevents

namespace Ostrak
{
class IAbstractDataSource
{ // a list shown by the editor
public:
    virtual ~IAbstractDataSource() = default;
    virtual int getNumItems() = 0;
    picoevents::Event<int> itemCountChanged; // the new count
};
class IAbstractTextDataSource : public IAbstractDataSource
{
public:
    virtual std::string getItemText (int index) = 0;
};
} // namespace Ostrak
