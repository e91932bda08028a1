#pragma once

// Becomes a part of JUCE's VST3 wrapper (see cmake/Juce.cmake).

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
        loops.erase (&editor);
        if (const Steinberg::FUnknownPtr<Loop> loop { frame })
            loops[&editor] = loop;
        Use (loops.empty() ? nullptr : loops.begin()->second.get());
    }

    /** An editor is gone. Until then the messages stay with the host's thread, even without a loop: closing the editor
        would have to wait for another thread, which may be waiting for the host. */
    void Leave (const Steinberg::IPlugView& editor)
    {
        Follow (editor, nullptr);
        if (used == nullptr && ! OwnThread()->isRunning())
            OwnThread()->start();
    }

    void PLUGIN_API onFDIsSet (int connection) override
    {
        if (used == nullptr)
            return; // a host may call once more after it was told not to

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
            return;

        for (const auto connection : juce::LinuxEventLoopInternal::getRegisteredFds())
            used->registerEventHandler (this, connection);
        used->registerTimer (this, 20); // ms, so that a knob still turns smoothly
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

    std::map<const Steinberg::IPlugView*, Steinberg::IPtr<Loop>> loops;
    Steinberg::IPtr<Loop> used;
};

inline HostLoops hostLoops;
