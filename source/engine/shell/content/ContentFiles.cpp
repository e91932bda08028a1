/*
 * Opens plug-in content and reads its JSON description, which is put together from a base file and
 * an optional overlay whose members win. readDescription only returns a problem as text, so it
 * also serves silent queries; openContent and loadDescription show alerts.
 */
#include "engine/shell/content/ContentFiles.h"

#include "engine/framework/Alerts.h"

#include <filesystem>

namespace Vto
{
namespace
{
std::string const descriptionFile = "pluginDescription.json", overlayFile = descriptionFile + ".mac";

std::string describeProblem (std::string const& fileName, std::string const& contentPath, std::string const& problem)
{
    return fileName + " in " + contentPath + ": " + problem;
}

// Returns a problem text, empty on success, and changes the object only once the text has parsed.
// Members are replaced whole: a nested object in the overlay takes the place of the earlier one
// and is not merged with it.
std::string addMembers (picojson::value& object, std::string const& text)
{
    picojson::value parsed;
    if (auto const error = Ostrak::parseStateText (parsed, text); ! error.empty())
        return "not JSON, " + error;
    if (! parsed.is<picojson::object>())
        return "not a JSON object";

    for (auto& [key, member] : parsed.get<picojson::object>())
        Ostrak::makeObject (object)[key] = std::move (member);

    return {};
}
} // namespace

void showEngineAlert (std::string const& message) { Ostrak::showAlert ("Vorto Engine", message); }

void showContentAlert (std::string const& fileName, std::string const& contentPath, std::string const& problem)
{
    showEngineAlert (describeProblem (fileName, contentPath, problem));
}

std::unique_ptr<FileSystem> openContent (std::string const& path, std::string const& kind)
{
    if (auto files = newFileSystem (path))
        return files;

    // Passed along so that the file system queries report failure here instead of throwing.
    std::error_code error;

    if (! std::filesystem::exists (path, error))
        showEngineAlert (kind + " " + std::filesystem::absolute (path, error).string() + " is missing");
    else if (std::filesystem::is_empty (path, error))
        showEngineAlert (path + ": empty or missing");
    else
        showEngineAlert (path + ": not a content archive, or cut short");

    return nullptr;
}

std::string readDescription (Ostrak::PluginDescription& description, FileSystem const& files,
                             std::string const& contentPath)
{
    // Leaves no members from an earlier read behind, even if this one fails.
    description.json = picojson::value (picojson::object());

    auto const text = files.loadToString (descriptionFile);
    if (text.empty())
        return descriptionFile + ": empty or missing";

    if (auto const problem = addMembers (description.json, text); ! problem.empty())
        return describeProblem (descriptionFile, contentPath, problem);

    // A missing overlay is no problem. A broken one is reported, but the base members stay.
    auto const overlay = files.loadToString (overlayFile);
    auto const problem = overlay.empty() ? "" : addMembers (description.json, overlay);
    return problem.empty() ? problem : describeProblem (overlayFile, contentPath, problem);
}

bool loadDescription (Ostrak::PluginDescription& description, std::string const& contentPath)
{
    description.json = picojson::value (picojson::object());

    auto const files = openContent (contentPath, "Folder");
    if (files == nullptr)
        return false;

    if (auto const problem = readDescription (description, *files, contentPath); ! problem.empty())
        showEngineAlert (problem);
    else if (description.getName().empty())
        showContentAlert (descriptionFile, contentPath, "names no product");

    // The name alone decides: after a broken overlay the user sees an alert, yet loading succeeds
    // if the base file gave a name.
    return ! description.getName().empty();
}
} // namespace Vto
