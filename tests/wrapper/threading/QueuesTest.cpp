#include "support/MessageLoop.h"
#include "support/RealtimeProbe.h"
#include "wrapper/threading/AudioThread.h"
#include "wrapper/threading/MessageThread.h"
#include "wrapper/threading/Signals.h"

#include <gtest/gtest.h>

#include <future>
#include <numeric>

namespace
{
struct Poster : ThreadEnqueuer
{
    using ThreadEnqueuer::pendingItems;
    using ThreadEnqueuer::ThreadEnqueuer;
};

struct Queues : testing::Test
{
    QueueItem Note (char name)
    {
        return [this, name] { calls += name; };
    }

    ThreadQueues queues;
    Poster a { queues }, b { queues };
    std::string calls;
};

using QueuesThreads = Queues;
} // namespace

TEST_F (Queues, CancellingRemovesOneOwnersItemsEverywhere)
{
    OutboundQueue outbound ("Test", 4);
    a.PostToMessageThread (Note ('a'));
    b.PostToMessageThread (Note ('b'));
    a.PostToAudioThread (Note ('a'));
    {
        const PerThreadQueues::ScopedThread binding (queues, outbound);
        b.PostToMessageThread (Note ('B'));
        a.PostToMessageThread (Note ('a'));
    }

    EXPECT_EQ (queues.CancelItemsOwnedBy (a.GetOwnerTag()), 3);
    queues.RunAudioQueues();
    queues.RunQueues();
    EXPECT_EQ (calls, "bB");
    EXPECT_EQ (a.pendingItems + b.pendingItems, 0);
}

TEST_F (Queues, AFullOrStoppedQueueRefuses)
{
    for (int i = 0; i < 4096; ++i)
        ASSERT_TRUE (a.PostToAudioThread (Note ('a')));

    EXPECT_FALSE (a.PostToAudioThread (Note ('x')));
    EXPECT_EQ (a.pendingItems, 4096);

    a.PostToMessageThread (Note ('m'));
    queues.StopAudioQueues();
    queues.Stop();
    EXPECT_EQ (calls, std::string (4096, 'a') + "m");
    EXPECT_FALSE (a.PostToAudioThread (Note ('x')));
    EXPECT_FALSE (a.PostToMessageThread (Note ('x')));
    EXPECT_EQ (a.pendingItems, 0);
}

TEST_F (Queues, ItemsMayThrowPostAndDeleteTheirOwner)
{
    auto dying = std::make_unique<Poster> (queues);
    a.PostToMessageThread ([] { throw std::runtime_error ("dropped"); });
    dying->PostToMessageThread ([&] { dying.reset(); });
    dying->PostToMessageThread (Note ('x'));
    a.PostToMessageThread ([&] { a.PostToMessageThread (Note ('2')); });
    a.PostToMessageThread (Note ('1'));

    queues.RunQueues();
    EXPECT_EQ (calls, "1");
    queues.RunQueues();
    EXPECT_EQ (calls, "12");
}

TEST_F (Queues, ItemsOutliveTheirOutboundQueue)
{
    {
        OutboundQueue outbound ("Test", 4);
        const PerThreadQueues::ScopedThread binding (queues, outbound);
        a.PostToMessageThread ([&] { queues.RunQueues(), calls += '2'; });
        a.PostToMessageThread (Note ('1'));
    }

    queues.RunQueues();
    EXPECT_EQ (calls, "12");
}

TEST_F (Queues, AConnectorSetsItsPropertyOnTheAudioSide)
{
    Property<int> property;
    AudioThreadForwardingPropertyValueConnector<int, Property<int>> connector (property);
    connector.SetValue (1);
    connector.SetAudioThreadTarget (&a);
    connector.SetValue (2);
    EXPECT_EQ (property.Get(), 1);
    queues.RunAudioQueues();
    EXPECT_EQ (property.Get(), 2);
}

TEST_F (Queues, ABlockRunsAndPostsItemsWithoutAllocatingOrLocking)
{
    const QueueRunner runner (queues);
    AudioThread audio (queues);
    a.PostToAudioThread ([&] { a.PostToMessageThread (Note ('m')); });
    {
        const RealtimeProbe probe;
        const AudioThread::ScopedBlock block (audio);
        EXPECT_EQ (probe.GetAllocations() + probe.GetLocks() + probe.GetWaits(), 0);
    }

    EXPECT_TRUE (RunMessagesUntil ([&] { return calls == "m"; }));
}

