/*
 * Checks how tracking pointers, signals, properties and notifiers behave when listeners, objects
 * or the sources themselves go away, also in the middle of a call. Listeners leave a trace in a
 * vector or string, and a test compares that trace with the exact order and number of calls it
 * expects. The last two tests run a second thread against the first, to check what a notifier and
 * a property with a locking policy promise across threads.
 */
#include "wrapper/threading/Signals.h"

#include "support/RealtimeProbe.h"

#include <gmock/gmock.h>

#include <cmath>

using testing::ElementsAre;

namespace
{
struct Recorder : TypedSignalListener<void>
{
    void Hear (int value) { heard.push_back (value); }
    // Takes no argument, so it can listen to a signal of any type; the -1 marks its calls among
    // the values from Hear.
    void Ring() { heard.push_back (-1); }

    std::vector<int> heard;
};

struct Observer : Trackable
{
    void OnEvent (int value) { call (value); }

    std::function<void (int)> call;
};
} // namespace

TEST (Tracking, PointersFollowTheirObjectButNotItsCopies)
{
    auto object = std::make_unique<Recorder>();
    const TrackingPointer<Recorder> first (object.get());
    TrackingPointer<Recorder> assigned;
    {
        // The copy and the twin both end with this block. The assigned pointer must go on tracking
        // without the pointer it came from, and the end of a copied object must not clear pointers
        // to the original.
        const auto copy = first;
        assigned = copy;
        const Recorder twin (*object);
    }
    EXPECT_EQ (first.Get(), object.get());
    EXPECT_EQ (assigned.Get(), object.get());

    object.reset();
    EXPECT_FALSE (first);
    EXPECT_FALSE (assigned);
}

TEST (Tracking, APointerFollowsASingletonsHolder)
{
    auto* holder = new SingletonDeletedAtShutdown<std::string>;
    const TrackingPointer<std::string> text (holder);
    EXPECT_EQ (text.Get(), &holder->object);

    delete holder;
    EXPECT_FALSE (text);
}

TEST (Signal, ConnectionsCanBeBlockedAndEnded)
{
    Recorder recorder;
    auto signal = std::make_unique<Signal<int>>();
    auto hear = signal->Connect (&Recorder::Hear, &recorder);
    // The returned connection is dropped here, yet Ring stays connected: discarding the handle
    // doesn't disconnect.
    signal->Connect (&Recorder::Ring, &recorder);

    signal->Emit (1);
    hear.SetBlocked (true);
    signal->Emit (2);
    hear.SetBlocked (false);
    signal->Emit (3);
    signal->DisconnectListener (recorder);
    signal->Emit (4);
    // Emit (1) adds 1 and -1, the blocked Emit (2) only -1, Emit (3) adds 3 and -1, and Emit (4)
    // finds no listener left.
    EXPECT_THAT (recorder.heard, ElementsAre (1, -1, -1, 3, -1));
    EXPECT_FALSE (hear.IsConnected());

    hear = signal->Connect (&Recorder::Hear, &recorder);
    signal.reset();
    EXPECT_FALSE (hear.IsConnected());
    // Disconnecting must also be harmless once the signal is gone.
    hear.Disconnect();
}

TEST (Signal, AWalkSurvivesWhatItsListenersDo)
{
    auto signal = std::make_unique<Signal<void>>();
    Trackable owner;
    auto dying = std::make_unique<Trackable>();
    SignalConnection skipped;
    std::string calls;

    const auto destroyTheSignal = [&]
    {
        calls += "d";
        // Connected to a signal that ends on the next line, so it must not be called.
        signal->Connect (owner, [&] { calls += "never"; });
        signal.reset();
    };

    // Forty characters exceed the small-string buffer of the usual standard libraries, so the name
    // is on the heap. Reading it after the owner's end shows that the running callable is kept
    // until it returns.
    signal->Connect (*dying, [&, name = std::string (40, 'a')] { dying.reset(), calls += name[0]; });
    signal->Connect (owner, [&] { calls += "b", skipped.Disconnect(), signal->Connect (owner, destroyTheSignal); });
    skipped = signal->Connect (owner, [&] { calls += "never"; });
    signal->Connect (owner, [&] { calls += "c"; });

    signal->Emit();
    // The listener that "b" connects during the walk is still reached by it, after "c"; the one
    // that "b" disconnects is passed over.
    EXPECT_EQ (calls, "abcd");
}

TEST (Property, FloatsCompareBitForBit)
{
    Property<float> property (0.0f);
    Recorder recorder;
    property.Connect (&Recorder::Ring, &recorder);

    // -0.0f equals 0.0f in a comparison but has other bits, so it counts as a change. NAN never
    // equals itself, yet setting the same bits again is none, so the count stays at 2.
    for (const auto& [value, calls] : { std::pair (0.0f, 0u), { -0.0f, 1u }, { NAN, 2u }, { NAN, 2u } })
    {
        property.Set (value);
        EXPECT_EQ (recorder.heard.size(), calls) << value;
    }
}

TEST (Property, EveryListenerHearsTheStoredValueLast)
{
    Property<int> property;
    Recorder behind, changes;
    property.Connect (behind, [&] (int value) { property.Set (value == 1 ? 2 : value); });
    property.Connect (&Recorder::Hear, &behind);
    property.ConnectOldNew (changes, [&] (int previous, int now) { changes.Hear (previous), changes.Hear (now); });

    property.Set (1);
    // The nested Set (2) runs inside Set (1). Hear gets 2 from each of them, not the outdated 1,
    // and the listener for old and new values hears a single change from 0 to 2.
    EXPECT_THAT (behind.heard, ElementsAre (2, 2));
    EXPECT_THAT (changes.heard, ElementsAre (0, 2));
}

