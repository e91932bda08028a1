/*
 * Lists a plug-in's presets, loads them, and turns the current sound into the host's saved state
 * and back. Preset files, host programs and host states meet in ApplyState, which checks a block
 * before the engine gets it and then sets index and name. Loading happens under stateMutex; the
 * host is told afterwards, at once or through the late update. The list in presets can be renewed
 * while programs stays as constructed, so entries are matched between them by file, not by index.
 * A state that cannot be read is handed back by SaveState until the sound changes.
 */
#include "wrapper/Presets.h"

#include "wrapper/Complaint.h"
#include "wrapper/ReplaceFile.h"
#include "wrapper/StateBlock.h"

namespace
{
using Preset = AudioPluginInstanceWithPresets::Preset;
using Location = Paths::PluginPresetLocation;

// "Category-Sub-category-Short name"; the sub-category is the first to be left out, then the category.
struct NameFields
{
    // Takes at most two fields off the front, so further hyphens stay in the short name:
    // "Bass-Sub-Deep-One" gives Bass, Sub and "Deep-One", while "Bass-Deep" has no sub-category
    // and "Deep" no category either.
    explicit NameFields (const juce::String& name) : shortName (name.trim())
    {
        for (auto* field : { &category, &subCategory })
        {
            if (! shortName.containsChar ('-'))
                break;

            *field = shortName.upToFirstOccurrenceOf ("-", false, false).trim();
            shortName = shortName.fromFirstOccurrenceOf ("-", false, false).trim();
        }
    }

    juce::String category, subCategory, shortName;
};

juce::Array<juce::File> FindSorted (const juce::File& folder, int kind, bool atAnyDepth, const char* pattern)
{
    if (! folder.isDirectory())
        return {};

    auto files = folder.findChildFiles (kind, atAnyDepth, pattern, juce::File::FollowSymlinks::noCycles);
    // Natural order puts "Lead 2" ahead of "Lead 10". The saved state stores an index into the
    // list, so another order would make old indexes point at other presets.
    std::sort (files.begin(), files.end(),
               [] (const auto& a, const auto& b)
               { return a.getFullPathName().compareNatural (b.getFullPathName()) < 0; });
    return files;
}

void AddPresets (std::vector<Preset>& list, const juce::File& folder, Location location, const juce::String& sourceName)
{
    for (const auto& file : FindSorted (folder, juce::File::findFiles, true, "*.xpl"))
    {
        const auto name = file.getFileNameWithoutExtension();
        const NameFields fields (name);
        list.push_back ({ name, file, static_cast<int> (location), sourceName, fields.category, fields.subCategory });
    }
}
} // namespace

// ListPresets fills presets from locations, description and listPresets. These have to stay
// declared ahead of it, and presets ahead of programs, since members are initialised in the order
// of their declaration.
AudioPluginInstanceWithPresets::AudioPluginInstanceWithPresets (const juce::PluginDescription& plugin,
                                                                const BusesProperties& buses, PresetLister lister)
    : AudioPluginInstance (buses), description (plugin), listPresets (std::move (lister)), presets (ListPresets()),
      programs (presets)
{
    SetCurrentPresetName ({});
}

const Preset& AudioPluginInstanceWithPresets::At (int index) const
{
    // An index outside the list gets this empty entry, so the getters answer empty values and need
    // no check of their own.
    static const Preset none;
    return juce::isPositiveAndBelow (index, GetNumPresets()) ? presets[static_cast<size_t> (index)] : none;
}

std::optional<int> AudioPluginInstanceWithPresets::FindPreset (const juce::String& name) const
{
    for (int index = 0; index < GetNumPresets(); ++index)
        if (At (index).name == name)
            return index;

    return {};
}

std::optional<int> AudioPluginInstanceWithPresets::FindFile (const Presets& list, const juce::File& file)
{
    const auto isOfFile = [&] (const Preset& preset) { return preset.file == file; };
    const auto found = std::find_if (list.begin(), list.end(), isOfFile);
    return found != list.end() ? std::optional (static_cast<int> (found - list.begin())) : std::nullopt;
}

juce::String AudioPluginInstanceWithPresets::GetCurrentPresetName() const
{
    const std::lock_guard lock (stateMutex);
    return currentPresetName;
}

juce::String AudioPluginInstanceWithPresets::GetPresetName (int index) const
{
    const auto name = index == currentPreset ? GetCurrentPresetName() : juce::String();
    return name.isNotEmpty() ? name : At (index).name;
}

juce::String AudioPluginInstanceWithPresets::GetPresetShortName (int index) const
{
    return NameFields (At (index).name).shortName;
}

