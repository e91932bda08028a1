/*
 * Turns product descriptions and resource names into files on disk, and cleans names and web
 * addresses that come from outside. Most lookups answer a miss with an empty juce::File, which
 * ChildOf passes on, so a caller can chain them and test just the last result; ResourceIO throws
 * instead. Content is sought through an ordered list of roots, and pages and skins are then sought
 * inside the folder found. Content folders and resource bytes are remembered once found, while
 * misses are not, so a file installed later is still picked up.
 */
#include "wrapper/Paths.h"

#include "wrapper/Product.h"
#include "wrapper/threading/Tracking.h"

#include <string_view>

namespace
{
constexpr float touchPageScale = 0.57f;

const char* FolderNameOf (PluginPresetType type)
{
    if (type == PluginPresetType::Instrument)
        return "Instruments";

    // `Other` ends up in "Plugin"; PluginPresetTypeFor does not produce it, so it has to come from
    // the caller.
    return type == PluginPresetType::InsertEffect ? "Insert Effects" : "Plugin";
}

// Asking an empty file for a child would answer one of the file system's root.
juce::File ChildOf (const juce::File& folder, juce::StringRef name)
{
    return folder == juce::File() ? juce::File() : folder.getChildFile (name);
}

// Looks at the folder's direct children only; an archive in a subfolder does not count.
bool HoldsBigArchive (const juce::File& folder)
{
    return folder.isDirectory() && folder.getNumberOfChildFiles (juce::File::findFiles, "*.big") > 0;
}
} // namespace

PluginPresetType PluginPresetTypeFor (const juce::PluginDescription& description)
{
    return description.isInstrument ? PluginPresetType::Instrument : PluginPresetType::InsertEffect;
}

juce::File Paths::User::PluginPresets (PluginPresetType type, PluginPresetLocation location,
                                       const juce::String& manufacturer, const juce::String& name, const juce::String&,
                                       bool create)
{
    if (location != PluginPresetLocation::User)
        return {};

    const auto folder = juce::File::getSpecialLocation (juce::File::userDocumentsDirectory)
                            .getChildFile (manufacturer)
                            .getChildFile ("Plugin Presets")
                            .getChildFile (FolderNameOf (type))
                            .getChildFile (KR27Utils::RemovePathCharacters (name));
    // The result of the creation is not passed on: the caller gets the path even if the folder
    // could not be made.
    if (create)
        folder.createDirectory();

    return folder;
}

juce::File Paths::User::Resources()
{
    return juce::File::getSpecialLocation (juce::File::userApplicationDataDirectory)
        .getChildFile (Product::makerFolderName)
        .getChildFile ("Resources");
}

juce::File Paths::User::UnreadableStates() { return Resources().getSiblingFile ("Unreadable States"); }

juce::File Paths::System::Resources()
{
    // In a bundle the code lies in "Contents/<architecture>".
    const auto codeFolder = juce::File::getSpecialLocation (juce::File::currentExecutableFile).getParentDirectory();
    const auto above = codeFolder.getParentDirectory();
    // From "X.vst3/Contents/x86_64-linux/X.so" this gives "X.vst3/Contents/Resources"; a program
    // at "/opt/x/x" gets "/opt/x/Resources".
    return (above.getFileName() == "Contents" ? above : codeFolder).getChildFile ("Resources");
}

juce::File Paths::System::ScriptedPages() { return Resources().getChildFile ("Pages"); }

SynthContentLocations::SynthContentLocations()
{
    for (const auto* shared : { "~/.local/share", "/usr/local/share", "/usr/share" })
        roots.push_back (juce::File (shared).getChildFile (Product::makerFolderName));

    roots.push_back (Paths::System::Resources());
}

// Goes to the front, so of several added roots the last one is searched first. Folders already
// found are kept, so add roots before a product's first lookup.
void SynthContentLocations::AddContentRoot (const juce::File& root) { roots.insert (roots.begin(), root); }

juce::File SynthContentLocations::GetContent (const juce::PluginDescription& product) const
{
    const auto key = std::tuple (PluginPresetTypeFor (product), product.manufacturerName, product.descriptiveName,
                                 product.pluginFormatName);

    if (const auto known = found.find (key); known != found.end())
        return known->second;

    const auto folder = Search (product.descriptiveName);

    // An empty answer is not stored, so a product without content is searched for again at the
    // next call.
    if (folder != juce::File())
        found.emplace (key, folder);

    return folder;
}

