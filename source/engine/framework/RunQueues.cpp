#include "engine/framework/RunQueues.h"

#include <algorithm>
#include <chrono>

namespace Ostrak
{
namespace
{
using Clock = std::chrono::steady_clock;

// Whoever runs a queue did not write its calls, and has the next ones to serve.
template <class F>
void runSwallowingExceptions (F&& call) noexcept
{
    try
    {
        call();
    }
    catch (...)
    {
    }
}
} // namespace

void UiThreadRunnableChecker::recordCurrentThread() { uiThread = std::this_thread::get_id(); }

bool UiThreadRunnableChecker::isUiThread() const { return uiThread.load() == std::this_thread::get_id(); }

struct MainTimer::Entry
{
    void runIfDue()
    {
        if (cancelled || Clock::now() - lastRun < period)
            return;

        bool again = false;
        runSwallowingExceptions ([&] { again = call (user); });
        lastRun = Clock::now();

        if (! again)
            cancelled = true;
    }

    Call call;
    void* user = nullptr;
    std::chrono::milliseconds period {};
    Clock::time_point lastRun = Clock::now();
    std::atomic<bool> cancelled { false };
};

MainTimer::CallID& MainTimer::CallID::operator= (CallID&& other) noexcept
{
    if (this != &other)
    {
        cancel();
        entry = std::move (other.entry);
    }

    return *this;
}

void MainTimer::CallID::cancel()
{
    if (auto const held = std::move (entry))
        held->cancelled = true;
}

MainTimer::CallID::operator bool() const { return entry != nullptr && ! entry->cancelled; }

MainTimer::CallID MainTimer::scheduleCall (Call call, unsigned periodMs, std::string const& name, void* user)
{
    CallID id;
    id.entry = std::make_shared<Entry>();
    id.entry->call = std::move (call);
    id.entry->user = user;
    id.entry->period = std::chrono::milliseconds (periodMs);

    std::lock_guard const guard (mutex);
    entries.push_back (id.entry);
    return id;
}

void MainTimer::cancelCall (CallID& call, bool runOnce)
{
    auto const entry = std::move (call.entry);

    if (entry != nullptr && ! entry->cancelled.exchange (true) && runOnce)
        entry->call (entry->user);
}

void MainTimer::tick()
{
    // A modal loop inside a call would tick again, for this engine or another.
    static thread_local bool ticking = false;
    if (ticking)
        return;

    std::vector<std::shared_ptr<Entry>> present;
    {
        std::lock_guard const guard (mutex);
        present = entries;
        entries.erase (
            std::remove_if (entries.begin(), entries.end(), [] (auto& entry) { return entry->cancelled.load(); }),
            entries.end());
    }

    ticking = true;
    for (auto& entry : present)
        entry->runIfDue();
    ticking = false;
}

// A slot's turn is the position at which it may next be written, or that position plus one while it waits to be read.
CallRing::CallRing()
{
    for (size_t i = 0; i < numSlots; ++i)
        slots[i].turn = i;
}

CallRing::Slot* CallRing::claim (std::atomic<size_t>& cursor, size_t lead, size_t& position)
{
    for (position = cursor;;)
    {
        auto& slot = slots[position % numSlots];
        auto const ahead = (std::ptrdiff_t) (slot.turn - (position + lead));

        if (ahead < 0)
            return nullptr;

        if (ahead > 0)
            position = cursor;
        else if (cursor.compare_exchange_weak (position, position + 1))
            return &slot;
    }
}

bool CallRing::push (Call const& call)
{
    size_t position = 0;
    auto* const slot = claim (writeCursor, 0, position);
    if (slot == nullptr)
        return false;

    slot->call = call;
    slot->turn = position + 1;
    return true;
}

bool CallRing::pop (Call& call)
{
    size_t position = 0;
    auto* const slot = claim (readCursor, 1, position);
    if (slot == nullptr)
        return false;

    call = slot->call;
    slot->turn = position + numSlots;
    return true;
}

void CallRing::post (Function function, void* first, void* second)
{
    // The slot of a full ring may be in the hands of a thread that is not running; we don't wait for it.
    constexpr int maxAttempts = 8;
    Call dropped;

    for (int attempt = 0; attempt < maxAttempts && ! push ({ function, first, second }); ++attempt)
        pop (dropped);
}

void CallRing::run()
{
    for (Call call; pop (call);)
        runSwallowingExceptions ([&] { call.function (call.first, call.second); });
}

void AsyncRunnableQueue::callOrPost (std::function<void()> const& call, bool forceDefer)
{
    if (! forceDefer && checker.isUiThread())
        call();
    else
        post (std::make_unique<LambdaToDelegate> (call));
}

void AsyncRunnableQueue::post (std::unique_ptr<Runnable> runnable)
{
    std::lock_guard const guard (mutex);
    pending.push_back (std::move (runnable));
}

bool AsyncRunnableQueue::runPending()
{
    for (std::unique_lock lock (mutex); ! pending.empty(); lock.lock())
    {
        auto const runnable = std::move (pending.front());
        pending.pop_front();
        lock.unlock();
        runSwallowingExceptions ([&] { runnable->run(); });
    }

    return true;
}

void GlobalEventsQueue::startTimer()
{
    timerCall = timer.scheduleCall ([this] (void*&) { return runPending(); }, 0, {});
}

void GlobalEventsQueue::flush()
{
    timerCall.cancel();
    runPending();
    startTimer();
}
} // namespace Ostrak
