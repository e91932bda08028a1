// Opening the product's content and reading its description, with a message for whatever is wrong.

#pragma once

#include "engine/framework/Descriptions.h"
#include "engine/framework/FileSystem.h"

namespace Vto
{
/** A JSON file of the content, or what is wrong with it. */
struct ContentFile
{
    ContentFile (FileSystem const* files, std::string const& name);

    std::string text; // empty unless the file is whole
    picojson::value json;
    std::string problem;
    bool isAbsent = false; // missing or empty, which is a problem only for a file that is needed
};

std::string describeProblem (std::string const& fileName, std::string const& contentPath, std::string const& problem);
void showEngineAlert (std::string const& message);
void showContentAlert (std::string const& fileName, std::string const& contentPath, std::string const& problem);

/** Null after an alert, which calls a missing path a "File" or a "Folder" as told. */
std::unique_ptr<FileSystem> openContent (std::string const& path, std::string const& kind);

/** "pluginDescription.json" with its overlay on top. Answers what is wrong; what could be read is kept. */
std::string readDescription (Ostrak::PluginDescription& description, FileSystem const& files,
                             std::string const& contentPath);

/** The same from a path, with alerts. A description that fails stays empty, so that every getter gives its default. */
bool loadDescription (Ostrak::PluginDescription& description, std::string const& contentPath);
} // namespace Vto