std::vector<Preset> AudioPluginInstanceWithPresets::ListPresets() const
{
    if (listPresets)
        return listPresets (locations);

    Presets list;
    AddPresets (list, locations.GetContentChild (description, "Presets"), Location::Factory, "Factory");

    const auto expansions = locations.GetContentChild (description, "Expansions");

    for (const auto& expansion : FindSorted (expansions, juce::File::findDirectories, false, "*"))
        AddPresets (list, expansion, Location::Expansion, expansion.getFileName());

    const auto userFolder =
        Paths::User::PluginPresets (PluginPresetTypeFor (description), Location::User, description.manufacturerName,
                                    description.name, description.pluginFormatName, false);
    AddPresets (list, userFolder, Location::User, "User");
    return list;
}

void AudioPluginInstanceWithPresets::RefreshPresetList (const juce::String& name)
{
    // The folders are read before the lock is taken, so a slow disk keeps nobody waiting for the
    // mutex.
    auto list = ListPresets();
    const std::lock_guard lock (stateMutex);
    // Looks for the old entry's file in the new list while presets still holds the old one; after
    // the move the index could refer to another entry.
    currentPreset = FindFile (list, At (currentPreset).file).value_or (0);
    presets = std::move (list);
    SetCurrentPresetName (FindPreset (name) ? name : currentPresetName);
}

void AudioPluginInstanceWithPresets::SetCurrentPreset (int index)
{
    currentPreset = index;
    currentProgram = FindFile (programs, At (index).file).value_or (static_cast<int> (programs.size()));
}

void AudioPluginInstanceWithPresets::SetCurrentPresetName (const juce::String& name)
{
    const std::lock_guard lock (stateMutex);
    currentPresetName = name;

    // Moves the index only when the current entry bears another name: with "Lead" at 3 and 7 and 7
    // current, FindPreset finds 3, yet 7 stays. A name that is not listed leaves the index alone.
    if (const auto named = FindPreset (name); named && At (currentPreset).name != name)
        SetCurrentPreset (*named);
}

void AudioPluginInstanceWithPresets::SelectPreset (int index)
{
    if (! juce::isPositiveAndBelow (index, GetNumPresets()))
        return;

    ApplyPreset (At (index));
    AnnounceState();
}

void AudioPluginInstanceWithPresets::ApplyPreset (const Preset& preset)
{
    const std::lock_guard lock (stateMutex);
    lastLoadResult = ApplyPresetFile (preset.file);
    // Comes after the load, which may have moved index and name to those stored in the file; the
    // chosen entry wins. It is found by file because it may come from programs, and if it has left
    // the list the index stays.
    SetCurrentPreset (FindFile (presets, preset.file).value_or (currentPreset));
    currentPresetName = preset.name;
}

int AudioPluginInstanceWithPresets::RestoreState (const void* data, size_t size)
{
    const auto result = ApplyState ({ static_cast<const char*> (data), size }, "The saved state", false);

    // A display update may restart the component, for which a host takes a lock that it holds during its own calls.
    if (result == PresetLoadResult::valid)
    {
        TakeParameterValuesAsAnnounced();
        UpdateHostDisplayLater();
    }

    return result;
}

int AudioPluginInstanceWithPresets::LoadPresetFile (const juce::File& file)
{
    const auto result = ApplyPresetFile (file);

    if (result == PresetLoadResult::valid)
        AnnounceState();

    return result;
}

int AudioPluginInstanceWithPresets::ApplyState (std::string_view bytes, const juce::String& origin, bool isPreset)
{
    const std::lock_guard lock (stateMutex);
    FinishEdits();

    StateBlock block;
    auto check = block.Read (bytes);

    // Both checks come before RestoreChunk, which returns nothing and so cannot report a failure.
    // A refused block leaves chunk, index and name alone.
    if (check.wasOk())
        check = CheckChunk (block.chunk);

    if (check.failed())
    {
        Complain (origin + " was not loaded: " + check.getErrorMessage());
        return PresetLoadResult::invalidData;
    }

    RestoreChunk (block.chunk.data(), block.chunk.size());
    // Tells SaveState that a newer sound than an unreadable state is in place, even if the
    // parameter values happen to be equal.
    ++loadCount;
    isEdited = block.isEdited && ! isPreset;
    // Listeners are called with the mutex held and before index and name are set below, so they
    // still find the former preset.
    stateLoaded.Emit();

    // The stored index tells presets of one name apart, and stands in for a name that is not in the list.
    if (juce::isPositiveAndBelow (block.presetIndex, GetNumPresets()))
        SetCurrentPreset (block.presetIndex);

    // The name comes second so that it can correct the index: a stored 7 stays if entry 7 bears
    // the name, and otherwise gives way to the first entry that does.
    SetCurrentPresetName (block.presetName);
    return PresetLoadResult::valid;
}

