#pragma once

#include "wrapper/Paths.h"
#include "wrapper/PresetFile.h"
#include "wrapper/threading/MessageThread.h"
#include "wrapper/threading/Signals.h"

#include <atomic>
#include <functional>
#include <mutex>
#include <optional>
#include <string_view>

// The base of every hosted plug-in: its presets, its programs and its saved state. The host calls on any thread, and
// its message thread may be waiting for that call, so no call here ever waits for the message thread. Everything that
// is not the host's is called there.
class AudioPluginInstanceWithPresets : public juce::AudioPluginInstance
{
public:
    struct Preset
    {
        juce::String name;
        juce::File file;
        int sourceKind = 0; // a Paths::PluginPresetLocation
        juce::String sourceName, category, subCategory;
    };

    // Lists the presets of a plug-in that keeps a library of its own instead of ".xpl" files.
    using PresetLister = std::function<std::vector<Preset> (const SynthContentLocations&)>;

    AudioPluginInstanceWithPresets (const juce::PluginDescription&, const BusesProperties&, PresetLister = {});

    int GetNumPresets() const { return static_cast<int> (presets.size()); }
    int GetCurrentPreset() const { return currentPreset; }
    juce::String GetPresetName (int index) const; // the current one's as it was loaded or saved
    juce::String GetPresetSourceName (int index) const { return At (index).sourceName; }
    juce::String GetPresetCategory (int index) const { return At (index).category; }
    juce::String GetPresetSubCategory (int index) const { return At (index).subCategory; }
    juce::String GetPresetShortName (int index) const;
    bool PresetFileExists (int index) const { return At (index).file.existsAsFile(); }

    // The entry is current afterwards even when its file fails, so that stepping goes on from there.
    void SelectPreset (int index);

    // Reads the folders again. Selects the entry of that name, else the current preset, else the first; of several with
    // one name the current one stays. It loads nothing.
    void RefreshPresetList (const juce::String& name = {});

    juce::String GetCurrentPresetName() const;
    void SetCurrentPresetName (const juce::String&);
    int GetLastLoadResult() const { return lastLoadResult; }
    void SetLastLoadResult (int result) { lastLoadResult = result; }

    // Both answer a PresetLoadResult, and change nothing unless it is `valid`.
    int RestoreState (const void* data, size_t size);
    int LoadPresetFile (const juce::File&);

    // Makes the host look at the program and its values once more, after it has digested what it is doing now.
    void UpdateHostDisplayLater() { lateDisplayUpdate.Start (100); }
    bool WillUpdateHostDisplay() const { return lateDisplayUpdate.IsDue(); }

    // A preset or a state, whether the user or the host asked for it. Emitted on the thread that loads it.
    Signal<void> stateLoaded;

    // Since the last preset was loaded or saved. It is a part of the saved state.
    std::atomic<bool> isEdited { false };

    // True while parameters change because a state was loaded, which is not an edit.
    virtual bool IsAnnouncingState() const { return false; }

    void fillInPluginDescription (juce::PluginDescription& result) const override { result = description; }
    const juce::String getName() const override { return description.name; }

    // The programs are the presets that were there when the instance was made, since a VST3 host takes their names and
    // their count once. A preset that was saved later is current as the one behind the last: the host is not told of
    // it, and may choose any of its own.
    int getNumPrograms() override { return std::max (1, static_cast<int> (programs.size())); }
    int getCurrentProgram() override { return currentProgram; }
    void setCurrentProgram (int index) override;
    const juce::String getProgramName (int index) override;
    void changeProgramName (int, const juce::String&) override {}

    void getStateInformation (juce::MemoryBlock&) override;
    void setStateInformation (const void* data, int size) override;

protected:
    virtual juce::MemoryBlock SaveChunk() = 0;
    virtual juce::Result CheckChunk (std::string_view) const { return juce::Result::ok(); }
    virtual void RestoreChunk (const void* data, size_t size) = 0;
    virtual void AnnounceParameterValues() {}

    // Called in place of the former when the host reads the values itself, on any thread.
    virtual void TakeParameterValuesAsAnnounced() {}

    // Called ahead of every save and every load, on any thread: an edit that is still on its way belongs to the sound
    // as it is now.
    virtual void FinishEdits() {}

    // Whoever holds it may save and load, and ask the engine what the message thread asks it. Nobody holds it during a
    // call into the host, which may wait there for a thread that waits for this.
    mutable std::recursive_mutex stateMutex;

    SynthContentLocations locations;

private:
    // A state from the host that could not be read. It may be all that is left of somebody's sound, so it is saved
    // again as it came; once there is a newer sound to save instead, it goes into a file.
    struct UnreadableState
    {
        juce::MemoryBlock bytes;
        std::vector<float> parameterValues;
        int loadCount;
    };

    using Presets = std::vector<Preset>;

    const Preset& At (int index) const;
    std::optional<int> FindPreset (const juce::String& name) const;
    static std::optional<int> FindFile (const Presets&, const juce::File&);
    Presets ListPresets() const;
    void SetCurrentPreset (int index);

    int ApplyState (std::string_view bytes, const juce::String& origin, bool isPreset);
    int ApplyPresetFile (const juce::File&);
    void ApplyPreset (const Preset&);
    void AnnounceState();
    juce::MemoryBlock SaveState();
    std::vector<float> GetParameterValues() const;
    void PutUnreadableStateAside();

    const juce::PluginDescription description;
    const PresetLister listPresets;
    Presets presets; // changed by the message thread alone, which may therefore read it without the mutex
    const Presets programs;
    juce::String currentPresetName;
    std::atomic<int> currentPreset { 0 };
    std::atomic<int> currentProgram { 0 }; // beyond the last when the current preset is none of them
    std::atomic<int> lastLoadResult { PresetLoadResult::valid };
    int loadCount = 0;
    std::optional<UnreadableState> unreadableState;
    LateCall lateDisplayUpdate { [this] { AnnounceState(); } };
};
