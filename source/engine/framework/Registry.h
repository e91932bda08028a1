// Objects that find each other by a unique name.

#pragma once

#include <functional>
#include <map>
#include <mutex>
#include <string>

namespace Ostrak
{
struct DummyMutex
{
    void lock() {}
    void unlock() {}
    bool try_lock() { return true; }
};

template <class Value, class Key, class Map = std::map<Key, Value>, class Lock = DummyMutex>
class Registry
{
public:
    virtual ~Registry() = default;
    std::function<Key (Key const&)> rename; // empty unless the owner installs one
    Map items;                              // walked in key order

    /** A taken key is changed by rename until it is free; without rename it keeps its entry and the answer is false. */
    bool add (Key& key, Value item)
    {
        std::lock_guard<Lock> const guard (lock);
        while (rename && items.count (key) != 0)
            key = rename (key);
        return items.emplace (key, std::move (item)).second;
    }

    /** True when the key was present. */
    bool remove (Key const& key)
    {
        std::lock_guard<Lock> const guard (lock);
        return items.erase (key) != 0;
    }

    /** Value() when the key is absent. */
    Value find (Key const& key) const
    {
        std::lock_guard<Lock> const guard (lock);
        auto const found = items.find (key);
        return found == items.end() ? Value() : found->second;
    }

protected:
    mutable Lock lock;
};

/** The local time as digits, a second later than the last name at least. Never waits. */
std::string generateUniqueName();

/** The base of T that keeps it in a registry under its uid. An empty uid gets a generated one. */
template <class T>
class ObjectWithUID
{
public:
    using UidRegistry = Registry<T*, std::string>;

    ObjectWithUID (UidRegistry* registry, std::string const& uid) : registry (registry), uid (uid) { enterRegistry(); }
    virtual ~ObjectWithUID() { leaveRegistry(); }
    ObjectWithUID (ObjectWithUID const&) = delete;
    ObjectWithUID& operator= (ObjectWithUID const&) = delete;

    std::string const& getUid() const { return uid; }
    void setUid (std::string const& newUid)
    {
        leaveRegistry();
        uid = newUid;
        enterRegistry();
    }
    UidRegistry* getRegistry() const { return registry; } // plug-ins find each other through it

protected:
    UidRegistry* registry;
    std::string uid;

private:
    // Only the address is taken, also while the derived part is not there yet or any more.
    __attribute__ ((no_sanitize ("vptr"))) T* self() { return static_cast<T*> (this); }

    void enterRegistry()
    {
        if (uid.empty())
            uid = generateUniqueName();
        if (registry != nullptr)
            registry->add (uid, self());
    }

    // After the registry was cleared, the uid may belong to a successor.
    void leaveRegistry()
    {
        if (registry != nullptr && registry->find (uid) == self())
            registry->remove (uid);
    }
};
} // namespace Ostrak