int AudioPluginInstanceWithPresets::ApplyPresetFile (const juce::File& file)
{
    const auto contents = PluginPresetFile::Read (file, description);
    const auto origin = "The preset " + file.getFullPathName().quoted();

    if (contents.result != PresetLoadResult::valid)
    {
        Complain (origin + " was not loaded: " + PresetLoadResultText (contents.result));
        return contents.result;
    }

    // The mutex is recursive, so ApplyState can take it again. Holding it here keeps other threads
    // from reading the block's name before the file's name replaces it.
    const std::lock_guard lock (stateMutex);
    const auto result = ApplyState (BytesOf (contents.state), origin, true);

    if (result == PresetLoadResult::valid)
        SetCurrentPresetName (contents.presetName);

    return result;
}

// Only when the current preset is final: a host that hears of a program may answer by selecting it.
void AudioPluginInstanceWithPresets::AnnounceState()
{
    AnnounceParameterValues();
    updateHostDisplay();
}

// A host that loads a project may select the program first and restore the state right behind it. It would take values
// that it hears of in between for the user's edits, and put them over the state with its next block.
void AudioPluginInstanceWithPresets::setCurrentProgram (int index)
{
    if (! juce::isPositiveAndBelow (index, static_cast<int> (programs.size())))
        return;

    ApplyPreset (programs[static_cast<size_t> (index)]);
    UpdateHostDisplayLater();
}

const juce::String AudioPluginInstanceWithPresets::getProgramName (int index)
{
    const auto name = index == currentProgram ? GetCurrentPresetName() : juce::String();

    if (name.isNotEmpty() || ! juce::isPositiveAndBelow (index, static_cast<int> (programs.size())))
        return name;

    return programs[static_cast<size_t> (index)].name;
}

void AudioPluginInstanceWithPresets::getStateInformation (juce::MemoryBlock& state) { state = SaveState(); }

void AudioPluginInstanceWithPresets::setStateInformation (const void* data, int size)
{
    // A null pointer or a size of zero or less becomes an empty block. If that fails to load, it
    // is not kept and displaces no earlier unreadable state.
    const auto byteCount = data != nullptr && size > 0 ? static_cast<size_t> (size) : 0;
    const std::lock_guard lock (stateMutex);
    lastLoadResult = RestoreState (data, byteCount);

    if (lastLoadResult == PresetLoadResult::valid)
        unreadableState.reset();
    else if (byteCount > 0)
        unreadableState = UnreadableState { { data, byteCount }, GetParameterValues(), loadCount };
}

juce::MemoryBlock AudioPluginInstanceWithPresets::SaveState()
{
    const std::lock_guard lock (stateMutex);
    FinishEdits();

    if (unreadableState)
    {
        // If the state failed at load count 4 and no parameter value differs since, the host gets
        // its own bytes back. A preset loaded in between makes the count 5, and the old bytes are
        // put aside before the new sound is saved.
        if (unreadableState->loadCount == loadCount && unreadableState->parameterValues == GetParameterValues())
            return unreadableState->bytes;

        PutUnreadableStateAside();
    }

    const auto chunk = SaveChunk();
    return StateBlock { currentPreset, BytesOf (chunk), currentPresetName, isEdited }.Write();
}

std::vector<float> AudioPluginInstanceWithPresets::GetParameterValues() const
{
    std::vector<float> values;

    for (const auto* parameter : getParameters())
        values.push_back (parameter->getValue());

    return values;
}

void AudioPluginInstanceWithPresets::PutUnreadableStateAside()
{
    // Needs an unreadable state to be there. The exchange empties the member, so each state is put
    // aside once, and bytes is a copy that outlives the temporary.
    const auto bytes = std::exchange (unreadableState, std::nullopt)->bytes;
    const auto fingerprint = juce::String::toHexString (std::hash<std::string_view>() (BytesOf (bytes)));
    const auto file = Paths::User::UnreadableStates().getChildFile (KR27Utils::RemovePathCharacters (description.name)
                                                                    + " " + fingerprint + ".state");
    const auto kept = ReplaceFile (file, BytesOf (bytes)).wasOk();

    Complain ("The saved state that was not loaded " + juce::String (kept ? "is kept in " : "could not be written to ")
              + file.getFullPathName().quoted());
}
