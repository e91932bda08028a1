// The listeners of a notifier. The audio thread walks over them and never waits: whoever removes one does.
#pragma once

#include "wrapper/threading/Tracking.h"

#include <atomic>
#include <memory>
#include <vector>

namespace Detail
{
class Audience;

// A listener in the list. It leaves with the Trackable behind it.
class Member : private Tracker
{
    friend class Audience;

    void OnTrackedDestroyed() override;

    Audience* audience = nullptr;
    std::atomic<Member*> next { nullptr };
    std::atomic<int> numCalls { 0 }; // under way
    std::atomic<bool> removed { false };
};

// It is changed on the message thread, and walked over on any.
class Audience
{
public:
    void Add (std::unique_ptr<Member>, Trackable& listener, bool atFront);
    bool Contains (const Trackable& listener) const { return Find (listener) != nullptr; }

    // These return only when no other thread is inside a callback of whom they remove.
    void Remove (const Trackable& listener);
    void RemoveAll();

    // One pass over the listeners. It shares the list, so a callback may even destroy the notifier.
    class Walk
    {
    public:
        explicit Walk (std::shared_ptr<Audience>);
        ~Walk();

        // The next listener that is not removed; null at the end.
        Member* Next();

    private:
        friend class Audience;

        void Leave();

        const std::shared_ptr<Audience> audience;
        Walk* const outer; // of the same thread
        Member* current = nullptr;
        bool started = false;
    };

private:
    friend class Member;

    using Members = std::vector<std::unique_ptr<Member>>;

    Member* Find (const Trackable& listener) const;
    void Remove (Member&);
    void Chain();
    void DeleteRemoved();

    static thread_local Walk* innermostWalk;

    Members members, removedMembers; // a walk may still stand on one of the latter
    std::atomic<Member*> first { nullptr };
    std::atomic<int> numWalks { 0 };
};
} // namespace Detail
