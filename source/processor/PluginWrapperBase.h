#pragma once

#include "processor/EditorAccess.h"
#include "wrapper/Settings.h"
#include "wrapper/VortoPlugin.h"
#include "wrapper/threading/AudioThread.h"

// Keeps timers and queued calls away from an object that a host builds or destroys on a thread of its own.
class MessageLoopHold
{
public:
    // Until this object ends.
    void HoldMessageLoop();

private:
    std::optional<juce::MessageManagerLock> lock;
};

// The processor that the host loads: a hosted plug-in T with the services around it. The hold is the first base, so
// that it lasts through the whole destruction.
template <class T>
class PluginWrapperBase : private MessageLoopHold,
                          public T,
                          public MidiNoteMapOwner,
                          public AudioPluginInstanceWithPresetsWrapper
{
public:
    explicit PluginWrapperBase (const juce::PluginDescription&);
    ~PluginWrapperBase() override;

    void processBlock (juce::AudioBuffer<float>&, juce::MidiBuffer&) override;
    void processBlockBypassed (juce::AudioBuffer<float>&, juce::MidiBuffer&) override;
    using T::processBlock;
    using T::processBlockBypassed;

    // The host's automation, ahead of a block: for each parameter all points in order. The framework would tell its
    // listeners under a lock, which the message thread keeps while the host takes an edit.
    // The index -1 is the host's bypass.
    void AutomateParameter (int index, float value, int frame, bool isLastInBlock);

    // Of a host whose song plays. In an export each block may take its time.
    bool ExpectsBlocks() const { return this->isNonRealtime() || audioThread.ExpectsBlocks(); }

    bool hasEditor() const override { return true; }
    juce::AudioProcessorEditor* createEditor() override;
    LoadedPage LoadPageDescription() const;

    AudioPluginInstanceWithPresets* GetAudioPluginInstanceWithPresets() override { return this; }
    PluginWrapper& GetWrapper() { return wrapper; }
    ThreadQueues& GetQueues() { return queues; }

private:
    void FinishEdits() override { wrapper.DeliverWaitingWrites(); }
    T& WithHostParameters();
    juce::String GetSettingOr (const char* key, const char* valueOfTheBuild) const;

    MidiNoteMap noteMap;
    ThreadQueues queues;
    SimplePluginWrapper wrapper;
    QueueRunner queueRunner { queues };
    AudioThread audioThread { queues };
    const std::shared_ptr<juce::ApplicationProperties> settings;
    LoadedPage page;
    PluginWrapperUpdateChecker updateChecker;
    Analytics::Session analytics;
};

extern template class PluginWrapperBase<VortoPlugin>;

juce::AudioProcessor* JUCE_CALLTYPE createPluginFilter();

// For the framework's wrapper, of what `createPluginFilter` has made.
bool ExpectsBlocks (const juce::AudioProcessor&);
void AutomateParameter (juce::AudioProcessor&, int index, float value, int frame, bool isLastInBlock);
