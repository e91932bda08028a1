// Read-only content in a folder or an archive, for any number of threads.

#pragma once

#include <functional>
#include <memory>
#include <string>
#include <vector>

namespace juce
{
class InputStream;
}

namespace Vto
{
/** Paths are relative to the root, with either kind of slash. One that climbs above the root names no file. */
class FileSystem
{
public:
    virtual ~FileSystem() = default;
    virtual bool isFile (std::string const& path) const = 0;
    virtual std::unique_ptr<juce::InputStream> openFile (std::string const& path) const = 0; // null when absent

    /** Files in ascending order, relative to the folder. Depth 0 stays in it, -1 descends everywhere. */
    virtual void enumerate (std::function<void (std::string const&)> const& callback, std::string const& folder,
                            int depth) const = 0;

    /** Empty when the file is missing or damaged. */
    std::string loadToString (std::string const& path) const;

    std::vector<std::string> collectFilesOfType (std::string const& folder, std::string const& extension,
                                                 int depth) const;
};

/** For a folder or a zip archive; null for anything else. */
std::unique_ptr<FileSystem> newFileSystem (std::string const& path);
} // namespace Vto
