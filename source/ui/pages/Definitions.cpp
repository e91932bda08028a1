/*
 * Reads custom components from JSON and turns whatever is wrong into messages that say where it
 * is. A definitions file is first checked for kind and size, then parsed, loaded through nested
 * Load methods, and at last searched for badly written colours, which are complained of without
 * stopping the load. Other mistakes are thrown, and gain the names of the definition and the
 * component on their way out. Older versions of the format are accepted throughout.
 */
#include "ui/pages/Definitions.h"

#include "ui/widgets/PageComplaint.h"
#include "wrapper/Paths.h"

#include <nlohmann/json.hpp>

#include <filesystem>

namespace
{
/** The keys are the same in every definition and every component; only a name tells the designer where to look. */
void ReadNamed (const juce::String& name, const std::function<void()>& read)
{
    // Nested calls put the outer name in front, as in: in "Mixer": in "Knob 1": what is wrong.
    const auto named = [&] (const std::exception& error)
    { return "in " + name.quoted().toStdString() + ": " + error.what(); };
    try
    {
        const PagePlace place (name);
        read();
    }
    catch (const Node::Error& error)
    {
        // Thrown again as the same type, so that a caller can still tell the two kinds apart.
        // Other exceptions pass without the name.
        throw Node::Error (named (error));
    }
    catch (const std::domain_error& error)
    {
        throw std::domain_error (named (error));
    }
}

bool IsColour (const juce::String& text)
{
    constexpr auto digits = "0123456789abcdefABCDEF";
    // Zeros of any number count as transparent, so "0" passes, and so does an empty text.
    // Otherwise "ffffa630" passes and the six digits of "ffa630" do not.
    const auto isTransparent = text.containsOnly ("0");
    return isTransparent || (text.length() == 8 && text.containsOnly (digits));
}

void CheckColours (const nlohmann::json& json, const juce::String& place, int deepest)
{
    // Bounds the recursion. What lies deeper is left unchecked, without a message.
    if (deepest == 0)
        return;

    for (const auto& [key, value] : json.items())
    {
        if (value.is_structured())
        {
            // Definitions have their names under "key", components under "name".
            auto inner = place;
            for (const auto* nameKey : { "key", "name" })
                if (const auto name = value.find (nameKey);
                    value.is_object() && name != value.end() && name->is_string())
                    inner += ": " + juce::String::fromUTF8 (name->get_ref<const std::string&>().c_str()).quoted();

            CheckColours (value, inner, deepest - 1);
        }
        else if (value.is_string() && key.find ("olour") != std::string::npos)
        {
            // Matching "olour" finds "colour" as well as "backgroundColour". The key of an array's
            // element is its index, so texts directly in an array are not looked at.
            if (const auto text = juce::String::fromUTF8 (value.get_ref<const std::string&>().c_str());
                ! IsColour (text))
                ComplainOfPage (place + ": " + juce::String (key).quoted() + ": " + text.quoted()
                                + " is no colour, which has eight digits, as \"ffffa630\"");
        }
    }
}

struct NamedDefinition
{
    juce::String name;
    CustomComponentDefinition definition;

    void Load (const Node& node)
    {
        node.Read ("key", name);
        // The name has to be read before the value, whose errors carry it.
        ReadNamed (name, [&] { node.Read ("value", definition); });
    }
};
} // namespace

void CustomComponentDefinition::Action::Load (const Node& node)
{
    const auto version = node.ReadVersion (2);
    node.Read ("onAction", onAction);
    node.Read ("handler", handler);
    node.Read ("handleName", handleName);
    node.Read ("additionalData", additionalData);
    if (version != 1)
        node.Read ("handle remapping", remapping);
}

void CustomComponentDefinition::ChildComponentDefinition::Load (const Node& node)
{
    const auto version = node.ReadVersion (2);
    node.Read ("componentData", componentData);

    const auto readPlace = [&]
    {
        // In version 1 the keys of the remapping lie beside "bounds" in this same node; version 2
        // gives them a node of their own.
        if (version == 1)
            remapping.Load (node);
        else
            node.Read ("handle remapping", remapping);
        node.Read ("bounds", bounds);
    };
    // Only possible after "componentData" has been read, as the name comes from there.
    ReadNamed (componentData.record->name, readPlace);
}

void CustomComponentDefinition::Load (const Node& node)
{
    const auto version = node.ReadVersion (4);
    node.Read ("actions", actions);
    node.Read ("backgroundData", backgroundData);
    node.Read ("ignoreMousePresses", ignoreMousePresses);
    // Keys that came with later versions are not asked for in older definitions, which keep the
    // defaults of the fields, such as one repeat.
    if (version >= 2)
        node.Read ("disableCoarseDataWheel", disableCoarseDataWheel);
    if (version >= 3)
        node.Try ("repeats", repeats);
    if (version >= 4)
        node.Try ("hideMorrelBounds", hideMorrelBounds);
    node.Read ("componentsData", componentsData);
}

ComponentDefinitions::ComponentDefinitions (const juce::File& file)
{
    const PagePlace place (file.getFullPathName());
    const auto document = ParsePageText (ReadPageText (file));
    Node (document).Read ("componentDefinitions", *this);
    folder = file.getParentDirectory();
    CheckColours (document, file);
}

void CheckColours (const nlohmann::json& document, const juce::File& origin)
{
    constexpr int deepestOfAnyPage = 100;
    CheckColours (document, origin.getFullPathName().quoted(), deepestOfAnyPage);
}

void ComponentDefinitions::Load (const Node& node)
{
    // The version decides where relative imports start: in the system's folder for version 1, in
    // the folder of the file for version 2. The latter needs "folder", which is not set here.
    importsFromSystem = node.ReadVersion (2) == 1;
    node.Read ("importFiles", importFiles);

    std::vector<NamedDefinition> entries;
    node.Read ("localComponentDefinitions", entries);
    // When a key occurs twice, the first definition stays, since emplace does not overwrite.
    for (auto& [name, definition] : entries)
        localComponentDefinitions.emplace (name, std::move (definition));
}

std::vector<juce::File> ComponentDefinitions::GetImports() const
{
    const auto base = importsFromSystem ? Paths::System::ScriptedPages().getChildFile ("Program Edit/Plugin") : folder;

    std::vector<juce::File> files;
    for (const auto& path : importFiles)
        files.push_back (base.getChildFile (path.replaceCharacter ('\\', '/')));
    return files;
}

std::string ReadPageText (const juce::File& file)
{
    constexpr int largestMegabytes = 32;

    // Reading a pipe or a device would never end.
    std::error_code ignored;
    // An error while asking also counts as no file.
    if (! std::filesystem::is_regular_file (file.getFullPathName().toStdString(), ignored))
        throw std::runtime_error ("there is no such file");

    // The limit is 33554432 bytes; a file of just that size is still read.
    if (file.getSize() > largestMegabytes << 20)
        throw std::runtime_error ("the file is larger than " + std::to_string (largestMegabytes) + " MB");

    juce::MemoryBlock bytes;
    if (! file.loadFileAsData (bytes))
        throw std::runtime_error ("the file cannot be read");

    return { bytes.begin(), bytes.end() };
}

nlohmann::json ParsePageText (const std::string& text)
{
    try
    {
        return nlohmann::json::parse (text);
    }
    catch (const nlohmann::json::exception& error)
    {
        // Without the library's error code in front, and without the offending bytes, which may be anything.
        const std::string message = error.what();
        const auto start = message.find ("] ") + 2;
        throw std::runtime_error (message.substr (start, message.find ("; last read") - start));
    }
}
