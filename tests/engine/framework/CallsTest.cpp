// Events, names, timers and queues.

#include "engine/framework/Hub.h"
#include "engine/framework/Singletons.h"
#include "support/RealtimeProbe.h"

#include <gmock/gmock.h>

#include <numeric>
#include <thread>

using namespace Ostrak;

TEST (Events, SubscribersMayFireAndLeaveDuringAFiring)
{
    picoevents::Event<> event;
    picoevents::ScopedCallbacksHolder staying, leaving;
    std::string calls;

    leaving.add (event,
                 [&]
                 {
                     leaving.clearCallbacks();
                     calls += 'B';
                 });
    staying.add (event, [&] { calls += 'C'; });
    staying.add (
        event,
        [&]
        {
            if ((calls += 'A') == "A")
                event.fire();
        },
        true);

    event.fire();
    event.enabled = false;
    event.fire();

    EXPECT_EQ (calls, "AABCC");
    EXPECT_EQ (event.size(), 2u);
}

TEST (Events, SubscriptionsAndQueuedFiringsMayOutliveTheirEvent)
{
    LocalEvents hub;
    picoevents::ScopedCallbacksHolder holder;
    auto event = std::make_unique<picoevents::Event<int>>();
    int sum = 0;
    holder.add (*event, [&] (int value) { sum += value; });

    hub.getUiQueue()->fireAsync (event.get(), 1);
    hub.getUiQueue()->fireAsync (event.get(), 10, true);
    EXPECT_EQ (sum, 1);

    hub.getMainTimer()->tick();
    hub.getUiQueue()->fireAsync (event.get(), 100, true);
    event.reset();
    hub.getUiQueue()->flush();
    EXPECT_EQ (sum, 11);
}

TEST (Registry, ATakenNameIsChangedAndASuccessorStays)
{
    struct Named : ObjectWithUID<Named>
    {
        using ObjectWithUID::ObjectWithUID;
    };

    Named::UidRegistry registry;
    registry.rename = [] (std::string const& uid) { return uid + "_"; };
    auto first = std::make_unique<Named> (&registry, "a");
    Named second (&registry, "a");
    EXPECT_EQ (second.getUid(), "a_");

    registry.items.clear();
    second.setUid ("a");
    first.reset();
    EXPECT_EQ (registry.find ("a"), &second);

    Named const earlier (nullptr, ""), later (nullptr, "");
    EXPECT_EQ (earlier.getUid().size(), 14u);
    EXPECT_NE (earlier.getUid(), later.getUid());
}

TEST (Random, StartsWithKnownNumbers)
{
    globalRandomState = 568731;
    for (unsigned const expected : { 42542u, 21078u, 41941u })
        EXPECT_EQ (nextRandom() >> 16, expected);
}

TEST (MainTimer, CallsRunUntilTheyDeclineThrowOrAreCancelled)
{
    MainTimer::CallID outliving;
    MainTimer timer;
    std::string calls;

    outliving = timer.scheduleCall (
        [&] (void*&)
        {
            calls += 'r';
            timer.tick();
            return true;
        },
        0, "repeats");
    auto const once = timer.scheduleCall (
        [&] (void*&)
        {
            calls += 'o';
            return false;
        },
        0, "once");
    auto const throwing = timer.scheduleCall (
        [&] (void*&) -> bool
        {
            calls += 't';
            throw 1;
        },
        0, "throws");
    auto later = timer.scheduleCall (
        [&] (void*&)
        {
            calls += 'l';
            return true;
        },
        3600000, "later");
    timer.scheduleCall (
        [&] (void*&)
        {
            calls += 'x';
            return true;
        },
        0, "handle dropped");

    timer.tick();
    timer.tick();
    timer.cancelCall (later, true);

    EXPECT_EQ (calls, "rotrl");
    EXPECT_TRUE (outliving && ! once && ! throwing && ! later);
}

TEST (CallRing, AFullRingDropsItsOldestCalls)
{
    CallRing ring;
    std::vector<size_t> called, expected (1024);
    std::iota (expected.begin(), expected.end(), 6);

    {
        RealtimeProbe const probe;

        for (size_t i = 0; i < 1030; ++i)
            ring.post ([] (void* list, void* number)
                       { static_cast<std::vector<size_t>*> (list)->push_back ((size_t) number); },
                       &called, (void*) i);

        EXPECT_EQ (probe.GetAllocations() + probe.GetLocks(), 0);
    }

    ring.run();
    EXPECT_EQ (called, expected);
}

TEST (HubThreads, CallsFromOtherThreadsArriveWithTheTimer)
{
    constexpr int numCalls = 200, numThreads = 4;
    LocalEvents hub;
    int count = 0;
    std::vector<std::thread> threads;

    auto const post = [&]
    {
        for (int i = 0; i < numCalls; ++i)
        {
            hub.callOnUiThread ([] (void* counter, void*) { ++*static_cast<int*> (counter); }, &count, nullptr);
            hub.getUiQueue()->callOrPost ([&] { ++count; });
        }
    };

    for (int i = 0; i < numThreads; ++i)
        threads.emplace_back (post);

    for (auto& thread : threads)
    {
        hub.getMainTimer()->tick();
        thread.join();
    }

    hub.getMainTimer()->tick();
    EXPECT_EQ (count, 2 * numCalls * numThreads);
}

TEST (PoolThreads, NoObjectIsHandedOutTwice)
{
    struct Item
    {
        int owner = 0;
    };
    LockFreePtrVectorPool<Item> pool (1);

    auto const work = [&] (int id)
    {
        for (int i = 0; i < 20000; ++i)
        {
            Item* const items[] = { pool.acquire(), pool.acquire() };
            for (auto* item : items)
                ASSERT_EQ (std::exchange (item->owner, id), 0);
            for (auto* item : items)
            {
                item->owner = 0;
                pool.release (item);
            }
        }
    };

    std::thread first (work, 1), second (work, 2);
    work (3);
    first.join();
    second.join();

    EXPECT_EQ (pool.getInUse(), 0u);
    EXPECT_EQ (LockFreePtrVectorPool<Item> (0).acquire(), nullptr);
}
