/*
 * Creates the engine from a content archive and reads single entries of the archive's JSON
 * description. Engine creation turns exceptions into a complaint and a null result, so the caller
 * must check the pointer.
 */
#include "wrapper/EngineAccess.h"

#include "wrapper/Complaint.h"

#include <nlohmann/json.hpp>

std::unique_ptr<Vto::PluginInterface> CreateEngine (Vto::HostInterface& host, const juce::File& contentFolder,
                                                    const juce::String& archiveName)
{
    const auto failure =
        "The engine could not be made from " + contentFolder.getChildFile (archiveName).getFullPathName().quoted();

    try
    {
        return Vto::PluginInterface::create (&host, contentFolder.getFullPathName().toStdString(),
                                             archiveName.toStdString());
    }
    catch (const std::exception& error)
    {
        Complain (failure + ": " + error.what());
    }
    catch (...)
    {
        // Catches what does not derive from std::exception and so has no message to add.
        Complain (failure);
    }

    return nullptr;
}

static juce::String ReadDescription (const juce::File& archive, const char* key)
{
    // This parser does not recurse, so no nesting is too deep for it.
    const auto text = Vto::loadPluginDescription (archive.getFullPathName().toStdString());
    // With exceptions switched off, broken JSON gives a discarded value, in which the search below
    // finds nothing. Broken text, a missing key and a value that is no string thus all end as an
    // empty string.
    const auto description = nlohmann::json::parse (text, nullptr, false);
    const auto value = description.find (key);
    return value != description.end() && value->is_string() ? value->get<std::string>() : std::string();
}

juce::String ReadContentSku (const juce::File& archive) { return ReadDescription (archive, "SKU"); }
juce::String ReadContentProductCode (const juce::File& archive) { return ReadDescription (archive, "vstid"); }
