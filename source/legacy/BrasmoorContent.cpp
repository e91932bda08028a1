/*
 * Describes the legacy products to the plugin host, finds the synth's two folders and lists its
 * patches as presets. The functions that take a product id go through FindProduct, so the table
 * decides name, category and inputs. The user folder lies in the user's application data and is
 * filled from the content folder when it is first made. ListPresets hands both folders to a
 * BrasmoorPatchLibrary and flattens its groups, categories and patches into one list.
 */
#include "legacy/BrasmoorContent.h"

#include "legacy/BrasmoorPatchLibrary.h"

namespace
{
constexpr auto synthName = "Brasmoor";
constexpr auto makerName = "Fenloft";
constexpr auto synthId = FourCharacterCode ("BRSM");

struct LegacyProduct
{
    int32_t id;
    const char* name;
    bool isSynth;
    int numInputs;
};

constexpr LegacyProduct products[] = {
    { synthId, synthName, true, 2 },
    { FourCharacterCode ("PLRN"), "Pellorin", true, 0 },
    { FourCharacterCode ("KOVR"), "?", true, 0 },
    { FourCharacterCode ("TEMB"), "?", true, 0 },
};

LegacyProduct FindProduct (int32_t id)
{
    for (const auto& product : products)
        if (product.id == id)
            return product;
    // An unknown id is kept and described as a stereo effect named "?", so callers get a
    // description for any id.
    return { id, "?", false, 2 };
}

std::string ToFolderPath (const juce::File& folder)
{
    // The closing slash matters because the library joins file names straight to the folder. No
    // folder stays an empty string, which the library takes as having no factory content.
    return folder == juce::File() ? "" : folder.getFullPathName().toStdString() + "/";
}

// Old libraries are older than UTF-8; this falls back to a Latin character set.
juce::String ToDisplayText (const std::string& bytes)
{
    return juce::String::createStringFromData (bytes.data(), int (bytes.size()));
}
} // namespace

bool IsBrasmoorSynthName (const juce::String& name) { return name == synthName; }

juce::String LegacyProductName (int32_t id) { return FindProduct (id).name; }

juce::String LegacyProductIdentifier (int32_t id) { return "ZUN:" + LegacyProductName (id).removeCharacters (" "); }

juce::PluginDescription LegacyProductDescription (int32_t id)
{
    const auto product = FindProduct (id);

    juce::PluginDescription description;
    description.name = description.descriptiveName = product.name;
    description.pluginFormatName = "ZUN";
    description.category = product.isSynth ? "Synth" : "Effect";
    description.manufacturerName = makerName;
    description.fileOrIdentifier = LegacyProductIdentifier (id);
    description.uniqueId = description.deprecatedUid = id;
    description.isInstrument = product.isSynth;
    description.numInputChannels = product.numInputs;
    description.numOutputChannels = 2;
    return description;
}

juce::File GetBrasmoorContentFolder (const SynthContentLocations& locations)
{
    const auto content = locations.GetContent (LegacyProductDescription (synthId));
    return content == juce::File() ? content : content.getChildFile (synthName);
}

juce::File GetBrasmoorUserFolder (const SynthContentLocations& locations)
{
    const auto folder = juce::File::getSpecialLocation (juce::File::userApplicationDataDirectory)
                            .getChildFile ("Application Support")
                            .getChildFile (makerName)
                            .getChildFile (synthName);
    // The folder's existence is the only sign of an earlier installation, so making it elsewhere
    // first would skip the default content.
    if (! folder.exists())
        InstallBrasmoorUserContent (folder, locations);
    return folder;
}

void InstallBrasmoorUserContent (const juce::File& userFolder, const SynthContentLocations& locations)
{
    userFolder.createDirectory();

    const auto factory = GetBrasmoorContentFolder (locations);
    if (! factory.isDirectory())
        return;

    factory.getChildFile ("Tunings").copyDirectoryTo (userFolder.getChildFile ("Tunings"));
    // "wreset.wow" is the file behind the library's reset patch, so it has to be here before a
    // library is built on this folder.
    for (const auto* name : { "midiMapList", "0.mmap", "wreset.wow" })
        factory.getChildFile (name).copyFileTo (userFolder.getChildFile (name));
}

std::vector<AudioPluginInstanceWithPresets::Preset>
BrasmoorPatchLibrary::ListPresets (const SynthContentLocations& locations)
{
    constexpr int factorySource = 0;
    // When the user folder has no group list yet, the constructor imports the factory's default
    // library and saves it there, so listing presets can write files.
    const BrasmoorPatchLibrary library (ToFolderPath (GetBrasmoorContentFolder (locations)),
                                        ToFolderPath (GetBrasmoorUserFolder (locations)), '/');

    std::vector<AudioPluginInstanceWithPresets::Preset> presets;
    for (const auto& group : library.groups)
        for (const auto& category : group->categories)
            for (size_t i = 0; i < category->patches.size(); ++i)
                presets.push_back ({ ToDisplayText (category->patchNames[i]),
                                     juce::File (juce::String (category->patches[i]->GetPath())),
                                     factorySource,
                                     ToDisplayText (group->name),
                                     ToDisplayText (category->name),
                                     {} });
    return presets;
}
