#pragma once

// A part of JUCE's VST3 wrapper, which includes it behind its own headers.

#include <map>

DEF_CLASS_IID (Steinberg::Linux::ITimerHandler)

/** While editors are open, the event loop of one of them carries the messages and windows of all instances. Otherwise a
    thread of the plug-in's own does. */
class HostLoops final : public Steinberg::Linux::IEventHandler, public Steinberg::Linux::ITimerHandler
{
public:
    /** An editor now stands in this frame, or in none. Its loop goes with its frame, which the host may delete next. */
    void Follow (const Steinberg::IPlugView& editor, Steinberg::IPlugFrame* frame)
    {
        void* loop = nullptr;
        if (frame != nullptr)
            frame->queryInterface (Loop::iid, &loop);

        loops.erase (&editor);
        if (loop != nullptr)
            loops[&editor] = static_cast<Loop*> (loop);
        Use (loops.empty() ? nullptr : loops.begin()->second);
    }

    void PLUGIN_API onFDIsSet (int connection) override
    {
        if (used == nullptr)
            return; // the host has forgotten to let go

        TakeMessages();
        juce::LinuxEventLoopInternal::invokeEventLoopCallbackForFd (connection);
    }

    // Some hosts watch a connection only until its first event.
    void PLUGIN_API onTimer() override
    {
        for (const auto connection : juce::LinuxEventLoopInternal::getRegisteredFds())
            onFDIsSet (connection);
    }

    Steinberg::tresult PLUGIN_API queryInterface (const Steinberg::TUID id, void** result) override
    {
        return juce::testForMultiple (*this, id, juce::UniqueBase<IEventHandler>(), juce::UniqueBase<ITimerHandler>())
            .extract (result);
    }

    Steinberg::uint32 PLUGIN_API addRef() override { return 1; }
    Steinberg::uint32 PLUGIN_API release() override { return 1; }

private:
    using Loop = Steinberg::Linux::IRunLoop;
    using OwnThread = juce::SharedResourcePointer<juce::MessageThread>;

    void Use (Loop* next)
    {
        if (next == used)
            return;

        if (used != nullptr)
        {
            used->unregisterEventHandler (this);
            used->unregisterTimer (this);
        }

        used = next;
        if (used == nullptr)
            return OwnThread()->start();

        for (const auto connection : juce::LinuxEventLoopInternal::getRegisteredFds())
            used->registerEventHandler (this, connection);
        used->registerTimer (this, 20); // ms, in which a knob still turns smoothly
        TakeMessages();
    }

    // From the plug-in's own thread to this one.
    void TakeMessages()
    {
        auto& messages = *juce::MessageManager::getInstance();
        if (messages.isThisTheMessageThread())
            return;

        OwnThread()->stop();
        messages.setCurrentThreadAsMessageThread();
    }

    std::map<const Steinberg::IPlugView*, Loop*> loops;
    Loop* used = nullptr;
};

inline HostLoops hostLoops;
