#pragma once

#include "engine/shell/PluginInterface.h"
#include "wrapper/PluginInterfaces.h"

#include <juce_audio_processors/juce_audio_processors.h>

#include <atomic>
#include <mutex>

// One parameter of the engine as the host sees it. The value goes straight to the engine, from any thread. What
// describes the parameter the engine tells one thread at a time, so a copy answers the host.
class EngineParameter : public juce::AudioPluginInstance::HostedParameter
{
public:
    // In all instances. A write takes no time to speak of.
    static inline std::atomic<int> numWritesUnderWay { 0 };

    // Whoever holds the mutex may ask the engine what its UI thread may.
    EngineParameter (Vto::PluginInterface&, std::recursive_mutex& engineMutex, int index);

    // Message thread: renews the copy, and tells the host of a value that it has not heard yet.
    void Refresh();

    // Any thread: the same for a host that reads the value itself.
    void TakeAsAnnounced();

    // Any thread. The framework tells its listeners under a lock that the message thread keeps while the host takes an
    // edit, so the news waits for `AnnounceWaiting`, which the message thread calls.
    void AnnounceFromEngine (float value) { waitingValue = LimitParameterValue (value); }
    void AnnounceWaiting();

    // Rendering thread, ahead of a block: from that frame of it on. True when the listeners have not heard the value
    // that is left at the end of the block.
    bool Automate (float value, int frame, bool isLastInBlock);

    // Rendering thread, behind the block: the engine has taken up all of that.
    void EndAutomation()
    {
        if (IsAwaited (automation))
            ++automation;
    }

    // Hosts store automation under it, so the engine's parameters must keep their order for good.
    juce::String getParameterID() const override { return juce::String (index); }

    float getValue() const override;
    void setValue (float) override;
    float getDefaultValue() const override { return defaultValue; }
    juce::String getName (int maximumLength) const override;
    juce::String getLabel() const override { return {}; }
    int getNumSteps() const override;
    bool isDiscrete() const override { return steps >= 2; }
    bool isAutomatable() const override { return automatable; }
    bool isMetaParameter() const override { return drivesOthers; }
    juce::String getText (float value, int maximumLength) const override;
    float getValueForText (const juce::String&) const override;

private:
    static constexpr float nothingWaits = -1;

    static bool IsAwaited (unsigned automation) { return automation % 2 != 0; }

    void ReadDescription();
    void Announce (float value);

    Vto::PluginInterface& engine;
    std::recursive_mutex& engineMutex;
    const int index;

    mutable std::mutex nameMutex;
    juce::String name;
    std::atomic<float> defaultValue { 0.0f };
    std::atomic<int> steps { 0 };
    std::atomic<bool> automatable { true }, drivesOthers { false };
    std::atomic<float> announcedValue, waitingValue { nothingWaits };
    std::atomic<unsigned> automation { 0 }; // odd while a block is to take up what the host has written
};

// The engine's texts come from content files, which need not be valid UTF-8.
inline juce::String FromEngineText (const std::string& text)
{
    return juce::String::createStringFromData (text.data(), static_cast<int> (text.size()));
}
