// Objects whose end is reported, and pointers that follow it. All of it belongs to the message thread.
#pragma once

#include <juce_events/juce_events.h>

namespace Detail
{
template <class T>
class LinkList;

// The public base of a T that sits in a LinkList<T>. It leaves the list when it is destroyed.
template <class T>
class Link
{
public:
    Link() = default;
    Link (const Link&) = delete;
    Link& operator= (const Link&) = delete;
    ~Link() { Unlink(); }

    bool IsLinked() const { return nextLink != this; }

    void Unlink()
    {
        previousLink->nextLink = nextLink;
        nextLink->previousLink = previousLink;
        previousLink = nextLink = this;
    }

private:
    friend class LinkList<T>;

    Link* previousLink = this;
    Link* nextLink = this;
};

// An intrusive list. It owns nothing and never allocates.
template <class T>
class LinkList
{
public:
    ~LinkList()
    {
        while (ends.IsLinked())
            ends.nextLink->Unlink();
    }

    void PushBack (T& item)
    {
        Link<T>& link = item;
        link.Unlink();
        link.previousLink = std::exchange (ends.previousLink, &link);
        link.nextLink = &ends;
        link.previousLink->nextLink = &link;
    }

    T* GetFirst() const { return ItemOf (ends.nextLink); }
    T* GetNext (const T& item) const { return ItemOf (static_cast<const Link<T>&> (item).nextLink); }
    bool IsEmpty() const { return ! ends.IsLinked(); }

private:
    T* ItemOf (Link<T>* link) const { return link == &ends ? nullptr : static_cast<T*> (link); }

    Link<T> ends;
};
} // namespace Detail

class Tracker;

// An object that tells its trackers when it ends. A copy has no trackers.
class Trackable
{
public:
    Trackable() = default;
    Trackable (const Trackable&) {}
    Trackable& operator= (const Trackable&) { return *this; }
    ~Trackable();

private:
    friend class Tracker;

    Tracker* firstTracker = nullptr;
};

using LifeCycleAware = Trackable;

// Watches one Trackable. It chains itself, so that its subclasses are free to be a Detail::Link of another list.
class Tracker
{
public:
    Tracker (const Tracker&) = delete;
    Tracker& operator= (const Tracker&) = delete;
    virtual ~Tracker() { Track (nullptr); }

protected:
    Tracker() = default;
    explicit Tracker (Trackable* watched) { Track (watched); }

    void Track (Trackable* watched);
    Trackable* GetTracked() const { return trackedObject; }

    // The tracker is unlinked by now and may delete itself.
    virtual void OnTrackedDestroyed() {}

private:
    friend class Trackable;

    Trackable* trackedObject = nullptr;
    Tracker* previousTracker = nullptr;
    Tracker* nextTracker = nullptr;
};

// Deleted when the last plug-in instance of the process goes. A later instance needs a new one, so an accessor
// keeps a static TrackingPointer and creates the holder whenever that is null.
template <class T>
class SingletonDeletedAtShutdown : public Trackable, public juce::DeletedAtShutdown
{
public:
    T object;
};

// A pointer that becomes null when its object dies.
template <class T>
class TrackingPointer : private Tracker
{
public:
    TrackingPointer() = default;
    explicit TrackingPointer (T* object) : Tracker (object), target (object) {}

    explicit TrackingPointer (SingletonDeletedAtShutdown<T>* holder)
        : Tracker (holder), target (holder != nullptr ? &holder->object : nullptr)
    {
    }

    TrackingPointer (const TrackingPointer& other) : Tracker (other.GetTracked()), target (other.target) {}

    TrackingPointer& operator= (const TrackingPointer& other)
    {
        Track (other.GetTracked());
        target = other.target;
        return *this;
    }

    T* Get() const { return GetTracked() != nullptr ? target : nullptr; }
    T* operator->() const { return Get(); }
    T& operator*() const { return *Get(); }
    explicit operator bool() const { return Get() != nullptr; }

private:
    T* target = nullptr;
};
