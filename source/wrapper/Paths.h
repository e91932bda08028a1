// Where content, presets, skins and resources lie.
#pragma once

#include <juce_audio_processors/juce_audio_processors.h>

#include <map>
#include <stdexcept>
#include <tuple>
#include <vector>

enum class PluginPresetType
{
    Instrument = 0,
    InsertEffect = 1,
    Other = 2
};

PluginPresetType PluginPresetTypeFor (const juce::PluginDescription&);

namespace Paths
{
enum class PluginPresetLocation
{
    Factory = 0,
    Expansion = 1,
    User = 2
};

namespace User
{
// Only the location `User` has a folder here; the other presets lie with the content.
juce::File PluginPresets (PluginPresetType, PluginPresetLocation, const juce::String& manufacturer,
                          const juce::String& name, const juce::String& format, bool create);
juce::File Resources();
juce::File UnreadableStates();
} // namespace User

namespace System
{
// "Contents/Resources" of the loaded bundle; for a program outside a bundle, "Resources" beside it.
juce::File Resources();
juce::File ScriptedPages();
} // namespace System
} // namespace Paths

// Finds a product's installed content: the user's own first, then the system's, then what the bundle carries.
class SynthContentLocations
{
public:
    SynthContentLocations();

    // It is searched before those already there.
    void AddContentRoot (const juce::File&);

    // An empty file when no root has the product's content.
    juce::File GetContent (const juce::PluginDescription&) const;
    juce::File GetSkins (const juce::PluginDescription& product) const { return GetContentChild (product, "Skins"); }
    juce::File GetContentChild (const juce::PluginDescription&, juce::StringRef name) const;

private:
    juce::File Search (const juce::String& productName) const;

    std::vector<juce::File> roots;
    mutable std::map<std::tuple<PluginPresetType, juce::String, juce::String, juce::String>, juce::File> found;
};

struct PageFile
{
    juce::File file;
    float scale = 1.0f;
};

PageFile FindPageDescriptionFile (const juce::File& folder);

struct KR27Utils
{
    static juce::String RemovePathCharacters (const juce::String&);
    static juce::String GetStandaloneAppVersionString(); // empty unless the host is this product's own program
};

// Makes an address from outside safe to open, which the framework does through a shell. Empty unless it is HTTP(S).
juce::String CleanWebAddress (const juce::String&);

class ResourceMissing : public std::runtime_error
{
public:
    explicit ResourceMissing (const juce::String& name) : runtime_error ("Resource missing: " + name.toStdString()) {}
};

// Resource files by name, the user's before the bundle's, each read once. Message thread only.
class ResourceIO
{
public:
    static ResourceIO& GetInstance();

    // The name's parts are separated by "/". Throws ResourceMissing.
    const juce::MemoryBlock& GetResource (const juce::String& name);

private:
    std::map<juce::String, juce::MemoryBlock> resources;
};

// The legacy synth, whose editor has presets and a size of its own.
bool IsBrasmoorSynthPlugin (const juce::PluginDescription&);
bool IsNotBrasmoorSynthPlugin (const juce::PluginDescription&);
