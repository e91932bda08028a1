// Usage statistics: names of events under a random id. Nothing identifies the user or the machine, and nothing is
// sent unless the build or the settings name an address and a key.
#pragma once

#include "wrapper/threading/Signals.h"

#include <juce_data_structures/juce_data_structures.h>

namespace Analytics
{
class Session
{
public:
    Session (const juce::String& product, const juce::String& version, const juce::String& address,
             const juce::String& key);
    ~Session();

    // False until loaded. What was tracked before it turns false is still sent.
    ConstProperty<bool, void, LockingPolicies::RecursiveMutexLocking> enabled;

    void Start();

    // Allows a second for sending what waits.
    void End();

    // Any thread but the audio thread.
    void Track (const juce::String& event);

    // The youngest living session.
    static Session* GetCurrent();

private:
    class Reporter;

    std::string Describe (const juce::String& event) const;

    const juce::String product, version, address, key;
    const juce::String distinctId = juce::Uuid().toDashedString();
    std::mutex mutex;
    std::unique_ptr<Reporter> reporter;
    bool started = false, ended = false;
};

void LoadEnabledSetting (Session&, juce::PropertySet&);
void StoreEnabledSetting (Session&, juce::PropertiesFile&);

// Tracks "category.name" on the current session when it goes out of scope.
class ScopedEvent
{
public:
    ScopedEvent (const juce::String& category, const juce::String& name) : event (category + "." + name) {}
    ~ScopedEvent();

private:
    const juce::String event;

    JUCE_DECLARE_NON_COPYABLE (ScopedEvent)
};
} // namespace Analytics