TEST_F (QueuesThreads, EditsArriveWhileTheHostDoesNotProcess)
{
    const QueueRunner runner (queues);
    const AudioThread audio (queues);
    a.PostToAudioThread ([&] { a.PostToMessageThread (Note ('m')); });
    EXPECT_TRUE (RunMessagesUntil ([&] { return calls == "m"; }));
}

TEST_F (QueuesThreads, NoItemRunsAfterItsOwnersEnd)
{
    AudioThread audio (queues);
    std::atomic<bool> done { false };
    std::thread host (
        [&]
        {
            for (; ! done; std::this_thread::yield())
                const AudioThread::ScopedBlock block (audio);
        });

    for (int round = 0; round < 50; ++round)
    {
        std::atomic<bool> entered { false };
        auto finished = false;
        auto owner = std::make_unique<Poster> (queues);
        owner->PostToAudioThread (
            [&, poster = owner.get()]
            {
                entered = true;
                juce::Thread::sleep (1);
                poster->PostToMessageThread (Note ('x'));
                finished = true;
            });

        while (! entered)
            std::this_thread::yield();

        owner.reset();
        EXPECT_TRUE (finished);
        queues.RunQueues();
    }

    done = true;
    host.join();
    EXPECT_EQ (calls, "");
}

TEST_F (QueuesThreads, ItemsOfSeveralPostersArriveOnceAndInTheirOrder)
{
    std::vector<int> sent (10000), arrived[3];
    std::iota (sent.begin(), sent.end(), 0);
    std::vector<std::thread> threads;

    for (auto& target : arrived)
        threads.emplace_back (
            [&]
            {
                for (const auto number : sent)
                    while (! a.PostToAudioThread ([&target, number] { target.push_back (number); }))
                        std::this_thread::yield(); // full
            });

    while (a.pendingItems > 0
           || std::any_of (std::begin (arrived), std::end (arrived),
                           [&] (const auto& target) { return target.size() < sent.size(); }))
        queues.RunAudioQueues();

    for (auto& thread : threads)
        thread.join();

    for (const auto& target : arrived)
        EXPECT_EQ (target, sent);
}

TEST (AudioThreads, InstancesThatChangeThreadsLoseNoItem)
{
    struct Instance
    {
        ThreadQueues queues;
        AudioThread audio { queues };
        Poster poster { queues };
        std::vector<int> arrived;
    } instances[2];

    std::vector<int> sent (500);
    std::iota (sent.begin(), sent.end(), 0);
    std::atomic<int> started { 0 }, finished { 0 };

    const auto render = [&] (int place)
    {
        for (const auto block : sent)
        {
            while (started <= block)
                std::this_thread::yield();

            {
                const AudioThread::ScopedBlock scope (instances[(block + place) % 2].audio);
            }
            ++finished;
        }
    };

    std::thread first (render, 0), second (render, 1);

    for (const auto number : sent)
    {
        for (auto& i : instances)
            i.poster.PostToAudioThread (
                [&i, number] { i.poster.PostToMessageThread ([&i, number] { i.arrived.push_back (number); }); });

        for (++started; finished < 2 * started; std::this_thread::yield())
            for (auto& instance : instances)
                instance.queues.RunQueues();
    }

    first.join();
    second.join();

    for (auto& instance : instances)
    {
        instance.queues.RunQueues();
        EXPECT_EQ (instance.arrived, sent);
    }
}

TEST (ThrottledCall, RunsAtOnceWhenIdleAndOtherwiseOnlyTheLatest)
{
    ThrottledCall throttle;
    std::string calls;
    throttle.Enqueue ([&] { calls += 'a'; }, 60.0);
    throttle.Enqueue ([&] { calls += 'x'; }, 60.0);
    EXPECT_EQ (calls, "a");

    throttle.Enqueue ([&] { calls += 'b'; }, 0.05);
    EXPECT_TRUE (RunMessagesUntil ([&] { return calls == "ab"; }));

    throttle.Enqueue ([&] { calls += 'c'; }, 0.0);
    EXPECT_EQ (calls, "abc");
}
