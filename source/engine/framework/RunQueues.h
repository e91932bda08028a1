// The ways a call gets to another thread or to a later time. None of them has a thread of its own.

#pragma once

#include "engine/framework/Events.h"

#include <array>
#include <atomic>
#include <deque>
#include <functional>
#include <memory>
#include <mutex>
#include <string>
#include <thread>
#include <vector>

namespace Ostrak
{
class UiThreadRunnableChecker
{
public:
    void recordCurrentThread();
    bool isUiThread() const; // false while no thread is recorded

    std::atomic<bool> directCalls { false }; // while set, waiting calls are left alone
private:
    std::atomic<std::thread::id> uiThread {};
};

/** Periodic calls on the UI thread. Any thread schedules and cancels; a call that throws is dropped. */
class MainTimer
{
public:
    using Call = std::function<bool (void*& user)>; // false: do not call again
    struct Entry;

    /** The call stays scheduled for as long as its handle lives, which may be longer than the timer. */
    class CallID
    {
    public:
        CallID() = default;
        CallID (CallID&&) noexcept = default;
        CallID& operator= (CallID&& other) noexcept; // cancels the call it held
        ~CallID() { cancel(); }
        void cancel();
        explicit operator bool() const; // a call is scheduled
    private:
        friend class MainTimer;
        std::shared_ptr<Entry> entry;
    };

    /** Period 0 runs at every tick. The name is for the reader of the call. */
    CallID scheduleCall (Call call, unsigned periodMs, std::string const& name, void* user = nullptr);
    template <class T>
    CallID scheduleCall (T* object, bool (T::*member) (void*&), unsigned periodMs, std::string const& name,
                         void* user = nullptr)
    {
        return scheduleCall (Call ([object, member] (void*& u) { return (object->*member) (u); }), periodMs, name,
                             user);
    }

    void cancelCall (CallID& call, bool runOnce);
    void tick();

private:
    std::mutex mutex;
    std::vector<std::shared_ptr<Entry>> entries;
};

/** Calls as a function and two pointers. Any thread posts, without lock or allocation; a full ring drops its oldest. */
class CallRing
{
public:
    using Function = void (*) (void* first, void* second);

    CallRing();
    void post (Function function, void* first, void* second);
    void run(); // oldest first, also those posted meanwhile

private:
    struct Call
    {
        Function function = nullptr;
        void *first = nullptr, *second = nullptr;
    };
    struct Slot
    {
        std::atomic<size_t> turn { 0 };
        Call call;
    };

    Slot* claim (std::atomic<size_t>& cursor, size_t lead, size_t& position);
    bool push (Call const& call);
    bool pop (Call& call);

    static constexpr size_t numSlots = 1024;
    std::array<Slot, numSlots> slots;
    std::atomic<size_t> writeCursor { 0 }, readCursor { 0 };
};

class Runnable
{
public:
    virtual ~Runnable() = default;
    virtual void run() = 0;
};

class LambdaToDelegate : public Runnable
{
public:
    explicit LambdaToDelegate (std::function<void()> f) : function (std::move (f)) {}
    void run() override { function(); }

private:
    std::function<void()> function;
};

template <class T>
class PicoeventRunnableAdaptor : public Runnable
{
public:
    PicoeventRunnableAdaptor (picoevents::Event<T>* e, T a) : event (e), lifetime (e->getLifetime()), argument (a) {}
    void run() override
    {
        if (! lifetime.expired())
            event->fire (argument);
    }

private:
    picoevents::Event<T>* event;
    std::weak_ptr<void> lifetime;
    std::decay_t<T> argument;
};

/** Calls for the UI thread. It grows as needed: a poster that waited for room could be the very audio thread
    that the UI thread waits for. */
class AsyncRunnableQueue
{
public:
    explicit AsyncRunnableQueue (UiThreadRunnableChecker const& c) : checker (c) {}
    void callOrPost (std::function<void()> const& call, bool forceDefer = false);
    void post (std::unique_ptr<Runnable> runnable);
    bool runPending(); // always true, for the timer

protected:
    UiThreadRunnableChecker const& checker;

private:
    std::mutex mutex;
    std::deque<std::unique_ptr<Runnable>> pending;
};

class GlobalEventsQueue : public AsyncRunnableQueue
{
public:
    GlobalEventsQueue (UiThreadRunnableChecker const& c, MainTimer& t) : AsyncRunnableQueue (c), timer (t) {}

    void startTimer();
    void flush(); // runs what waits now

    /** From any thread. A queued firing whose event is gone by then does nothing. */
    template <class T>
    void fireAsync (picoevents::Event<T>* event, T argument, bool force = false)
    {
        if (! event->enabled || event->size() == 0)
            return;
        if (! force && checker.isUiThread())
            event->fire (argument);
        else
            post (std::make_unique<PicoeventRunnableAdaptor<T>> (event, argument));
    }

private:
    MainTimer& timer;
    MainTimer::CallID timerCall;
};
} // namespace Ostrak
