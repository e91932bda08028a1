#pragma once

#include <juce_events/juce_events.h>

namespace juce
{
// JUCE's public way to turn the loop by hand comes only with modal loops, which a plug-in must not have.
bool dispatchNextMessageOnSystemQueue (bool returnIfNoPendingMessages);
} // namespace juce

/** Delivers messages and timer calls until the condition holds; false when the time ran out first. */
template <class Condition>
bool RunMessagesUntil (Condition&& holds, int timeoutMs = 20000)
{
    const auto end = juce::Time::getMillisecondCounterHiRes() + timeoutMs;

    while (! holds())
    {
        if (juce::Time::getMillisecondCounterHiRes() > end)
            return false;

        if (! juce::dispatchNextMessageOnSystemQueue (true))
            juce::Thread::sleep (1);
    }

    return true;
}

inline void RunMessagesFor (int milliseconds)
{
    RunMessagesUntil ([] { return false; }, milliseconds);
}

/** Delivers everything that has been posted so far. */
inline void RunPendingMessages()
{
    const auto reached = std::make_shared<bool> (false);
    juce::MessageManager::callAsync ([reached] { *reached = true; });
    RunMessagesUntil ([&] { return *reached; });
}
