// Signals, properties and notifiers. Every connection has an owner and ends with it, so nobody has to disconnect.
#pragma once

#include "wrapper/threading/Audience.h"
#include "wrapper/threading/ListenerList.h"

#include <algorithm>
#include <cstring>
#include <functional>
#include <type_traits>
#include <utility>

// The usual owner of connections. The tag only keeps two such bases of one class apart.
template <class Tag>
class TypedSignalListener : public Trackable
{
};

template <class... Args>
class Listener : public ListenerBase
{
public:
    explicit Listener (std::function<void (Args...)> function) : call (std::move (function)) {}

    const std::function<void (Args...)> call;
};

// A handle on a connection. Dropping it ends nothing.
class SignalConnection
{
public:
    SignalConnection() = default;
    explicit SignalConnection (std::weak_ptr<ListenerBase> listener) : connection (std::move (listener)) {}

    bool IsConnected() const
    {
        const auto listener = connection.lock();
        return listener != nullptr && listener->IsConnected();
    }

    void SetBlocked (bool blocked)
    {
        if (const auto listener = connection.lock())
            listener->SetBlocked (blocked);
    }

    void Disconnect()
    {
        if (const auto listener = connection.lock())
            listener->Disconnect();
    }

private:
    std::weak_ptr<ListenerBase> connection;
};

namespace Detail
{
// The part of an object that owns its connections. Only this form of cast reaches a private base.
template <class O>
Trackable& OwnerPartOf (const O& object)
{
    static_assert (std::is_base_of_v<Trackable, O>, "The owner of a connection must be a Trackable");

    if constexpr (std::is_base_of_v<TypedSignalListener<void>, O>)
        return (TypedSignalListener<void>&) object;
    else
        return (Trackable&) object;
}

// Floating-point values compare bit for bit, so that not-a-number can end a loop of bound properties too.
template <class T>
bool IsSameValue (const T& a, const T& b)
{
    if constexpr (std::is_floating_point_v<T>)
        return std::memcmp (&a, &b, sizeof (T)) == 0;
    else
        return a == b;
}
} // namespace Detail

class ConstSignalBaseBase : public Trackable
{
public:
    // Ends every connection of that owner.
    template <class O>
    void DisconnectListener (const O& owner)
    {
        connections->EndOwnedBy (Detail::OwnerPartOf (owner));
    }

protected:
    explicit ConstSignalBaseBase (Detail::Locking locking) : connections (locking) {}

    Detail::OwnedListenerList connections;
};

// Listeners are called in the order of connection. They may connect, disconnect, emit and destroy as they like.
template <class Owner, class Policy, class... Args>
class ConstSignalBase : public ConstSignalBaseBase
{
public:
    ConstSignalBase() : ConstSignalBaseBase (Policy::locking) {}

    void Emit (Args... args) { CallListeners (args...); }

    // A member without parameters ignores what is emitted.
    template <class C, class... P, class O>
    SignalConnection Connect (void (C::*member) (P...), O* object)
    {
        return Connect (Detail::OwnerPartOf (*object), Bind (member, object));
    }

    template <class F>
    SignalConnection Connect (Trackable& owner, F function)
    {
        if constexpr (std::is_invocable_v<F&, Args...>)
        {
            const auto listener = std::make_shared<Listener<Args...>> (std::move (function));
            connections->Add (listener, owner);
            return SignalConnection (listener);
        }
        else
        {
            static_assert (std::is_invocable_v<F&>, "A listener takes what is emitted, or nothing");
            return Connect (owner, [call = std::move (function)] (Args...) mutable { call(); });
        }
    }

protected:
    template <class C, class... P, class O>
    static auto Bind (void (C::*member) (P...), O* object)
    {
        return [member, object] (P... values) { (object->*member) (std::forward<P> (values)...); };
    }

    // Each listener gets a copy of what the arguments refer to when its turn comes.
    void CallListeners (const Args&... args)
    {
        Detail::ListenerList::Walk walk (connections.Share());

        while (auto* listener = walk.Next())
            static_cast<Listener<Args...>*> (listener)->call (args...);
    }
};

template <class T, class Policy = LockingPolicies::UIThreadOnly>
class ConstSignal : public ConstSignalBase<void, Policy, T>
{
};

template <class Policy>
class ConstSignal<void, Policy> : public ConstSignalBase<void, Policy>
{
};

template <class T, class Policy = LockingPolicies::UIThreadOnly>
using Signal = ConstSignal<T, Policy>;

// A value that tells its listeners when it changes. The last thing that each of them hears is the value it holds.
template <class T, class Owner = void, class Policy = LockingPolicies::UIThreadOnly>
class ConstProperty : public ConstSignalBase<Owner, Policy, T>
{
public:
    explicit ConstProperty (T initial = T()) : value (std::move (initial)) {}

    // For a property that is a member of `owner`.
    template <class O, class C, class... P>
    ConstProperty (T initial, O* owner, void (C::*onChange) (P...)) : value (std::move (initial))
    {
        this->Connect (*this, this->Bind (onChange, owner));
    }

