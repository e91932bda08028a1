// How a plug-in reaches beyond itself: to another plug-in, to modulators, and to the UI thread's timer.
#pragma once

#include "engine/plugins/Plugin.h"

#include <chrono>
#include <deque>

namespace Vto
{

/** Another plug-in, named by its uid in the saved state. The link follows a rename, and empties itself before the
    target is destroyed. */
class AnyPluginLink
{
public:
    explicit AnyPluginLink (VtoPlugin& owner);
    virtual ~AnyPluginLink();

    /** A uid that nobody has yet is kept. */
    void connect (std::string const& newUid);

    /** Looks the uid up again: in finishLoading (1). */
    void resolve();

    /** To be saved; empty for none. */
    std::string const& getUid() const { return uid; }

    std::function<void()> onTargetLeft; // the link is empty by then

protected:
    virtual void attach (VtoPlugin* target) = 0;

    VtoPlugin& owner;
    std::string uid;

private:
    void targetLeft();

    VtoPlugin* attached = nullptr;
    picoevents::ScopedCallbacksHolder subscriptions;
};

template <class T>
class PluginLink : public AnyPluginLink
{
public:
    using AnyPluginLink::AnyPluginLink;

    /** Null when the target is absent, gone or of another type. Good for the length of a block. */
    T* get() const { return plugin; }

private:
    void attach (VtoPlugin* target) override { plugin = dynamic_cast<T*> (target); }

    std::atomic<T*> plugin { nullptr };
};

/** The second base of a type that publishes values to modulators. */
class VtoQmodSource
{
public:
    /** Reads and writes like a float, from any thread. */
    class Value
    {
    public:
        explicit Value (float initial) : value (initial) {}

        void operator= (float newValue) { value.store (newValue, std::memory_order_relaxed); }
        operator float() const { return value.load (std::memory_order_relaxed); }

    private:
        std::atomic<float> value;
    };

    virtual ~VtoQmodSource() = default;

    /** In the constructor only. Answers the value's index. */
    size_t addQmodValue (std::string const& name, float initial = 0);

    std::deque<Value> values;
    std::vector<std::string> names;
};

/** Moves a parameter of the plug-in's own, as a switch that goes out by itself, and lets the host know. Any thread. */
template <int index>
void moveOwnParameter (VtoPlugin& plugin, float value)
{
    plugin.setParameter (index, value);
    plugin.callOnUiThread (
        [] (VtoPlugin& moved)
        { moved.hub()->setParameterRequested.fire (moved.getUid(), index, moved.getParameter (index)); });
}

/** Heavy work that runs on the UI thread, once, a while after the last of a burst of triggers. */
class ThrottledAction
{
public:
    ThrottledAction (VtoPlugin& owner, std::function<void()> action);

    /** Any thread; neither locks nor allocates. A trigger during the action brings another run. */
    void trigger (unsigned delayMs);
    bool isPending() const { return due.load() != never; }

private:
    using Clock = std::chrono::steady_clock;
    static constexpr Clock::time_point never = Clock::time_point::max();

    bool runWhenDue (void*&);

    std::function<void()> action;
    std::atomic<Clock::time_point> due { never };
    Ostrak::MainTimer::CallID call; // cancelled when it goes
};

} // namespace Vto
