#include "wrapper/threading/Audience.h"

#include <algorithm>
#include <thread>

namespace Detail
{
thread_local Audience::Walk* Audience::innermostWalk = nullptr;

void Member::OnTrackedDestroyed() { audience->Remove (*this); }

Member* Audience::Find (const Trackable& listener) const
{
    for (const auto& member : members)
        if (member->GetTracked() == &listener)
            return member.get();

    return nullptr;
}

void Audience::Add (std::unique_ptr<Member> member, Trackable& listener, bool atFront)
{
    DeleteRemoved();
    member->audience = this;
    member->Track (&listener);
    members.insert (atFront ? members.begin() : members.end(), std::move (member));
    Chain();
}

// From the back, so that a walk finds every member complete.
void Audience::Chain()
{
    Member* next = nullptr;

    for (auto member = members.rbegin(); member != members.rend(); ++member)
    {
        (*member)->next = next;
        next = member->get();
    }

    first = next;
}

void Audience::Remove (const Trackable& listener)
{
    if (auto* member = Find (listener))
        Remove (*member);
}

void Audience::RemoveAll()
{
    const auto isListening = [] (const auto& member) { return ! member->removed; };

    for (auto next = members.begin(); next != members.end();)
    {
        Remove (**next);
        next = std::find_if (members.begin(), members.end(), isListening);
    }
}

void Audience::Remove (Member& member)
{
    member.removed = true;
    member.Track (nullptr);

    int ownCalls = 0;

    for (auto* walk = innermostWalk; walk != nullptr; walk = walk->outer)
        ownCalls += walk->current == &member ? 1 : 0;

    while (member.numCalls > ownCalls)
        std::this_thread::yield();

    DeleteRemoved();
}

// A removed member stays in the chain until no walk is under way, which could lose its way to the members behind it.
void Audience::DeleteRemoved()
{
    if (numWalks > 0)
        return;

    for (auto member = members.begin(); member != members.end();)
    {
        if (! (*member)->removed)
        {
            ++member;
            continue;
        }

        removedMembers.push_back (std::move (*member));
        member = members.erase (member);
    }

    Chain();

    if (numWalks == 0) // none has begun before they left the chain
        removedMembers.clear();
}

Audience::Walk::Walk (std::shared_ptr<Audience> audienceToWalk)
    : audience (std::move (audienceToWalk)), outer (std::exchange (innermostWalk, this))
{
    ++audience->numWalks;
}

Audience::Walk::~Walk()
{
    Leave();
    innermostWalk = outer;
    --audience->numWalks;
}

void Audience::Walk::Leave()
{
    if (current != nullptr)
        --current->numCalls;
}

Member* Audience::Walk::Next()
{
    auto* next = ! started ? audience->first.load() : current != nullptr ? current->next.load() : nullptr;
    started = true;
    Leave();

    for (; next != nullptr; next = next->next)
    {
        ++next->numCalls; // before the look at its mark, which whoever removes it sets before the look at this

        if (! next->removed)
            break;

        --next->numCalls;
    }

    return current = next;
}
} // namespace Detail
