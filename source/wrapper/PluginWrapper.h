// The interface through which editors and data models reach the hosted plug-in.
#pragma once

#include "wrapper/PluginInterfaces.h"
#include "wrapper/threading/Signals.h"
#include "wrapper/threading/ThreadQueues.h"

#include <juce_audio_processors/juce_audio_processors.h>

#include <map>

class PluginWrapper;

// All callbacks but PluginStateChangedOnUIThread may come on the audio thread. A listener therefore calls
// RemoveListener as the first statement of its most derived destructor.
class PluginWrapperListener : public Trackable
{
public:
    virtual ~PluginWrapperListener() = default;

    virtual void OnPluginParameterChanged (PluginWrapper*, int /*index*/, float /*value*/, float /*sameValue*/) {}

    // The change comes from a write through the wrapper.
    virtual void OnPluginParameterWritten (PluginWrapper* wrapper, int index, float value, float sameValue)
    {
        OnPluginParameterChanged (wrapper, index, value, sameValue);
    }

    virtual void PluginStateChanged (PluginWrapper*) {}
    virtual void PluginStateChangedOnUIThread (PluginWrapper*) {}
    virtual void OnPluginParameterGesture (PluginWrapper*, int /*index*/, bool /*begin*/) {}
};

// The operations ending in "FromAudio" are for the audio thread, the others for the message thread. Values run from
// 0 to 1. Without a plug-in and for an index outside, numbers are 0, texts are empty and commands do nothing.
class PluginWrapper : public Notifier<PluginWrapperListener, LockingPolicies::SpinLockLocking>
{
public:
    // The step count of a parameter that has no steps.
    static constexpr int continuousSteps = 0x7FFFFFFF;

    virtual ~PluginWrapper() = default;

    // True once the sound was edited after the last preset or state was loaded.
    ConstProperty<bool, void, LockingPolicies::RecursiveMutexLocking> pluginStateChanged;

    virtual bool HasPlugin() = 0;
    virtual bool HasPluginFromAudio() = 0;
    virtual juce::PluginDescription GetPluginDescription() = 0;

    virtual int GetPluginNumPrograms() = 0;
    virtual int GetPluginCurrentProgram() = 0;
    virtual juce::String GetPluginProgramName (int index) = 0;
    virtual void SetPluginCurrentPreset (int index) = 0;
    virtual void SetPluginState (const juce::MemoryBlock&) = 0;

    virtual int GetPluginNumParameters() = 0;
    virtual int GetPluginNumParametersFromAudio() = 0;
    virtual float GetPluginParameter (int index) = 0;
    virtual float GetPluginParameterFromAudio (int index) = 0;
    virtual float GetPluginParameterMinimum (int index) = 0;
    virtual float GetPluginParameterMinimumFromAudio (int index) = 0;
    virtual float GetPluginParameterMaximum (int index) = 0;
    virtual float GetPluginParameterMaximumFromAudio (int index) = 0;
    virtual float GetPluginParameterDefaultValue (int index) = 0;
    virtual float GetPluginParameterDefaultValueFromAudio (int index) = 0;
    virtual int GetPluginParameterNumSteps (int index) = 0;
    virtual int GetPluginParameterNumStepsFromAudio (int index) = 0;

    virtual juce::String GetPluginParameterName (int index) = 0;
    virtual juce::String GetPluginParameterText (int index) = 0;
    virtual juce::String GetPluginParameterTextForValue (int index, float value) = 0;
    virtual bool HasPluginParameterTextForValue() = 0;
    virtual juce::StringArray GetPluginParameterHierarchicalTextForValue (int index, float value) = 0;
    virtual float GetPluginParameterValueForText (int index, const juce::String& text) = 0;
    virtual bool HasPluginParameterValueForText() = 0;

    // Listeners hear of a write before the plug-in and the host get it. From audio it is posted to the message thread.
    virtual void SetPluginParameterWrite (int index, float value) = 0;
    virtual void SetPluginParameterWriteFromAudio (int index, float value) = 0;
    virtual void BeginPluginParameterChange (int index) = 0;
    virtual void EndPluginParameterChange (int index) = 0;

    // The pointer does not own the plug-in; the host does.
    virtual std::shared_ptr<juce::AudioPluginInstance> GetPlugin() = 0;
    virtual std::shared_ptr<juce::AudioPluginInstance> GetPluginFromAudio() = 0;
};

