/*
 * Makes the engine from a content folder and reads the product's SKU from an archive. A failure to
 * make the engine becomes a complaint and a null pointer, so the caller must test the result.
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
        // What is thrown need not be a std::exception; then there is no text to add.
        Complain (failure);
    }

    return nullptr;
}

juce::String ReadContentSku (const juce::File& archive)
{
    // This parser does not recurse, so no nesting is too deep for it.
    const auto text = Vto::loadPluginDescription (archive.getFullPathName().toStdString());
    // With `false`, bad JSON gives a discarded value where it would otherwise throw. `find` on
    // that, or on anything that is no object, returns `end()`, so the result is empty, as it is
    // for a SKU that is no string.
    const auto description = nlohmann::json::parse (text, nullptr, false);
    const auto sku = description.find ("SKU");
    return sku != description.end() && sku->is_string() ? sku->get<std::string>() : std::string();
}
