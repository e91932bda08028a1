/*
 * Opens content, reads JSON files from it and turns each kind of failure into a text or an alert.
 * ContentFile sorts a file into whole, absent, damaged or not JSON, and the description is built
 * on that: loadDescription gets the files from openContent and hands them to readDescription,
 * which lays the overlay over the main file. Reading answers with a problem text, empty on
 * success, and the alerts are left to the outer functions.
 */
#include "engine/content/ContentFiles.h"

#include "engine/framework/Alerts.h"

#include <juce_core/juce_core.h>

#include <filesystem>

namespace Vto
{
namespace
{
std::string const descriptionFile = "pluginDescription.json", overlayFile = descriptionFile + ".mac";

// Copies top-level members over those already in object, so a later file replaces whole values and
// nested objects are not merged: {"a":1,"b":2} with {"b":3} on top gives a 1 and b 3.
std::string addMembers (picojson::value& object, ContentFile const& file)
{
    if (! file.problem.empty())
        return file.problem;
    if (! file.json.is<picojson::object>())
        return "not a JSON object";

    for (auto const& [key, member] : file.json.get<picojson::object>())
        Ostrak::makeObject (object)[key] = member;

    return {};
}

bool hasBytes (FileSystem const& files, std::string const& name)
{
    auto const stream = files.openFile (name);
    return stream != nullptr && stream->getTotalLength() > 0;
}
} // namespace

ContentFile::ContentFile (FileSystem const* files, std::string const& name)
    : text (files != nullptr ? files->loadToString (name) : std::string())
{
    if (text.empty())
    {
        // An empty text does not tell a missing file from one that failed to load, so the length
        // of its stream decides: no bytes means absent, some bytes mean damaged.
        isAbsent = files == nullptr || ! hasBytes (*files, name);
        problem = isAbsent ? "empty or missing" : "damaged";
    }
    else if (auto const error = Ostrak::parseStateText (json, text); ! error.empty())
    {
        problem = "not JSON, " + error;
    }
}

std::string describeProblem (std::string const& fileName, std::string const& contentPath, std::string const& problem)
{
    return fileName + " in " + contentPath + ": " + problem;
}

void showEngineAlert (std::string const& message) { Ostrak::showAlert ("Vorto Engine", message); }

void showContentAlert (std::string const& fileName, std::string const& contentPath, std::string const& problem)
{
    showEngineAlert (describeProblem (fileName, contentPath, problem));
}

std::unique_ptr<FileSystem> openContent (std::string const& path, std::string const& kind)
{
    if (auto files = newFileSystem (path))
        return files;

    std::error_code error;

    // Asked only after opening has failed, to choose the message. These overloads answer false
    // instead of throwing, so a path that cannot be examined still ends in an alert.
    if (! std::filesystem::exists (path, error))
        showEngineAlert (kind + " " + std::filesystem::absolute (path, error).string() + " is missing");
    else if (std::filesystem::is_empty (path, error))
        showEngineAlert (path + ": empty or missing");
    else
        showEngineAlert (path + ": not a content archive, or damaged or cut short");

    return nullptr;
}

std::string readDescription (Ostrak::PluginDescription& description, FileSystem const& files,
                             std::string const& contentPath)
{
    description.json = picojson::value (picojson::object());

    ContentFile const file (&files, descriptionFile), overlay (&files, overlayFile);
    if (file.isAbsent)
        return descriptionFile + ": " + file.problem;

    if (auto const problem = addMembers (description.json, file); ! problem.empty())
        return describeProblem (descriptionFile, contentPath, problem);

    auto const problem = overlay.isAbsent ? "" : addMembers (description.json, overlay);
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

    // The name alone decides: a damaged overlay is alerted and still passes, since the members of
    // the main file are kept.
    return ! description.getName().empty();
}
} // namespace Vto