// The PluginWrapper of a plug-in that lives in this process and outlives it.
class SimplePluginWrapper : public PluginWrapper, private juce::AudioProcessorListener, private ThreadEnqueuer
{
public:
    SimplePluginWrapper (juce::AudioPluginInstance& plugin, ThreadQueues&);
    ~SimplePluginWrapper() override;

    bool HasPlugin() override { return true; }
    bool HasPluginFromAudio() override { return true; }
    juce::PluginDescription GetPluginDescription() override { return plugin.getPluginDescription(); }

    int GetPluginNumPrograms() override;
    int GetPluginCurrentProgram() override;
    juce::String GetPluginProgramName (int index) override;
    void SetPluginCurrentPreset (int index) override;
    void SetPluginState (const juce::MemoryBlock&) override;

    int GetPluginNumParameters() override { return plugin.getParameters().size(); }
    int GetPluginNumParametersFromAudio() override { return GetPluginNumParameters(); }
    float GetPluginParameter (int index) override;
    float GetPluginParameterFromAudio (int index) override { return GetPluginParameter (index); }
    float GetPluginParameterMinimum (int) override { return 0.0f; }
    float GetPluginParameterMinimumFromAudio (int index) override { return GetPluginParameterMinimum (index); }
    float GetPluginParameterMaximum (int index) override { return Find (index) != nullptr ? 1.0f : 0.0f; }
    float GetPluginParameterMaximumFromAudio (int index) override { return GetPluginParameterMaximum (index); }
    float GetPluginParameterDefaultValue (int index) override;
    float GetPluginParameterDefaultValueFromAudio (int index) override
    {
        return GetPluginParameterDefaultValue (index);
    }
    int GetPluginParameterNumSteps (int index) override;
    int GetPluginParameterNumStepsFromAudio (int index) override { return GetPluginParameterNumSteps (index); }

    juce::String GetPluginParameterName (int index) override;
    juce::String GetPluginParameterText (int index) override;
    juce::String GetPluginParameterTextForValue (int index, float value) override;
    bool HasPluginParameterTextForValue() override;
    juce::StringArray GetPluginParameterHierarchicalTextForValue (int index, float value) override;
    float GetPluginParameterValueForText (int index, const juce::String& text) override;
    bool HasPluginParameterValueForText() override;

    void SetPluginParameterWrite (int index, float value) override;
    void SetPluginParameterWriteFromAudio (int index, float value) override;
    void BeginPluginParameterChange (int index) override;
    void EndPluginParameterChange (int index) override;

    std::shared_ptr<juce::AudioPluginInstance> GetPlugin() override { return { std::shared_ptr<void>(), &plugin }; }
    std::shared_ptr<juce::AudioPluginInstance> GetPluginFromAudio() override { return GetPlugin(); }

    // Tells the listeners of a value that the plug-in has already. Never waits.
    void ReportParameterChange (int index, float value);

    // Any thread: the plug-in gets the writes that wait for the message thread, which will still tell everybody. A
    // state that is loaded before it does takes them back.
    void DeliverWaitingWrites();

private:
    class Gesture;

    // What is on its way to one parameter.
    struct Writes
    {
        static constexpr float nothingWaits = -1;

        std::atomic<int> numUnderWay { 0 };
        std::atomic<float> waitingValue { nothingWaits };
    };

    void audioProcessorParameterChanged (juce::AudioProcessor*, int index, float value) override
    {
        ReportParameterChange (index, value);
    }
    void audioProcessorChanged (juce::AudioProcessor*, const ChangeDetails&) override;
    void audioProcessorParameterChangeGestureBegin (juce::AudioProcessor*, int index) override;
    void audioProcessorParameterChangeGestureEnd (juce::AudioProcessor*, int index) override;

    juce::AudioProcessorParameter* Find (int index) const { return plugin.getParameters()[index]; }
    Writes* FindWrites (int index);
    void Report (QueueItem tellListeners);
    void MarkAsEdited();
    void MarkAsLoaded();
    void PostStateChange();

    juce::AudioPluginInstance& plugin;
    AudioPluginInstanceWithPresets* const presets; // null for a plug-in without them
    std::vector<Writes> writes;
    std::map<int, std::unique_ptr<Gesture>> gestures;
    std::atomic<bool> editIsPosted { false };
    std::atomic<bool> stateChangeIsPosted { false };
};

// False without a wrapper or a plug-in, true for an index outside.
bool ShouldPluginParameterBeHidden (int index, PluginWrapper*, bool fromAudio);