juce::File SynthContentLocations::GetContentChild (const juce::PluginDescription& product, juce::StringRef name) const
{
    return ChildOf (GetContent (product), name);
}

// Makes two full passes, so an archive in a late root wins over a plain "Content" folder in an
// early one. If the first root has "Name/Content" and the second "Name/a.big", the answer is the
// second root's "Name".
juce::File SynthContentLocations::Search (const juce::String& productName) const
{
    for (const auto& root : roots)
        if (const auto folder = root.getChildFile (productName); HoldsBigArchive (folder))
            return folder;

    for (const auto& root : roots)
        if (const auto folder = root.getChildFile (productName).getChildFile ("Content"); folder.isDirectory())
            return folder;

    return {};
}

PageFile FindPageDescriptionFile (const juce::File& folder)
{
    // The order is the preference: the popout page at scale 1 wins, and the touch page with its
    // smaller scale serves only when the first is absent. An empty folder gives two empty files
    // and so falls through.
    for (const auto& page : { PageFile { ChildOf (folder, "GUI-Popout.json") },
                              PageFile { ChildOf (folder, "TUI.json"), touchPageScale } })
        if (page.file.existsAsFile())
            return page;

    return {};
}

juce::String KR27Utils::RemovePathCharacters (const juce::String& text) { return text.removeCharacters ("/?<>\\:*|"); }

juce::String KR27Utils::GetStandaloneAppVersionString()
{
    const auto host = juce::File::getSpecialLocation (juce::File::hostApplicationPath);
    // The name is stripped in the same way as for folder names, since a path could not contain
    // those characters within one name.
    return host.getFullPathName().contains (RemovePathCharacters (Product::name)) ? host.getVersion() : juce::String();
}

juce::String CleanWebAddress (const juce::String& address)
{
    if (! address.startsWith ("http://") && ! address.startsWith ("https://"))
        return {};

    // The percent sign is in the list so that an address already escaped is not escaped twice:
    // "%20" stays as it is.
    constexpr std::string_view harmless = "abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ0123456789"
                                          "-._~:/?#[]@!&'()*+,;=%";
    std::string clean;

    for (const auto byte : address.toStdString())
    {
        // Works on UTF-8 bytes, not characters: a space becomes "%20" and "é" becomes "%C3%A9".
        if (harmless.find (byte) != std::string_view::npos)
            clean += byte;
        else
            clean += "%" + juce::String::toHexString (&byte, 1).toUpperCase().toStdString();
    }

    return clean;
}

ResourceIO& ResourceIO::GetInstance()
{
    static TrackingPointer<ResourceIO> instance;

    // Tested at every call, so a new instance is made whenever the pointer is empty.
    if (! instance)
        instance = TrackingPointer<ResourceIO> (new SingletonDeletedAtShutdown<ResourceIO>);

    return *instance;
}

const juce::MemoryBlock& ResourceIO::GetResource (const juce::String& name)
{
    if (const auto known = resources.find (name); known != resources.end())
        return known->second;

    // Names also come from page files, and must not lead out of the two folders.
    if (! juce::StringArray::fromTokens (name, "/", {}).contains (".."))
    {
        for (const auto& folder : { Paths::User::Resources(), Paths::System::Resources() })
        {
            const auto file = folder.getChildFile (name);

            // An absolute name makes getChildFile ignore the folder, which is why the result is
            // checked against it. The returned reference survives later loads, because a std::map
            // does not move its entries.
            if (juce::MemoryBlock bytes; file.isAChildOf (folder) && file.loadFileAsData (bytes))
                return resources.emplace (name, std::move (bytes)).first->second;
        }
    }

    throw ResourceMissing (name);
}

bool IsBrasmoorSynthPlugin (const juce::PluginDescription& description)
{
    return GetUniqueId (description) == FourCharacterCode ("BRSM");
}

bool IsNotBrasmoorSynthPlugin (const juce::PluginDescription& description)
{
    return ! IsBrasmoorSynthPlugin (description);
}