    virtual ~ConstProperty() = default;

    T Get() const
    {
        const std::lock_guard guard (*this->connections);
        return value;
    }

    operator T() const { return Get(); }

    // Virtual, so that a binding cannot write past the limits of a Value.
    virtual void Set (const T& newValue)
    {
        const auto list = this->connections.Share();
        const std::lock_guard guard (*list);

        if (Detail::IsSameValue (value, newValue))
            return;

        value = newValue;
        this->CallListeners (value);
    }

    SignalConnection ConnectOldNew (Trackable& owner, std::function<void (const T& previous, const T& now)> function)
    {
        return this->Connect (owner,
                              [seen = Get(), call = std::move (function)] (T now) mutable
                              {
                                  if (! Detail::IsSameValue (seen, now))
                                      call (std::exchange (seen, now), now);
                              });
    }

private:
    T value;
};

template <class T, class Policy = LockingPolicies::UIThreadOnly>
using Property = ConstProperty<T, void, Policy>;

// A property that limits or filters what is written to it.
template <class T, class Policy = LockingPolicies::UIThreadOnly>
class Value : public Property<T, Policy>
{
public:
    explicit Value (T initial = T()) : Property<T, Policy> (std::move (initial)) {}

    Value (T initial, T minimum, T maximum)
        : Property<T, Policy> (std::clamp (initial, minimum, maximum)),
          filter ([minimum, maximum] (T written) { return std::clamp (written, minimum, maximum); })
    {
    }

    template <class C>
    Value (T initial, C* owner, T (C::*member) (T))
        : Property<T, Policy> (std::move (initial)),
          filter ([owner, member] (T written) { return (owner->*member) (std::move (written)); })
    {
    }

    void Set (const T& newValue) override { Property<T, Policy>::Set (filter ? filter (newValue) : newValue); }

private:
    const std::function<T (T)> filter;
};

// Points to a Trackable. When that dies, the property holds null and tells its listeners so.
template <class T, class Policy = LockingPolicies::UIThreadOnly>
class TrackingProperty : public Property<T*, Policy>, private Tracker
{
public:
    TrackingProperty() = default;
    explicit TrackingProperty (T* initial) { TrackingProperty::Set (initial); }

    void Set (T* const& object) override
    {
        Track (object != nullptr ? &Detail::OwnerPartOf (*object) : nullptr);
        Property<T*, Policy>::Set (object);
    }

private:
    void OnTrackedDestroyed() override { Property<T*, Policy>::Set (nullptr); }
};

// Binds `target` to `source` until either ends. No value is copied now.
template <class Source, class C, class A, class O>
SignalConnection ConnectMemberListener (Source& source, void (C::*member) (A), O& target)
{
    return source.Connect (member, &target);
}

// Calls operations of the interface L, a Trackable, on all that registered. Notifying never waits, on any thread.
// A listener that another thread may call removes itself first thing in its most derived destructor: RemoveListener
// waits for a callback under way, whereas the tracker would only act when the object is half gone.
template <class L, class Policy = LockingPolicies::UIThreadOnly>
class Notifier
{
public:
    Notifier() = default;
    Notifier (const Notifier&) = delete;
    Notifier& operator= (const Notifier&) = delete;
    ~Notifier() { audience->RemoveAll(); }

    void AddListener (L* listener, bool atFront = false)
    {
        if (listener != nullptr && ! audience->Contains (*listener))
            audience->Add (std::make_unique<Registration> (*listener), *listener, atFront);
    }

    void RemoveListener (L* listener)
    {
        if (listener != nullptr)
            audience->Remove (*listener);
    }

    template <class... P, class... A>
    void Notify (void (L::*callback) (P...), const A&... args)
    {
        Detail::Audience::Walk walk (audience);

        while (auto* member = walk.Next())
            (static_cast<Registration*> (member)->listener.*callback) (args...);
    }

private:
    struct Registration : Detail::Member
    {
        explicit Registration (L& registered) : listener (registered) {}

        L& listener;
    };

    const std::shared_ptr<Detail::Audience> audience = std::make_shared<Detail::Audience>();
};

// A notifier with at most one listener, which outlives it.
template <class L>
class UnicastNotifier
{
protected:
    explicit UnicastNotifier (L* listener = nullptr) : onlyListener (listener) {}

    template <class... P, class... A>
    void Notify (void (L::*callback) (P...), const A&... args)
    {
        if (onlyListener != nullptr)
            (onlyListener->*callback) (args...);
    }

private:
    L* onlyListener;
};

template <class Policy>
class EnableableBase : public TypedSignalListener<void>
{
public:
    explicit EnableableBase (bool initiallyEnabled = true)
        : enabled (initiallyEnabled, this, &EnableableBase::OnEnabledChanged)
    {
    }

    virtual ~EnableableBase() = default;

    ConstProperty<bool, void, Policy> enabled;

protected:
    virtual void OnEnabledChanged (bool) {}
};