TEST (Property, BindingsKeepLimitsAndEndWithEitherSide)
{
    Property<int> free;
    auto limited = std::make_unique<Value<int>> (0, 0, 10);
    // The two bindings form a loop, which ends because setting an equal value tells nobody. With
    // 37, the limited side stores 10 and sends it back, so the free side ends at 10 as well.
    ConnectMemberListener (free, &Property<int>::Set, *limited);
    ConnectMemberListener (*limited, &Property<int>::Set, free);
    Recorder recorder;
    limited->Connect (&Recorder::Hear, &recorder);

    free.Set (3);
    limited->Set (4);
    EXPECT_EQ (free.Get(), 4);
    free.Set (37);
    EXPECT_EQ (free.Get(), 10);
    EXPECT_THAT (recorder.heard, ElementsAre (3, 4, 10));

    limited.reset();
    free.Set (37);
    EXPECT_EQ (free.Get(), 37);
}

TEST (Property, CallsItsOwnerToFilterAndToTell)
{
    struct Widget : EnableableBase<LockingPolicies::RecursiveMutexLocking>
    {
        // Disabling sets 9, which RoundDown turns into 8 by clearing the lowest bit.
        void OnEnabledChanged (bool now) override { even.Set (now ? 5 : 9); }
        int RoundDown (int value) { return value & ~1; }

        Value<int> even { 0, this, &Widget::RoundDown };
    } widget;

    widget.enabled.Set (false);
    EXPECT_EQ (widget.even.Get(), 8);
}

TEST (Property, ATrackingOneTellsOfItsObjectsEnd)
{
    auto former = std::make_unique<Recorder>(), present = std::make_unique<Recorder>();
    TrackingProperty<Recorder> property;
    property.Set (former.get());
    property.Set (present.get());
    std::vector<Recorder*> heard;
    // Connected after both calls of Set, so that only the end of an object can be heard. The
    // former object is no longer tracked and must end unheard.
    property.Connect (property, [&] (Recorder* object) { heard.push_back (object); });

    former.reset();
    EXPECT_TRUE (heard.empty());
    present.reset();
    EXPECT_THAT (heard, ElementsAre (nullptr));
}

TEST (Notifier, CallsEachListenerOnceInOrder)
{
    Notifier<Observer, LockingPolicies::SpinLockLocking> notifier;
    std::string calls;
    Observer back, front;
    back.call = [&] (int) { calls += "b"; };
    front.call = [&] (int) { calls += "f", notifier.RemoveListener (&front); };
    notifier.AddListener (&back);
    // Adding a listener again must not make it be called twice. The flag puts a listener ahead of
    // those already there, which is why "f" comes before "b".
    notifier.AddListener (&back, true);
    notifier.AddListener (&front, true);
    {
        // Its function is empty and would throw if it were called, so the notifier has to forget
        // it at the end of the block.
        Observer dead;
        notifier.AddListener (&dead);
    }

    // Starts counting after the setup, so the figures cover the notifications and the removal that
    // front makes from within its own callback.
    const RealtimeProbe probe;
    notifier.Notify (&Observer::OnEvent, 1);
    notifier.Notify (&Observer::OnEvent, 2);
    EXPECT_EQ (probe.GetAllocations() + probe.GetLocks(), 0);
    EXPECT_EQ (calls, "fbb");
}

TEST (NotifierThreads, RemovalWaitsForACallbackUnderWay)
{
    Notifier<Observer, LockingPolicies::SpinLockLocking> notifier;
    std::atomic<bool> done { false }, entered { false }, inside { false };
    std::thread audio (
        [&]
        {
            for (; ! done; std::this_thread::yield())
                notifier.Notify (&Observer::OnEvent, 0);
        });

    for (int round = 0; round < 50; ++round)
    {
        Observer observer;
        // Sets inside before entered, so whoever sees entered knows that inside was set. The sleep
        // makes it likely that the removal meets a running callback.
        observer.call = [&] (int) { entered = inside = true, juce::Thread::sleep (1), inside = false; };
        // Reset before the listener is added, as the other thread may call it at once.
        entered = false;
        notifier.AddListener (&observer);

        while (! entered)
            std::this_thread::yield();

        // The observer ends with this round, so the removal may return only when no callback is
        // using it.
        notifier.RemoveListener (&observer);
        EXPECT_FALSE (inside);
    }

    done = true;
    audio.join();
}

TEST (PropertyThreads, ListenersRunUnderTheMutex)
{
    Property<int, LockingPolicies::RecursiveMutexLocking> property;
    Recorder recorder;
    property.Connect (&Recorder::Hear, &recorder);

    const auto count = [&] (int step)
    {
        for (int i = 1; i <= 1000; ++i)
            property.Set (i * step);
    };

    // One thread sets 1 to 1000 and the other -1 to -1000. No value occurs twice and none is the
    // initial 0, so every Set is a change however the threads interleave: 2000 calls. The vector
    // has no lock of its own and relies on the property's mutex.
    std::thread other (count, -1);
    count (1);
    other.join();
    EXPECT_EQ (recorder.heard.size(), 2000u);
    EXPECT_EQ (recorder.heard.back(), property.Get());
}
