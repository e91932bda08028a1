#pragma once

#include "wrapper/Paths.h"
#include "wrapper/PresetFile.h"
#include "wrapper/threading/MessageThread.h"
#include "wrapper/threading/Signals.h"

#include <atomic>
#include <functional>
#include <optional>
#include <string_view>

// The base of every hosted plug-in: its preset list, which the host sees as programs, and its saved state.
// The host's calls find their way to the message thread; everything else is called there.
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

    juce::String GetCurrentPresetName() const { return currentPresetName; }
    void SetCurrentPresetName (const juce::String&);
    int GetLastLoadResult() const { return lastLoadResult; }
    void SetLastLoadResult (int result) { lastLoadResult = result; }

    // Both answer a PresetLoadResult, and change nothing unless it is `valid`.
    int RestoreState (const void* data, size_t size);
    int LoadPresetFile (const juce::File&);

    // Makes the host look at the program and its values once more, after it has digested what it is doing now.
    void UpdateHostDisplayLater() { lateDisplayUpdate.Start (100); }
    bool WillUpdateHostDisplay() const { return lateDisplayUpdate.IsDue(); }

    // A preset or a state, whether the user or the host asked for it.
    Signal<void> stateLoaded;

    // True while parameters change because a state was loaded, which is not an edit.
    virtual bool IsAnnouncingState() const { return false; }

    void fillInPluginDescription (juce::PluginDescription& result) const override { result = description; }
    const juce::String getName() const override { return description.name; }

    // A VST3 host takes the count once, and would load its last program over a current one beyond it. So the count
    // that the host is told never changes, and the current program stays within it.
    int getNumPrograms() override;
    int getCurrentProgram() override { return std::min (GetCurrentPreset(), getNumPrograms() - 1); }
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

    // Called ahead of every save and every load: an edit that is still on its way belongs to the sound as it is now.
    virtual void FinishEdits() {}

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

    const Preset& At (int index) const;
    std::optional<int> FindPreset (const juce::String& name) const;
    std::vector<Preset> ListPresetFiles() const;

    int ApplyState (std::string_view bytes, const juce::String& origin);
    int ApplyPresetFile (const juce::File&);
    void ApplyPreset (int index);
    void AnnounceState();
    void AnnounceStateLate();
    juce::MemoryBlock SaveState();
    std::vector<float> GetParameterValues() const;
    void PutUnreadableStateAside();

    const juce::PluginDescription description;
    const PresetLister listPresets;
    std::vector<Preset> presets;
    juce::String currentPresetName;
    std::atomic<int> currentPreset { 0 };
    std::atomic<int> programCount { 0 };
    int lastLoadResult = PresetLoadResult::valid;
    int loadCount = 0;
    std::optional<UnreadableState> unreadableState;
    bool hostIsWaiting = false; // for a state to load
    LateCall lateDisplayUpdate { [this] { AnnounceStateLate(); } };
};
