#include "ui/pages/Definitions.h"

#include "wrapper/Paths.h"

#include <nlohmann/json.hpp>

#include <filesystem>

namespace
{
/** The keys are the same in every definition and every component; only a name tells the designer where to look. */
void ReadNamed (const juce::String& name, const std::function<void()>& read)
{
    const auto named = [&] (const std::exception& error)
    { return "in " + name.quoted().toStdString() + ": " + error.what(); };
    try
    {
        read();
    }
    catch (const Node::Error& error)
    {
        throw Node::Error (named (error));
    }
    catch (const std::domain_error& error)
    {
        throw std::domain_error (named (error));
    }
}

struct NamedDefinition
{
    juce::String name;
    CustomComponentDefinition definition;

    void Load (const Node& node)
    {
        node.Read ("key", name);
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
        if (version == 1)
            remapping.Load (node);
        else
            node.Read ("handle remapping", remapping);
        node.Read ("bounds", bounds);
    };
    ReadNamed (componentData.record->name, readPlace);
}

void CustomComponentDefinition::Load (const Node& node)
{
    const auto version = node.ReadVersion (4);
    node.Read ("actions", actions);
    node.Read ("backgroundData", backgroundData);
    node.Read ("ignoreMousePresses", ignoreMousePresses);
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
    const auto document = ParsePageText (ReadPageText (file));
    Node (document).Read ("componentDefinitions", *this);
    folder = file.getParentDirectory();
}

void ComponentDefinitions::Load (const Node& node)
{
    importsFromSystem = node.ReadVersion (2) == 1;
    node.Read ("importFiles", importFiles);

    std::vector<NamedDefinition> entries;
    node.Read ("localComponentDefinitions", entries);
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
    if (! std::filesystem::is_regular_file (file.getFullPathName().toStdString(), ignored))
        throw std::runtime_error ("there is no such file");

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
