/*
 * Reads a preset from an XML file and writes one, with the plug-in's state as base64 text beside
 * the description of the plug-in it belongs to. Read checks in a fixed order, from the root tag
 * through version and plug-in to the state, and answers with the first check that fails. It
 * touches no plug-in itself: LoadInto goes through the instance, which calls Read with its own
 * description and then applies the bytes.
 */
#include "wrapper/PresetFile.h"

#include "wrapper/Presets.h"
#include "wrapper/Product.h"
#include "wrapper/ReplaceFile.h"
#include "wrapper/UntrustedXml.h"

namespace
{
constexpr auto rootTag = "pluginstate";
constexpr auto stateTag = "state";
constexpr int fileVersion = 1;
constexpr int mostTags = 500;

std::optional<juce::PluginDescription> FindDescription (const juce::XmlElement& root)
{
    for (const auto* child : root.getChildIterator())
        if (juce::PluginDescription description; description.loadFromXml (*child))
            return description;

    return {};
}

// Version and format are not compared, so a preset stays usable across versions of the plug-in.
// GetUniqueId lets an older file that has only the deprecated id match as well.
bool IsSamePlugin (const juce::PluginDescription& a, const juce::PluginDescription& b)
{
    return a.name == b.name && a.manufacturerName == b.manufacturerName && GetUniqueId (a) == GetUniqueId (b);
}

// The text begins with the number of bytes, which the framework's decoder believes, filling up with zeros.
bool Decode (const juce::String& text, juce::MemoryBlock& bytes)
{
    // Six bits per character limit the count: "3.abcd" has 4 characters, so 24 bits and room for 3
    // bytes, and with a 4 in front it is refused before the decoder allocates. A missing or zero
    // count is refused too, so an empty state does not load.
    const auto size = text.upToFirstOccurrenceOf (".", false, false).getLargeIntValue();
    const juce::int64 bits = 6 * text.fromFirstOccurrenceOf (".", false, false).length();
    return size > 0 && size <= bits / 8 && bytes.fromBase64Encoding (text);
}
} // namespace

juce::String PresetLoadResultText (int result)
{
    using namespace PresetLoadResult;

    static constexpr std::pair<int, const char*> texts[] = {
        { valid, "Valid" },
        { parseError, "Error parsing preset file" },
        { otherPlugin, "Preset not for selected plugin" },
        { invalidData, "Invalid data block" },
        { newerVersion, "File was saved with a newer version of the plugin" },
        { unknownVersion, "Version Unknown" },
        { parameterMismatch, "Param Mismatch" },
        { notReady, "Not ready" },
    };

    for (const auto& [code, text] : texts)
        if (code == result)
            return text;

    return "Unknown error";
}

PluginPresetFile::Contents PluginPresetFile::Read (const juce::File& file,
                                                   const juce::PluginDescription& expectedPlugin)
{
    const auto root = ParseUntrustedXml (file.loadFileAsString(), mostTags);

    if (root == nullptr || ! root->hasTagName (rootTag))
        return { PresetLoadResult::parseError };

    const auto version = root->getDoubleAttribute ("version");

    // A missing attribute reads as 0 and ends here; the negated test also catches a value that is
    // not a number.
    if (! (version > 0))
        return { PresetLoadResult::unknownVersion };

    if (version > fileVersion)
        return { PresetLoadResult::newerVersion };

    const auto description = FindDescription (*root);

    if (! description)
        return { PresetLoadResult::parseError };

    if (! IsSamePlugin (*description, expectedPlugin))
        return { PresetLoadResult::otherPlugin };

    Contents contents;

    // Without a state tag the text is empty, which Decode refuses.
    if (! Decode (root->getChildElementAllSubText (stateTag, {}).trim(), contents.state))
        return { PresetLoadResult::invalidData };

    const auto name = root->getStringAttribute ("presetName");
    contents.presetName = name.isNotEmpty() ? name : file.getFileNameWithoutExtension();
    return contents;
}

int PluginPresetFile::LoadInto (const juce::File& file, AudioPluginInstanceWithPresets* plugin)
{
    return plugin != nullptr ? plugin->LoadPresetFile (file) : PresetLoadResult::notReady;
}

PluginPresetFile::WriteResult PluginPresetFile::Write (const juce::File& file, const juce::MemoryBlock& state,
                                                       const juce::PluginDescription& description,
                                                       const juce::String& presetName)
{
    juce::XmlElement root (rootTag);
    root.setAttribute ("version", fileVersion);
    root.setAttribute ("date", juce::Time::getCurrentTime().toISO8601 (true));
    root.setAttribute ("presetName", presetName);
    // The root takes ownership of the child, hence the release.
    root.addChildElement (description.createXml().release());
    root.createNewChildElement (stateTag)->addTextElement (state.toBase64Encoding());

    const auto written = ReplaceFile (file, root.toString().toStdString());
    // The code is a plain 0 or 1 and not a PresetLoadResult, where 1 would mean a parse error.
    return { written.wasOk() ? 0 : 1, written.getErrorMessage() };
}
